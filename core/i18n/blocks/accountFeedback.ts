/**
 * Holds account, settings and permission notices in one template literal, one English text per
 * line and no key beside it. A text therefore can't contain a line break, and the breaks next to
 * the two backticks belong to the string, so splitting it gives an empty first and last piece.
 * `{value0}` has no `$` before it, so JavaScript leaves it as written.
 */
export const accountFeedbackTranslations = `
Server version: “{value0}”, {value1} chats. Keeping your draft will replace that folder.
Settings changed on another device or page. Review the latest version, then keep or reload your draft.
Settings changed on another page or device. Your draft is preserved. Review it first:
Signed out on this device. Server session revocation is unconfirmed; the original credentials will expire.
Some original friend names are unverified. Contacts whose private names were cleared use a placeholder.
System authorization could not finish. Check the permission again and retry. (MOBILE-NOT-P02)
System notification permission could not be checked. Tap the permission row to retry. (MOBILE-NOT-P01)
System notification permission is unavailable in this environment. Check again later.
System settings could not open. Find Pelio Chat in your device settings and check Notifications. (MOBILE-NOT-P03)
Termination stops account API access and login refresh. Previously issued messaging credentials remain valid until expiry; this action cannot guarantee immediate disconnection.
Text could not be copied. Try again. (MOBILE-CLIPBOARD-01)
The camera is used only while scanning a Pelio Chat QR code.
`;
