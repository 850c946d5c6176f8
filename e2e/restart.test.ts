import { expect, test } from "vitest";
import { withApp } from "./app";

const app = withApp();

test("a server that was cut off comes back as the same one", async () => {
  const instanceId = async () => {
    const response = await fetch(`${app.server.origin}/v1/instance`);
    const { instanceId } = (await response.json()) as { instanceId: string };
    return instanceId;
  };
  const before = await instanceId();
  await app.server.kill();
  await expect(instanceId()).rejects.toThrow();
  await app.server.resume();
  expect(await instanceId()).toBe(before);
});
