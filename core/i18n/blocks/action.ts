/**
 * Lists labels, questions and results for chat, friend and group actions, one per line. Some
 * differ by very little: “Dismiss group” and “Dismiss group?” are two texts, and “Edited” also
 * begins “Edited message text”. Comparing whole lines keeps them apart.
 */
export const actionTranslations = `
Delete chat
Take Photo
Record Video
Delete contact
Delete folder
Delete friend?
Delete message
Delete this message?
Delete selected chats?
Disable group-wide mute
Enable group-wide mute
Disabled
Enabled
Discard draft
Discard selection
Discovered server
Dismiss group
Dismiss group?
Duration unavailable
Edit folder
Edit group info
Edit message
Edited
Edited message text
Emoji
Enable notifications
Enter a nickname, then search
Find account
Find group
Finding members…
Fit to screen
Folder name
Friend
Friends
Friend deleted.
Friend on this server
Friend requests
Friend request accepted.
Friend request rejected.
Friend request sent
Full group ID
Full username
Go to latest message
Group ID
Group ID copied
Group info unavailable
Group management
Group name
Group photo
Group-wide mute
Show online status
When disabled, others only see recently online
`;
