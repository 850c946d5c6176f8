/**
 * Supplies two strings of recovery texts, one for saved sign-in, background activity and similar
 * trouble, the other for a server identity that cannot be confirmed. The sign-in lines separate
 * credentials that expired, that could not be verified and that could not be cleared, because only
 * the unverified case offers a retry once the connection is back. In the search line {value0} is
 * the count of loaded entries: 40 gives "Search covers 40 loaded entries."
 */
export const mobileRecoveryTranslations = `
This file is empty. Choose another file.
Your saved sign-in could not be cleared. Signing in again will retry.
Your saved server uses HTTP. Enter its HTTPS address to sign in again.
Your saved sign-in could not be verified. Retry when your connection is back, or choose a server to sign in again.
Your saved sign-in has expired. Sign in again.
Background activity is restricted. Check app battery settings.
The group has changed since the original join request. Check the original operation first.
Could not confirm the saved sign-in choice. Please try again. (MOBILE-RELAY-05)
Search covers {value0} loaded entries.
Turn on Favorite in the profile of a friend or a group you have joined.
Active devices are currently unavailable.
`;

/**
 * This sentence is exported on its own, yet it has the same shape as the lists: a newline before
 * it and one after. Code that needs the bare sentence has to trim it first, or a comparison with
 * the plain text fails.
 */
export const serverIdentityTranslation = `
The server identity changed or could not be confirmed. Choose and confirm the server again.
`;
