export const recoveryHelpTranslations = `
Operation records retained for this account on this server during this sign-in. Open group info to check the original request.
Original mention targets are kept without a new notification. Send a new message to change targets.
Password changed. Other account sessions were terminated. Previously issued messaging credentials remain valid until expiry.
People on this server can join with the full group ID, without approval.
Personal mute and group-wide restrictions apply independently.
Point the camera at a contact or group QR code. Adding or joining still requires confirmation.
Profile update is pending. Continue using the original values.
Read the current membership and open a new confirmation
Recent server changes were not saved. The old list may return after restart. Retry saving.
Recent servers could not be read, so their previous identities cannot be checked. You can still enter an address and check it again.
Reconnect to update the status or submit changes. Unsent text is retained.
Reconnection requested. Connection status will continue to update.
Registration or removal of an old binding is unconfirmed. Check again.
Regular members will be unable to send group messages. Personal mute restrictions still apply.
Reject “{value0}” from “{value1}”? This decision applies only to this request.
The current group state or your role does not allow changing the join rule.
The current group state or your role no longer allows reviews.
The current receipt belongs to another operation and does not confirm this draft. Review the current request or group info before choosing to edit again.
The current state could not be checked again. The previous request is retained.
The current state does not confirm the original operation. Review it before continuing.
The current state does not confirm the original transfer. Check the original request first. A new transfer requires a fresh selection and confirmation.
The current state does not confirm the previous result. Continuing will read it afresh and ask for a new confirmation.
The folder version changed. Return to the editor and review it before continuing.
The group identity has changed. Reload it and confirm again.
The group or this page changed. Check it again before confirming.
The group or your membership changed. Read its current details and confirm again.
The join rule changed elsewhere. Choose whether to keep your selection or use the current rule.
The join rule is unverified. Submission is unavailable.
The join rule or your permission changed. Review it first.
The last result is unconfirmed. Reload your profile before continuing.
The local clock returned an invalid reading; no duration was retained.
The member status has changed. Review it before continuing.
The original friend name is unverified. Please retry later.
The original update is not confirmed yet. You can check again. Editing requires permission.
The ownership transfer is still processing. Returning here will retain it. Only checks of the original request are available until it settles.
The ownership transfer result is unknown. Its original request is retained; check it before continuing.
The previous folder or name update is unconfirmed. Its original request is retained; check it before making another change.
The previous result is unconfirmed. Check its original request before continuing.
The previous result is unknown. Its original request is retained; check it before continuing.
The previous result was checked. Group details may have changed; check the current state again.
The relationship update is not confirmed. Reload and check again.
The request is still processing. Returning here will retain it. Only result checks are available until it settles.
The request or your permissions changed. This review cannot apply to a replacement request. Return to the list.
The request was replaced or is no longer visible. This page retains the original request. Return to the list to select the current one.
The result applies to this request. Current membership is checked separately.
The result is unknown. Checking reads the original operation without uploading or submitting again.
The session did not fully close. Retry signing out; if it still fails, fully close and reopen the app before switching servers.
The successor was confirmed as owner under the original membership. Your available actions follow your actual role in the latest group info.
The text is too long or contains an incomplete character. Edit it before submitting.
The update is unconfirmed. Reload the current settings first.
There is no non-empty confirmed old-message boundary to time.
This account is blocked. Unblock it from Blocked Users before adding it.
This address now identifies a different server. Check with its operator before continuing. Your previous account may not apply.
This changes future admission rules and does not automatically handle existing requests.
This device will stop receiving message alerts for this account.
This environment does not provide a reliable monotonic clock.
This folder no longer exists. Keeping and saving your draft will create it.
This group has changed. Continuing will read the current group and ask for a new confirmation.
This invitation belongs to another server. Switch servers first.
This is a legacy request. Submit a new request for review.
This is not a valid Pelio Chat contact or group QR code.
This legacy request cannot be safely identified and is read-only. A new request is needed for review.
This legacy request has an incomplete message and is read-only. Ask the applicant to submit a new request.
This measures the interval from an interruption observed on this device after this sign-in was ready until connection and sync are ready again. Repeated interruptions keep the original start. Only the latest result is kept in memory, without saving or uploading. It does not mean message history is complete or messages are delivered.
This member has rejoined. Actions for the previous membership cannot apply to the new membership. Review the info above.
This member has rejoined. Review the current membership first.
This member will no longer be able to send messages in this group.
This message changed on another device. Use the latest version or keep your draft before submitting again.
This message is no longer available. Check the chat again.
This message is no longer editable or has not loaded. Return to the chat to check.
This QR code belongs to another server. Switch servers first.
This QR code is out of date. Ask the person to share it again.
This request changed, was handled, or your permission expired. Review it again.
This request is unconfirmed. Check its original result before continuing.
This resumed partway through history; the stage start was not observed.
This server has its own accounts, contacts, groups and messages. Log out before switching servers.
This server has not enabled secure group admission. Changes are unavailable.
This server requires a newer app. Update Pelio Chat and try again.
This times only the current chat’s local history-bridging stage, including waits to continue and retries. It does not measure all conversations, complete client sync, or message delivery. It stays in local memory and is not saved or uploaded.
Timing is shown only for the current connection and is not uploaded or saved. The initial client sync stage does not mean all messages have been loaded or delivered.
Transfer ownership of “{value0}” to this member? You will lose owner permissions. Your available actions will follow your actual role. You cannot reverse this on your own.
Try another nickname or clear the search to view all members.
Unable to check the current group. Nothing was submitted; check again.
Unable to check the current state. The original request is retained; check again later.
Unsent drafts on this device will be cleared. You will need to sign in again. Sent messages remain.
Update this sent text. Your chat composer draft is preserved.
Use 1–128 characters for the name and up to 16384 for the announcement.
Use up to 128 characters. %, _ and control characters are not supported.
Connection failed
You cannot send messages in this group right now. Check Group Info.
Your account, contacts and messages belong to this server. Log out to switch servers.
Color Theme
Chat Wallpaper
Wallpapers switch automatically with Light and Dark themes.
Sunset Orange
Ocean Blue
Velmar Mint
Aurora Violet
Coral Sakura
Graphite Mono
Minimal
Velmar Paradise
Cosmos Odyssey
Forest Mist
Cat Café
Ocean Voyage
Starlight Magic
Private receipt copied. Save it securely.
Could not copy the private receipt. Try again.
Copy private receipt
Restoring sign-in…
You can submit after the connection recovers. Your edited text is kept.
Your draft was kept. Review it before submitting again.
Voice playback failed. Tap to retry.
Loading voice message
New group join request
Pelio Chat background online
Pelio Chat is receiving messages in the background
Connection interrupted; waiting to receive messages
Background status could not be confirmed. Check Notifications & Sounds. (MOBILE-BG-03)
Your current membership or the group status does not allow viewing members.
You will no longer be able to send messages in “{value0}”.
Your membership has changed. The original request cannot be used for this membership; continuing requires a new confirmation.
Your current role or the group status does not allow management. Your draft is kept.
Some group settings could not be saved. Check the switches and try again.
Could not confirm whether the group setting was saved.
You will lose owner permissions. Your later role follows the actual result.
Your request is awaiting approval. There is no need to submit it again.
Requests may have changed.
You must currently be the owner or an administrator. Viewing a group profile does not grant access to requests.
Password changed, but the saved password could not be updated.
Your password may have changed. Sign out and try the new password; if it fails, try the previous password.
About & Open Source Licenses
Unified 3D emoji artwork across clients (excluding non-open-sourced country flags and Clippy).
Pick a color theme and chat wallpaper you like.
When disabled, others cannot find you by username. Existing chats and friendships remain.
This content does not meet this server’s publication rules. Edit it before submitting again.
The server cannot check content right now. Try again later.
The content structure is too complex. Simplify it before submitting again.
Your account is being prepared. Sign in shortly with the same username and password.
Read and accept the server’s latest terms under “Terms and privacy” first.
This record has changed. Refresh and try again.
This record was not found. Check the private receipt, or whether the original content is still available.
Associated data has not been cleared completely. The deletion cannot be confirmed as finished.
The notification device registration has changed. Check it and try again.
This operation was used for a different notification device change.
The notification device limit has been reached.
The notification device does not match the platform of this sign-in.
Notification device registration is temporarily unavailable. Please try again shortly.
Install a version that includes background online. (MOBILE-BG-05)
Wait for the connection to recover, then turn on background online in the app. (MOBILE-BG-06)
Background online could not be turned on. Check the system notification permission and the background online category, then try again. (MOBILE-BG-07)
Agree to notification forwarding for the current account first.
The account of the saved sign-in has changed.
Appearance preferences could not be read on this device. The defaults are in use. You can save them again in Settings.
Existing accounts can still sign in.
Removal of the old notification forwarding is unconfirmed. It will end when it expires. (MOBILE-RELAY-02)
Clearing the expired sign-in from this device is unconfirmed. Retry signing out. (MOBILE-RELAY-05)
Your session expired. Sign in again to continue to the notification you opened.
Removal of the old notification device is unconfirmed. Its binding ends when the session is revoked or expires. (MOBILE-PUSH-02)
Registration of the notification device is unconfirmed. Open the app again later to check. (MOBILE-PUSH-01)
Signed out on this device. Removal of the notification device and server session revocation are unconfirmed. The old binding will expire. (MOBILE-PUSH-02)
The server confirmed the sign-out. Removal of the notification device is unconfirmed. (MOBILE-PUSH-02)
Signed out on this device. Removal of the old notification forwarding is unconfirmed. It will end when it expires. (MOBILE-RELAY-02)
The chat of this notification is currently unavailable. Check the chat list.
Local notifications could not be cleared completely. Check your system notifications. (MOBILE-NOT-02)
The notification you tapped could not be read. Check Friend Requests in Contacts.
Clearing the notification listener is unconfirmed. Reopen the app to check. (MOBILE-RELAY-03)
The notification you tapped could not be read. Open its chat again. (MOBILE-PUSH-03)
Notification setup is unconfirmed. The existing binding is kept. Check again later. (MOBILE-RELAY-06)
This notification belongs to another account or server. Open it in the original account.
This notification is no longer valid or its chat is unavailable. Check the chat list. (MOBILE-PUSH-04)
`;
