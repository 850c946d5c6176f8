/**
 * Supplies two strings of notification texts, the first with full explanations and the second with
 * settings labels and states. The wording avoids promising delivery: a device without a reported
 * restriction is still described as needing verification, and an exemption from standard
 * optimization still leaves vendor limits possible. A block by the system and a refused permission
 * request are separate lines, since the first must be lifted in system settings while the second
 * can be requested again by tapping.
 */
export const notificationHelpTranslations = `
A local notification could not be shown. Check system permission in Notifications. (MOBILE-NOT-01)
Exempt from standard optimization; vendor limits may still apply
No restriction reported; lock-screen delivery still needs verification
Notifications are blocked by the system. Allow them in system settings before enabling notifications for this account.
Notifications were not allowed. Account preferences were kept. You can tap to request permission again.
`;

/**
 * The autostart line uses the named placeholder {appName}, unlike the numbered {value0} form
 * elsewhere, so a replacement step that handles numbered names alone would leave the braces
 * visible. "Could not read", "Not created yet", "Hidden" and "Denied" are distinct states; merging
 * them would present an unknown setting as a refused one.
 */
export const lockScreenNotificationTranslations = `
Lock-screen fallback (Background Online)
Google Remote Notifications
Not now
App icon badges
Choose whether to show lock-screen alerts and app icon badges in notification settings.
Find {appName} in Autostart and choose whether to allow background autostart.
Could not read
Not created yet
Hidden
Hide content
Show content
Denied
Waiting for connection
Reachable
Restricted
No restriction reported
Exempt
Offline push and keeping this device signed in are separate choices in Notifications & Sounds.
`;
