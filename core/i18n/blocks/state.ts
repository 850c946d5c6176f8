export const stateTranslations = `
Last seen
Latest request
Leave group
Leave group?
Load earlier history
Load earlier messages
Load more
Load more chats
Load more requests
Loading…
Local connection diagnostics
Lock-screen alerts
Log out of this account?
Make admin
Manage
Mark as read
Member info
Mention a member
Mentioned members
Message actions
Message preview
Message revoked
Message text size
More members
Move down
Move up
Muted
My group nickname
My join requests
My requests
New
New message
New password
Next
Previous
Not selected
Not set
Not confirmed
Not a member
Not a friend
Not requested
OK
Open group chat
Open registration
Pending
Permissions
Preview
Private name
Quoted message
`;
