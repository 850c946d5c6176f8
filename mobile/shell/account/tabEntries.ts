/** What a browser's tab keeps for the page that is loaded again in it. */
export const TAB_SIGN_IN = "velmar.tab.sign-in.v1";
/** Also for the next sign-in to the same account, unless the person has signed out. */
export const TAB_CHATS = "velmar.tab.chats.v1";
