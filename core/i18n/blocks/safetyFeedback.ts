export const safetyFeedbackTranslations = `
Client privacy notice
Server terms and privacy policy
Harassment
Hate speech
Sexual content
Child safety
Violence or threats
Fraud
Spam
Other
Under review
Processing
Resolved
No violation found
Deletion request received
Deletion in progress
Account deletion completed
Retry this report
Submit report
No reports. Report from a message menu, user profile or group profile.
View the administrator’s response in your report history.
Direct messages from this account are blocked. Shared group content may remain visible.
The receipt has not arrived. Check the status of your request.
No request was found with this receipt. You can submit this form again.
Use your private receipt to check progress on the website after sign-out. Save it securely and do not share it.
This server has not published deletion timing or retention details. Contact its administrator before proceeding.
`;

export const safetyContextTranslations = `
Reports go to this server’s administrator. Message reports include the selected message excerpt and identifiers, not the whole chat. Do not include passwords. Reporting does not automatically block the account.
Request deletion of this server account and associated data. Processing disables the account and signs devices out. Submitting a request does not mean data is already deleted. The administrator confirms chat, media, push and backup handling. Deletion is irreversible.
This server has not published its terms or privacy policy. Operator details are not configured.
Loading terms and privacy policy
The photo library could not complete your selection. Check photo and video permissions, or choose the file again.
`;
