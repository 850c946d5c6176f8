export const settingsTranslations = `
Dim wallpaper
Check for updates
Checking for updates…
Go to {store}
You can update Pelio Chat on {store}.
You’re up to date.
Could not check {store} for updates. Try again later.
Could not open {store}
Account search, blocked contacts, password
Alerts, sounds and message previews
Organize direct and group chats
Review your signed-in devices
App Background & Battery Settings
Allow local HTTP (test environment)
Background reconnection may be delayed
Account preferences could not load. Reload them from Settings.
Checking system permission…
Allow system notifications, then check again.
Camera unavailable. Check permission and try again.
`;
