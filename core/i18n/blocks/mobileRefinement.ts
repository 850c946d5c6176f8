/**
 * Supplies texts for reports, account deletion, forwarding, chat history search, contact sharing
 * and server terms. Placeholders are numbered from zero and may occur twice in one phrase, so
 * {value0} and {value1} have to be filled in that meaning: 3 and 10 turn the progress line into
 * "Forwarding 3 / 10". The meaning belongs to the phrase, not to the number: {value1} is a total
 * there, but a destination in "Forwarded {value0} messages to {value1}." Clearing history for all
 * devices of the user leaves other participants' copies, and the confirmation text has to keep
 * saying so. "Reference:" includes its colon, so whatever displays it should not add another.
 */
export const mobileRefinementTranslations = `
Retry Sign-In
Report message
Report this account
Report this group
Reconnect to send
Export File
Requested Group
Hide Account and Group IDs
View Account and Group IDs
Account ID
No Favorite Chats
Blocked accounts
My reports
Awaiting administrator review.
Reference:
Report
Additional details (optional)
Report received
View report history
Block this account
Type DELETE to confirm
Request account deletion
Hide private receipt
Show private receipt
Check progress
Retry Chat Connection
Reload account settings
Load account notification settings
Terms, privacy and reports
Terms and privacy
Delete account
Web Browser
Current chat
Direct message
Forward to
Forwarding {value0} / {value1}
{value0} messages
Search chats or contacts
No chats available
Add a contact or open a chat first.
This server does not support forwarding media to groups yet.
Animation unavailable. Tap to retry.
Forward message
Forwarded {value0} messages
Forwarded {value0} messages to {value1}.
{value0} messages failed to forward: {value1}
{value0} messages could not be forwarded.
History could not load. Please try again.
Some messages could not be deleted: {value0}
{value0} messages could not be deleted.
Deleted {value0} messages
Delete {value0} selected messages?
Text copied
Select
Delete selected messages
Forward selected messages
Copy group ID {value0}
Previous month
Next month
Loading month history
Share
More
Sound on
Clear all history
Clear all chat history?
Clear all chat history from all your devices? Other participants keep their copy. This cannot be undone.
All chat history cleared
Search Chat
Search text messages
Searching history…
Found {value0} matches
Search Chat History
Enter a keyword to search text messages in this chat.
No Matching Messages
Searched recent messages. Continue to search earlier history.
Search earlier history
Share Contact
Choose chats to share this contact card with
Contact card
Contact card · View profile
This contact belongs to another server. Switch servers first.
Shared to {value0} chats; {value1} failed.
Share failed. Please try again.
Media & Files
Remember password
Could not read the saved password. Enter it manually.
Signed in, but the password preference could not be saved.
Could not save sign-in preferences on this device.
Select an address, then continue to check the server.
Terms of use
Privacy policy
Data use and third-party services
Retention and deletion
Policy version
Review before registering
I agree, continue registration
Your agreement could not be confirmed. Reload the server rules to check.
Review server rules
Reload server rules
I have read and agree to the terms
Decline and sign out
You have a new friend request
This person is not your friend yet.
Contact deleted. Add as a friend again to chat.
Delete request
Remove “{value0}” from contacts, delete chat history, and stop receiving direct messages from them?
Connection is not ready yet. Scan again shortly.
`;
