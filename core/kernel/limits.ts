/** Most chat folders of an account, and the highest limit a server may announce. */
export const MAX_CHAT_FOLDERS = 100;

/** The last instant that a date can name, in milliseconds since the epoch. */
export const MAX_TIME_MS = 8_640_000_000_000_000;
