export const settingsPolicyTranslations = `
Online status is disabled by this server
Retry background online
Check app battery settings
`;
