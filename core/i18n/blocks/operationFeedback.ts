/**
 * Supplies results and hints for messages, group edits, QR codes and sign-out. Several lines
 * deliberately stop short of success or failure, for example "Sending failed; result unconfirmed",
 * and point to a check first, because repeating an action whose result is unknown could perform it
 * twice. The group ID limit of 256 characters and the nickname range of 1–128 are part of the
 * sentences and do not follow a limit changed elsewhere. The two group ID lines differ in content:
 * one names the server, the other the maximum length.
 */
export const operationFeedbackTranslations = `
Cannot display the image. Please reload.
Chat is not loaded. Tap to open it.
Could not create the QR code. Go back and try again.
Current management permission is unverified.
Delivery is unconfirmed. Check the conversation.
Enter the full group ID on this server
Enter the full group ID, up to 256 characters.
Going back keeps your unsaved changes.
Group attachments are not available on this server.
Group details could not be checked. No invitations were sent. Try sending again.
Group info has changed. Choose how to continue.
Group info has changed. Review it before continuing.
Group nicknames must contain 1–128 characters.
Image selected. Save to share it with group members.
Language is saved with your account on this server.
My Pelio Chat contact QR code
Not saved to the server
Notify every member
Original name unavailable. Try again later.
Previous save confirmed
Processing. Check the current result again shortly.
Release to send, slide up to cancel
Request submitted. Waiting for approval.
Resume sending after the connection is restored.
Return to the request list.
Saving will remove the group photo.
Send the first message to start chatting.
Sending failed; result unconfirmed
Session expired. Please sign in again.
Sign out incomplete. Please retry.
Some messages are still unread. Retry later.
`;
