/**
 * Lists texts for contacts, groups, mutes and pending operations. Numbered placeholders tell
 * several values in one line apart: 2, 5 and 48 make “Page 2 of 5 · 48 operations”. A changed
 * number would put a value in the wrong place.
 */
export const directoryTranslations = `
Default
Dismissed
Create group
Expires
Find a group on this server by its ID
Group name and announcement
Group operations to check
Permanent mutes are disabled on this server. Choose another duration.
This server does not support permanent member mutes yet.
Permanent
Permanently muted
Not currently muted
Muted until {value0}
Organize friends and groups
Page {value0} of {value1} · {value2} operations
Reload Media
Reload my request
Retry {value0} Unloaded Chats
Retry updating messages
Review group photo update
Search loaded names or private names
Search Member Nicknames
Send when connected
Sort Contacts
Sort loaded contacts by note or name
Start a conversation
Start a new edit
Stop Upload & Check
`;
