import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    environment: "node",
    include: ["{lib,core,platform,mobile,server,scripts}/**/*.test.ts"],
    // Generous, so that only a real fault fails on a busy machine.
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
