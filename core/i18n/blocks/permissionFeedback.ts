/**
 * Supplies texts about missing permissions, mutes, replaced requests and battery limits. {value0}
 * in the mute line follows "for", so it needs a complete duration with its unit: "2 hours" reads
 * correctly, a bare 2 does not. Membership and role are confirmed or refused in separate lines,
 * since a confirmed member may still lack the role to manage someone.
 */
export const permissionFeedbackTranslations = `
Keep Device Signed In for Notifications
Optimized; messages may be delayed during sleep
Restricted; check app battery settings
The group or request changed. Review it again.
The operation result is confirmed.
The original mute period has ended.
This chat history is currently unavailable.
This group invitation is no longer valid.
This group is unavailable and cannot be joined.
This member cannot send group messages for {value0}.
This member will lose admin management permissions.
This request was replaced. Review the latest request.
This server has not enabled message editing.
Use the Message Actions accessibility action.
You can continue after the connection recovers.
Your current membership is confirmed.
Your current role cannot manage this member.
`;
