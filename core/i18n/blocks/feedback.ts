/**
 * Supplies short English labels and status texts, one phrase per line, as a single string for
 * request, draft and saving screens. The backtick opens right before a line break and closes after
 * one, so the value starts and ends with a newline; splitting it on newlines gives an empty first
 * and last item besides the phrases. Near-twins such as "Request message" and "Request message
 * (optional)" are separate phrases, and "Saving…" ends in the single ellipsis character, so an
 * exact text match with three dots fails.
 */
export const feedbackTranslations = `
Read time
Read. Tap for the read time.
Received requests
Refresh
Registration
Registration closed
Reject request
Rejected
Release to cancel
Reload chats
Reload group info
Reload members
Reload requests
Remove
Remove admin role
Remove from group
Remove icon
Remove photo
Remove selection
Request details
Request message
Request message (optional)
Request sent
Request status
Request unavailable
Requested at
Requests unavailable
Restore unsent draft
Result to check
Result unknown
Retry saving
Retry send
Retry sign out
Review message
Review message (optional)
Save changes
Save photo
Save to device
Saved drafts
Saved to device.
Saving…
Scan again
Search chats
Selected
Selection cancelled.
Send friend request
`;
