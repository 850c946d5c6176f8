/**
 * Lists group events, connection states and some account texts, one per line and without
 * placeholders, so an event such as “A member joined the group” names nobody.
 */
export const connectionTranslations = `
A member joined the group
A member left the group
A member was muted
A member was removed
A member was unmuted
Members joined the group
Group announcement updated
Group created
Group disbanded
Group info updated
Group muted
Group name updated
Group owner changed
Group photo updated.
Group unmuted
Message deleted
Connected
Connecting…
Connection
Connection Status
Connection and sync recovery
Current server
Currently unavailable
Current password
Confirm new password
Confirm Log Out
Account session terminated.
Account not found. Check the username.
A secure server connection is required.
`;
