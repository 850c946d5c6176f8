/**
 * Supplies texts for creating a group, choosing friends and checking an earlier group operation.
 * {value0} has no dollar sign, so the template literal keeps it as literal text and does not
 * evaluate it; with 20 put in its place the first line reads "You can select up to 20 friends when
 * creating a group."
 */
export const groupWorkflowTranslations = `
You can select up to {value0} friends when creating a group.
Check Leave / Dismiss Result
Check Membership
Check original update
Check Previous Operation
Choose friends for group
Choose friends on this server
Continue After Checking
Continue Editing After Checking
Continue finding groups in common
Complete Pending Update
Approve Requests and Member Invitations
Scan or open the invitation to join under this group’s approval rules.
`;
