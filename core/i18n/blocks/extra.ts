/**
 * Lists texts for registration, invitations, pins and mute durations; name and password lengths
 * and each duration are written out, singular or plural included, with no placeholders.
 */
export const extraTranslations = `
Remember account
Create an account on this server
Already have an account? Sign in
Register and sign in
3–32 letters, numbers or underscores
8–128 characters
Checking…
Recent servers
Server identity changed
Previous server
Confirm new server
Registration is closed on this server.
Group invitation
Group invitation · View and join
Share invite link
Choose a chat
Shared
All pinned messages
Pinned messages
Visible to group
Original message unavailable
Media message
No public groups yet
Mute duration
15 minutes
1 hour
8 hours
1 day
7 days
`;
