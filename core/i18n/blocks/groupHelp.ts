/**
 * Supplies longer group texts, one per line: join approval, history access for new members,
 * mentions, photo rules and unconfirmed saves. Limits are written out as plain words, such as 10
 * mention targets and 20 MiB for a photo, so a changed limit needs its sentence edited too. The
 * start-date label states that the date is in UTC and inclusive, so a message sent on that day
 * counts as being inside the range.
 */
export const groupHelpTranslations = `
Friend request submitted. Check the result in Friend Requests.
History bridging is in progress; no completed duration is available.
Join requests need approval. Members can invite people directly.
List on this server. Existing join approval rules still apply.
Management permission could not be verified. Reload and try again.
Member status or permissions have changed. Review and confirm again.
Members with an active personal mute will still be unable to send messages.
Membership or request status changed. Review the latest information.
Mention was not added. Check draft length and the limit of 10 targets.
Messages could not update. Cached messages are still available.
No matching requests on these pages. You can still load more.
Only the owner and admins can edit. PNG, JPEG or static WebP, up to 20 MiB.
Only visible to you. Clear and save to restore the original name.
Chat history for new members
Only messages after joining
All previous messages
From a specific date
Applies only to members who join after you save.
Start date (UTC, inclusive)
Could not load the history settings for this group.
The save result is unconfirmed. Reload to check.
`;
