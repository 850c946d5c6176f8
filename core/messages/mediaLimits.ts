const MIB = 1024 * 1024;

export const MAX_PRIVATE_IMAGE_BYTES = 20 * MIB;
export const MAX_PRIVATE_THUMBNAIL_BYTES = MIB;
export const MAX_PRIVATE_IMAGE_PIXELS = 24_000_000;
export const MAX_PRIVATE_ATTACHMENT_BYTES = 50 * MIB;
export const MAX_PRIVATE_VOICE_BYTES = 10 * MIB;
export const MAX_PRIVATE_GIF_BYTES = 10 * MIB;
/** Longest voice message recorded here; a received one may last longer. */
export const MAX_PRIVATE_VOICE_DURATION_MS = 60_000;
export const MAX_PRIVATE_VIDEO_DURATION_MS = 600_000;
export const MAX_PRIVATE_GIF_FRAMES = 300;
export const MAX_PRIVATE_ATTACHMENT_PREVIEW_BYTES = MIB;
export const MAX_VOICE_PLAYBACK_BYTES = 3 * MIB;
/** Photos that one choice may have. */
export const MOST_IMAGES_AT_ONCE = 10;
