/**
 * Supplies short labels for buttons, menus and states, one per line, mostly in alphabetical order
 * with the update prompt and its "Later" choice at the end. "Block user" and "Block user?" differ
 * by the question mark alone: one names the action, the other asks for confirmation. Trimming
 * punctuation would merge the two.
 */
export const interfaceTranslations = `
Accept request
Accepted
Active devices
Add
All chats marked as read
All members
Allowed
Allow camera
Allow direct joining
Allow username search
Alphabetical
Approve join requests
Attachment
Back to chat
Background online
Battery optimization
Block user
Block user?
Blocked
Change folder icon
Change group nickname
Change join rule
Change password
Change photo
Chat info
Chat menu
Check again
Check and continue
Check connection
Check result
Choose file
Choose image
Choose video
Clear
Clear private name
Close emoji picker
Update available
Later
`;
