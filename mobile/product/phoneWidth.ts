/** In a wide window the signed-in app stays a column of this width. */
export const PHONE_WIDTH = 480;
