/**
 * Gives the help texts on notifications, background activity and automatic cleanup, with short
 * headings and longer explanations as separate lines and nothing in the string to mark which is
 * which.
 */
export const backgroundHelpTranslations = `
Lock-screen message settings
Allow background activity and review automatic cleanup.
This version receives messages through a background connection. System limits may delay or stop delivery.
Requires manual review
Allow notifications, including the message category and lock-screen display.
Background activity and auto-start
Allow background activity and auto-start if available. Choose unrestricted app battery use where offered; names vary by phone.
Automatic cleanup
Review lock-screen cleanup, sleeping apps or automatic optimization. Exclude Pelio Chat where possible.
System-reported status
`;
