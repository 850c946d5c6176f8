export const requestHelpTranslations = `
Request status and current membership are checked separately.
Request to join “{value0}”? The owner or an admin must approve your request before you can participate.
Requests and invitations by ordinary members need approval. Owners and administrators can invite directly.
Review this draft’s operation and the current group info before starting a new intent. Your text is kept.
Search nicknames across all group members, excluding personal notes. Up to 128 characters; % and _ are not supported. Submit with Search or the keyboard search key. Clear to return to the member list.
`;
