import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createTestService, TEST_ORIGIN, type TestService } from "../../e2e/testService";

let dataDir: string;
let service: TestService;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  dataDir = await mkdtemp(join(tmpdir(), "pelio-"));
  service = createTestService({ dataDir });
});
afterEach(async () => {
  await service.close();
  vi.useRealTimers();
  await rm(dataDir, { recursive: true });
});

type Auth = Awaited<ReturnType<TestService["register"]>>;

async function ask(path: string, { accessToken }: Auth, method = "GET"): Promise<number> {
  const headers = { authorization: `Bearer ${accessToken}` };
  return (await service.fetch(TEST_ORIGIN + path, { method, headers })).status;
}
const leave = (auth: Auth) => ask("/v1/auth/logout?unless=used", auth, "POST");
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);
const isSignedIn = ({ im }: Auth) => service.hub.tables.session.marked(im.userId).length === 1;

test("a sign-in whose page has gone ends a minute later", async () => {
  const ann = await service.register("Ann");
  expect(await leave(ann)).toBe(204);
  await seconds(59);
  expect(isSignedIn(ann)).toBe(true);
  await seconds(1);
  expect(await ask("/v1/auth/me", ann)).toBe(401);
});

test.each<[string, (auth: Auth) => Promise<unknown>]>([
  ["restored", (auth) => ask("/v1/auth/me?session=1", auth)],
  [
    "connected with",
    async (auth) => {
      await service.device(auth);
      service.hub.switches.offline = true;
      service.hub.connections.cut(auth.im.userId);
    },
  ],
])("one that is %s stays for good, also when the device then falls silent", async (_, use) => {
  const ann = await service.register("Ann");
  await leave(ann);
  await seconds(30);
  await use(ann);
  await seconds(3600);
  expect(isSignedIn(ann)).toBe(true);
});

test("what the page that has gone had sent before saves nothing, however late it comes", async () => {
  const [ann, ben] = [await service.user("Ann"), await service.user("Ben")];
  await service.befriend(ann, ben);
  await leave(ann.auth);
  await ask("/v1/auth/me", ann.auth);
  await service.rest(ann, "/group/get_groups_info", {});
  await ann.send({ user: ben.id }, "Bye");
  service.hub.switches.offline = true;
  service.hub.connections.cut(ann.id);
  await seconds(60);
  expect(isSignedIn(ann.auth)).toBe(false);
});

test("it stays for a window that was connected all along", async () => {
  const ann = await service.user("Ann");
  await leave(ann.auth);
  await seconds(3600);
  expect(isSignedIn(ann.auth)).toBe(true);
});

test("a server that starts anew meanwhile gives everybody the whole minute again", async () => {
  const [ann, ben] = [await service.register("Ann"), await service.register("Ben")];
  for (const auth of [ann, ben]) await leave(auth);
  const restart = async () => {
    await service.close();
    await seconds(3600);
    service = createTestService({ dataDir });
  };
  await restart();
  await seconds(30);
  expect(await ask("/v1/auth/me?session=1", ben)).toBe(200);
  await seconds(30);
  expect([isSignedIn(ann), isSignedIn(ben)]).toEqual([false, true]);
  await restart();
  await seconds(3600);
  expect(isSignedIn(ben)).toBe(true);
});
