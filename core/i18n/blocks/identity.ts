/**
 * Supplies texts about usernames, profiles and registration that did not finish. The retry texts
 * tell the user to keep the form unchanged, while the changed-details text tells them to start
 * again, so swapping them would send the user down the wrong path. The chat selection range of 1
 * to 50 is fixed in the wording, not a placeholder.
 */
export const identityTranslations = `
Your username is assigned by the server and cannot be changed.
Your username is a fixed unique identifier. You can change your display name.
Display name and profile photo
Registration could not be confirmed. Keep the form unchanged and select Register again.
Registration is incomplete. Keep this form and retry; no duplicate account will be created.
Your account is being prepared. Keep this form and retry.
Usernames cannot be changed.
No usernames are available in the configured range. Contact the server administrator.
Registration details changed. Start registration again.
Choose 1 to 50 chats.
`;
