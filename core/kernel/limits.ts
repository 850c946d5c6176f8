/** Most chat folders of an account, and the highest limit a server may announce. */
export const MAX_CHAT_FOLDERS = 100;

/**
 * The longest text of a message, draft or edit, in UTF-16 code units. An app of an earlier version, with a lower limit,
 * shows nothing of a longer message: let all have the new limit before anybody can write that much.
 */
export const MAX_TEXT_LENGTH = 20_000;

/** The longest announcement of a group. */
export const MAX_ANNOUNCEMENT_LENGTH = 16_384;

/** The last instant that a date can name, in milliseconds since the epoch. */
export const MAX_TIME_MS = 8_640_000_000_000_000;
