/**
 * Supplies labels for joining groups, join rules, alert styles and keeping unsaved edits. Capitals
 * and punctuation carry differences here: "Join Rule" and "Join rules" are two entries, so a
 * lookup that ignores neither case nor plural needs the exact spelling.
 */
export const membershipTranslations = `
History gap diagnostics
HTTP · Development Only
Image viewer
Important alerts · Silent
Important alerts · Sound on
Initial Client Sync Stage
Invite
Invite friends
Join a group
Join Group?
Join Request
Join Rule
Join Rule Unverified
Join rules
Join This Group
Keep editing
Keep My Changes
Keep my draft
Keep My Selection
`;
