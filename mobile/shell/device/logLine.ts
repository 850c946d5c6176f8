/** A line for whoever looks into a fault; nobody has to act on it. */
export const logLine = (line: string): void => console.warn(`[Pelio Chat] ${line}`);
