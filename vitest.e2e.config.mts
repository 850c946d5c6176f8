/*
 * Runs the tests under e2e in at most four workers at once, after one shared preparation.
 */
import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    environment: "node",
    include: ["e2e/**/*.test.ts"],
    globalSetup: ["e2e/prepare.ts"],
    setupFiles: ["e2e/endWithRunner.ts"],
    maxWorkers: 4,
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 15_000 } },
  },
});
