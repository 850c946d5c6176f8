/**
 * Holds longer texts that explain what an action will do or has done. Near twins differ in
 * substance, such as who keeps a copy after a deletion, so they can't stand in for each other.
 * `{value0}` is a chat's name in one deletion text and a number of chats in another.
 */
export const confirmationTranslations = `
Chat deleted from all your devices. The other person keeps their copy.
Choose a successor in Member Info and confirm separately
Choose your server and stay in touch. Your account and messages belong to this server.
Continuing only releases this draft from the old operation; it does not resend it. A later submission will be a new operation. Check the previous result first.
Could not load members. Check your search and connection, then retry.
Could not read relationship details. Go back and retry.
Choose New folder from the + menu.
Creation is unconfirmed. The original request is retained; check it to avoid creating a duplicate group.
Delete from all your devices. Other participants keep their records. This cannot be undone.
Delete from all your devices. The other person keeps their copy.
Delete the chat with “{value0}” from all your devices? The other person keeps their copy.
Deleted {value0} chats from all your devices. Other participants keep their records.
`;
