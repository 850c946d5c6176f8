/**
 * Holds control labels and short notices, one per line. The first text begins with a space and
 * “the selected duration” with a small letter, as fragments do. Both belong to the text: trimming
 * the lines would change the first one.
 */
export const controlTranslations = `
 (Reference: {value0})
Tap to dismiss notice
Terminate Session
Terminate this device session?
the selected duration
Theme
There are no changes to save.
This device
This is your own account.
This is your own QR code.
This Member Has Left
This member has left the group.
Time was not recorded
Timing Details
Transfer Ownership
Type a message…
Unable to load. Tap to retry
Unable to open link
Unblock
Unblock user
Unmute Member
Unread count unavailable
Untitled Folder
Unverified
Unverified Chat Title
Unverified chat title: {value0}
Update Group Info
Updating group photo…
Uploading
Use Current Membership
Use Current Rule
Use Latest
Use Server Version
User blocked.
User unblocked.
View group and request to join
View Previous Review
Voice playback position
Waiting for network…
Waiting for system authorization…
Waiting for the stage to end
Waiting for the stage to start
Wants to add you as a friend
Welcome to Pelio Chat
You
Zoom in
Zoom out
`;
