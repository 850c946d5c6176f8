/** The chat's header, without the space that the device keeps above it. */
export const CHAT_HEADER_HEIGHT = 56;
