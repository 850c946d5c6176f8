export const workflowResultTranslations = `
The previous result is unconfirmed. Keep the original request and check it before submitting again.
Operation result checked.
{value0} unsent drafts. Send or clear your current text to restore one.
Admins can edit group info, invite friends and manage regular members.
After this personal mute is removed, the group’s mute-all rules still apply.
All members will lose the ability to send messages in “{value0}”.
Allow “{value0}” to join “{value1}”? This decision applies only to this request.
Announcement {value0}/16384 characters. Save an empty announcement to clear it. Only edited fields are saved.
Another administrator handled this request.
Checked: the group is currently dismissed.
Checked: you are currently not a member of this group.
`;
