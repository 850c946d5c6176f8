/**
 * Holds hints, questions and progress texts for folders, chats and friends. The limits of 20000
 * characters and 200 chats are written out in the texts, so a change of either limit has to be
 * made here as well.
 */
export const directoryHelpTranslations = `
The status of this session is unconfirmed.
This login session is still active.
{value0} / 20000 characters; text cannot be blank.
{value0} chats marked as read.
{value0} chats updated. Retry the remaining chats.
A folder can contain up to 200 chats.
Create a folder to organize friends and groups.
Delete “{value0}”? Chats and messages will remain.
Join “{value0}”? Current membership will be checked.
No matching items in this batch. Continue to load more.
Prevent “{value0}” from sending you direct messages?
Remaining chats could not be deleted: {value0}
Remaining chats could not update: {value0}
Remove your current profile photo?
Scan with Pelio Chat to find me on “{value0}”.
Send a friend request to “{value0}”?
Try another name or a loaded message.
`;
