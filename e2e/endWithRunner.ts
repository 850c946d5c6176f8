/**
 * A worker goes on when the test runner is stopped in the middle of a test. Ending it at once closes
 * the pipes to its browser and its local server, and both end with them.
 */
process.once("disconnect", () => process.kill(process.pid, "SIGKILL"));
