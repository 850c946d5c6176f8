/** What a browser's tab keeps for the page that is loaded again in it. Both go when the sign-in ends. */
export const TAB_SIGN_IN = "velmar.tab.sign-in.v1";
export const TAB_CHATS = "velmar.tab.chats.v1";
