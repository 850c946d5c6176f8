/**
 * Holds the English failure texts, one per line, with a few notices among them. The wording
 * separates failures that can simply be tried again from those whose outcome is unknown: after a
 * timeout the user is told to check the result first, since the request may have taken effect.
 * “Chat took too long to respond.” also begins a longer entry, so only whole lines identify a
 * text. The file size limit is a placeholder, while the 20,000 characters and the once per minute
 * are fixed words that must be edited by hand when those limits change.
 */
export const errorTranslations = `
Files must be no larger than {value0} MiB.
Chat took too long to respond.
The server certificate could not be verified. Check the address or contact the server administrator.
Delivery is unconfirmed. You can mention all members in this group once per minute. Check the chat before retrying.
You are mentioning all members too frequently. Please try again later.
The username or password is incorrect.
The current password is incorrect.
This username is already in use.
Your session expired. Please sign in again.
Your session has changed. Open the page again to continue.
Your password changed elsewhere. Sign in again before retrying.
Sign in to this server to continue.
The server cannot verify your account right now. Please try again shortly.
The server is processing other sign-in requests. Please try again shortly.
The server is temporarily unavailable. Please try again shortly.
The server could not complete the request. Please try again.
The server returned an invalid response. Please try again.
The request timed out. Check the result before retrying.
The request was cancelled.
Too many requests. Please try again shortly.
Unable to connect. Check your connection and try again.
Unable to finish signing out. Please try again.
This session was not found.
Use Sign Out to end this session.
The server redirected the request to an untrusted address.
The server identity changed or could not be confirmed. Choose and confirm the server again. Registration or sign-in may already have completed on the responding server.
Chat is still connecting. Please try again shortly.
Chat is temporarily unavailable. Please try again shortly.
Chat took too long to respond. Please try signing in again shortly.
The chat operation could not be completed. Check the result before retrying.
This message could not be processed.
Unable to complete the action. Check your input and connection, then try again.
Check your input and try again.
A selected member has left the group. Choose the members again.
Check the contact details and try again.
Check the folder or personal name and try again.
Check the group details and try again.
Folders and personal names cannot be loaded or saved right now. Please try again shortly.
Folders or personal names changed elsewhere. Reload and review your changes.
Choose a different folder name.
The chat folder limit has been reached.
The folder or personal name limit has been reached.
This operation was used for a different change. Reload and check the original result.
Only the group owner or an administrator can mention all members.
The group member directory changed. Reload the search.
The mention position changed. Select the member again.
The mention targets changed. Review the message before sending.
This server has not enabled full group member search.
This server has not enabled group mentions.
Update this server to save an individual setting.
This server needs an update before you can search all members of a large group.
Shorten your draft to 20,000 characters before sending.
The previous profile update is not confirmed. Reload and resume that update.
Your profile is being updated. Please reload shortly.
You are now contacts. You can start chatting.
`;
