/**
 * Lists texts for empty lists and absent items plus a few labels; capitals vary from line to line
 * and are part of the text.
 */
export const emptyTranslations = `
No blocked users
No Chat Folders
No Chats
No unread messages
No chats found
No Contacts
No custom folders
No friend requests
No items to display.
No join requests
No Joined Groups
No loaded chats in this folder
No Loaded Chats Match
No Matching Contacts
No matching members
No Members to Display
No message
No messages yet
No pending requests
No profile photo is available.
No review message
No announcement
Original name
Ownership
`;
