import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    environment: "node",
    include: ["{lib,core,platform,mobile,server,scripts}/**/*.test.ts"],
  },
});
