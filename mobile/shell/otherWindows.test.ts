import { afterEach, beforeEach, expect, it } from "vitest";
import { createTestService, TEST_PASSWORD, type TestService } from "../../e2e/testService";
import type { OtherWindowsDoor, WindowNews } from "../../platform/otherWindowsDoor";
import { TAB_CHATS } from "./account/tabEntries";
import type { RootDevice } from "./RootCore";
import { type RunningRoot, startRoot, TestDevice, TestTab } from "./rootFixtures";

/** Windows of one browser: they share what it stores, and each hears what the others tell. */
class Windows {
  readonly #device = new TestDevice();
  readonly #listeners = new Map<object, (news: WindowNews) => void>();
  readonly #open: RunningRoot[] = [];
  /** How often a page that ended has told the server. */
  signInsLeft = 0;

  async open(change: Partial<RootDevice> = {}) {
    const own = {};
    const otherWindows: OtherWindowsDoor = {
      tell: (news) => {
        for (const [window, hear] of this.#listeners) {
          if (window !== own) setTimeout(() => hear(news));
        }
      },
      subscribe: (listener) => {
        this.#listeners.set(own, listener);
        return () => this.#listeners.delete(own);
      },
    };
    let closePage = () => {};
    const onPageEnd = (listener: () => void) => {
      closePage = listener;
      return () => undefined;
    };
    const tabStore = new TestTab();
    const fetch: typeof service.fetch = (input, init) => {
      if (String(input).endsWith("unless=used")) this.signInsLeft += 1;
      return service.fetch(input, init);
    };
    const surroundings = { otherWindows, onPageEnd, tabStore, ...change };
    const app = startRoot({ ...service, fetch }, this.#device, surroundings);
    this.#open.push(app);
    return { ...app, closePage: () => closePage(), state: () => app.root.getSnapshot() };
  }

  get keepsSignIn(): boolean {
    return this.#device.secrets.has("ticket");
  }

  close(): void {
    for (const app of this.#open) app.close();
  }
}

type Window = Awaited<ReturnType<Windows["open"]>>;

let service: TestService;
let windows: Windows;
beforeEach(() => {
  service = createTestService();
  windows = new Windows();
});
afterEach(async () => {
  windows.close();
  await service.close();
});

const isIdle = (app: Window) => app.until((state) => !state.busy && !state.recentServers.loading);
const isReady = (app: Window) => app.until((state) => state.snapshot?.phase === "ready");
const signIns = () => [...service.hub.tables.session.entries()].length;
const settled = () => new Promise((resolve) => setTimeout(resolve, 50));

async function register(app: Window, name: string): Promise<void> {
  await isIdle(app);
  await app.root.discover();
  app.root.switchMode();
  app.root.editUsername(`${name}_1`);
  app.root.editDisplayName(name);
  app.root.editPassword(TEST_PASSWORD);
  await app.root.authenticate();
  await isReady(app);
}

async function signIn({ root }: Window, name: string): Promise<void> {
  await root.discover();
  root.editUsername(name);
  root.editPassword(TEST_PASSWORD);
  await root.authenticate();
}

/** Ann's window, which keeps her signed in. */
async function openKept(): Promise<Window> {
  const app = await windows.open();
  await register(app, "Ann");
  await app.root.updateKeepSignedIn(true);
  return app;
}

it("a sign-in that the device no longer keeps ends with the windows that have restored it", async () => {
  const first = await openKept();
  const second = await windows.open();
  await isReady(second);
  expect(second.state()).toMatchObject({ keepSignedIn: true, user: { displayName: "Ann" } });
  expect(signIns()).toBe(1);

  await second.root.updateKeepSignedIn(false);
  await first.until((state) => !state.keepSignedIn);
  for (const window of [first, second]) window.closePage();
  expect(windows.signInsLeft).toBe(2);
});

it("the sign-in that the device keeps outlives every page", async () => {
  const first = await openKept();
  first.closePage();
  const second = await windows.open();
  await isReady(second);
  second.closePage();
  expect(windows.signInsLeft).toBe(0);
});

it("the device keeps one account: the last that asked for it", async () => {
  const other = await windows.open();
  const ann = await openKept();
  await register(other, "Bob");
  expect(windows.keepsSignIn).toBe(true);
  expect(ann.state().keepSignedIn).toBe(true);

  await other.root.updateKeepSignedIn(true);
  await ann.until((state) => !state.keepSignedIn);
  await other.root.logout();
  await settled();
  expect(windows.keepsSignIn).toBe(false);
  expect(ann.state().user).toBeDefined();
  ann.closePage();
  expect(windows.signInsLeft).toBe(1);
});

it("signing out reaches a window that shares the sign-in, without a word there", async () => {
  const first = await openKept();
  const second = await windows.open();
  await isReady(second);
  await first.root.logout();
  const { notice, error } = await second.until((state) => !state.selected && !state.busy);
  expect({ notice, error }).toEqual({ notice: "", error: "" });
  expect(signIns()).toBe(0);
});

it("signing out reaches the form of a window whose own sign-in has ended", async () => {
  const tabStore = new TestTab();
  const second = await windows.open({ tabStore });
  await register(second, "Ann");
  await tabStore.write(TAB_CHATS, "what was being written");
  for (const [id] of service.hub.tables.session.entries()) service.hub.store.drop("session", id);
  await second
    .state()
    .selected?.api.getAccountPreferences()
    .catch(() => undefined);
  await second.until((state) => state.expiredSelection && !state.busy);
  expect(tabStore.texts.size).toBe(1);

  const first = await windows.open();
  await isIdle(first);
  await signIn(first, "Ann");
  await first.root.logout();
  await second.until((state) => !state.selected && !state.busy);
  expect(tabStore.texts.size).toBe(0);
});

it("signing out ends what another window of the account has kept", async () => {
  const second = await windows.open();
  await openKept().then((first) => first.close());
  await isIdle(second);
  await signIn(second, "Ann");
  await second.until((state) => state.keepSignedIn);
  await second.root.logout();
  expect(windows.keepsSignIn).toBe(false);
});

it("a window that is still restoring the account gives up", async () => {
  const first = await openKept();
  const second = await windows.open({
    createApi: () => new Promise(() => undefined),
  });
  await second.until((state) => state.restoring === "found");
  await first.root.logout();
  const { user } = await second.until((state) => !state.busy);
  expect(user).toBeUndefined();
});

it("signing out elsewhere does not stop whoever signs in where the account could not be restored", async () => {
  const first = await openKept();
  service.hub.switches.set({ on: "GET /v1/auth/me", times: 1, status: 503 });
  const second = await windows.open();
  await second.until((state) => state.resumeOutcome === "retained" && !state.busy);
  service.hub.switches.set({ on: "POST /v1/auth/register", times: 1, delayMs: 200 });
  const registering = register(second, "Bob");
  await second.until((state) => state.selected && state.busy);
  await first.root.logout();
  await registering;
  expect(second.state().user?.displayName).toBe("Bob");
});

it("a window that could not restore the account leaves it to the one that uses it", async () => {
  await openKept();
  service.hub.switches.set({ on: "GET /v1/auth/me", times: 1, status: 503 });
  const second = await windows.open({ isOpenElsewhere: async () => true });
  await second.until((state) => state.resumeOutcome === "retained" && !state.busy);
  await register(second, "Bob");
  expect(windows.keepsSignIn).toBe(true);
});

it("what a person chooses in one window outlives what they choose in an older one", async () => {
  const older = await windows.open();
  await isIdle(older);
  const first = await windows.open();
  await register(first, "Ann");
  await first.root.logout();
  await first.root.discover();
  await first.root.setRememberAccount(true);
  first.root.editUsername("Ann");
  first.root.editPassword(TEST_PASSWORD);
  await first.root.authenticate();
  await first.root.savePreferences({ ...first.state().appearance, theme: "dark" });
  await settled();

  await older.root.discover();
  await older.root.savePreferences({ ...older.state().appearance, messageSize: 19 });
  await settled();
  const next = await windows.open();
  await isIdle(next);
  await next.root.discover();
  expect(next.state()).toMatchObject({
    appearance: { theme: "dark", messageSize: 19 },
    form: { username: "ann_1", rememberAccount: true },
  });

  const { appearance } = next.state();
  await Promise.all([
    next.root.savePreferences({ ...appearance, theme: "light" }),
    older.root.savePreferences({ ...appearance, messageSize: 21 }),
  ]);
  await settled();
  expect(older.state().appearance).toEqual(next.state().appearance);
});
