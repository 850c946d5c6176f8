const checkEveryMs = 500;

/**
 * Stops this process when the one that started it is gone. npm hands a signal to the shell between
 * them only, and that shell does not pass it on: without this, a stopped `npm start` leaves a server.
 */
export function endWithParent(): void {
  const parent = process.ppid;
  setInterval(() => {
    if (process.ppid !== parent) process.kill(process.pid, "SIGTERM");
  }, checkEveryMs).unref();
}
