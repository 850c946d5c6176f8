/** In a wide window the app, and what its windows lay over it, stays a column of this width. */
export const PHONE_WIDTH = 480;
