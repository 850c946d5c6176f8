/**
 * Collects general interface labels, one per line, from navigation and sign-in to groups and
 * messages. Many are single words that recur inside longer entries: a substring search for “Pin”
 * also hits “Pin message”, and “Mute” hits “Mute member”. An entry is therefore the whole line,
 * not a part of it.
 */
export const commonTranslations = `
Chats
Display name or username
You can sign in with your display name. Choose one that is available on this server.
This display name is already in use. Choose another.
Contacts
Settings
Syncing
Language
System
Back
Cancel
Save
Done
Confirm
Delete
Close
Search
Send
Send message
Add friend
New group
New folder
All
Unread
Favorites
Groups
Folders
Mark all as read
Select chats
Privacy & Security
Notifications & Sounds
Appearance & Text Size
Dark
Light
Profile
Edit profile
Display name
Username
Password
Log out
Sign in
Create account
Server
Server address
Continue
Retry
Reload
My QR code
Share QR code
Scan QR code
Group info
Members
Owner
Admins
Member
Announcement
Pin message
Unpin
Only me
Both participants
Join group
Prevent adding friends from this group
Hide member list
Search loaded owners and admins by nickname.
Public groups
Join requests
Share group
Media
Files
Links
Mute member
Group nickname
Accept
Reject
Blocked users
Devices
Saved
Message
Photo
Video
Voice message
File
Reply
Copy
Forward
Mute
Pin
Sent
Play
Pause
You have a new message
`;
