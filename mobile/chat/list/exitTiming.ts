/** How long the row of a deleted message waits, and then takes to leave. */
export const EXIT_DELAY_MS = 70;
export const EXIT_MS = 235;
