/**
 * Supplies progress states and labels for sending, voice recording, system settings and joining a
 * group. "Signing out" and "Signed out" mark an action under way and a finished one, so they
 * cannot stand in for each other. "Not reported by the system" keeps a missing reading apart from
 * a reading that shows no problem.
 */
export const progressTranslations = `
Sending
Sending incomplete
Signing out
Signed in
Signed out
Still Processing
Preparing microphone
Limit reached. Release to send
Hold to record, release to send, slide up to cancel
Contact
Contact Info
Choose a GIF file
GIF sticker
GIF viewer
Sound
System Permission
System Alert Style
System Background Restriction
System Battery Saver Is On
Last Stopped by Power Management
Not reported by the system
Retry Battery Check
Open Camera Settings
Notification tray · Silent
Notification tray · Sound on
Unsupported message
Send Join Request
Retry voice message
Check Creation Result
Choose a Join Rule
Current Membership
Applicant’s Current Membership
Successor
Server Information
Server Name
Enter a valid server address.
`;
