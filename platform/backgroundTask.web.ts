/** In a browser timers go on behind other pages. */
export function registerBackgroundTask(): void {}
