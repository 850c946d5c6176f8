/**
 * Supplies the texts shown when choosing, uploading, downloading or recording media goes wrong.
 * Similar causes have their own line because the way out differs: one expired upload can be
 * retried with the same file, while the other needs the media chosen again. A server without
 * storage space is likewise kept apart from a user's own storage limit, and media that is still
 * processing asks for a result check, not another upload. Accepted formats and the 5 MB photo
 * limit are plain text, so they must be edited by hand when the rules change.
 */
export const mediaErrorTranslations = `
This upload expired. Retry using the same file.
Attachment content, format or duration is invalid. Choose another file.
Choose a JPEG, PNG or WebP profile photo up to 5 MB.
Choose a valid supported image.
Choose an MP4 or WebM video.
Choose a JPEG, PNG or static WebP photo. Choose GIFs from the emoji panel.
The file changed. Please choose it again.
This file exceeds the server's upload size limit. Choose a smaller file.
Download failed. Please try downloading again.
The download is incomplete. Please download again.
No app is available to open files on this device.
Temporary file storage is unavailable on this device.
You do not have access to this media.
The server is out of storage space. Please try again later.
Your media storage limit has been reached.
This media is unavailable or has been removed.
This upload expired. Choose the media again.
Allow microphone access in system settings, then try recording again.
No usable recording was created. Please record again.
Recording could not be saved. Please record again.
Recording could not start. Check your microphone and try again.
Media is temporarily unavailable. Please try again shortly.
Other media is being processed. Please try again shortly.
This media is still processing. Check the upload result shortly.
`;
