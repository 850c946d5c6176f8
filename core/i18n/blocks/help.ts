/**
 * Supplies short hints for appearance, text size and finding contacts, one per line. "Search
 * Contacts" and "Search Loaded Contacts" stay apart because the second promises a search over
 * loaded entries and no more.
 */
export const helpTranslations = `
Text size also follows your system settings.
Appearance is saved on this device and contains no account or message data.
Tap New and choose a friend from Contacts.
Tap New to invite friends on this server.
Search Contacts
Search Loaded Contacts
This is a text size preview. Hello, Pelio Chat!
`;
