import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createTestService, TEST_PASSWORD, type TestService } from "../../e2e/testService";
import type { OtherWindowsDoor, WindowNews } from "../../platform/otherWindowsDoor";
import type { SignOuts } from "./account/signOuts";
import { TAB_CHATS, TAB_SIGN_IN } from "./account/tabEntries";
import { type RunningRoot, startRoot, TestDevice, TestTab } from "./rootFixtures";

let service: TestService;
let device: TestDevice;
let tab: TestTab;
let tellOther: (news: WindowNews) => void;
let running: RunningRoot[];

beforeEach(() => {
  service = createTestService();
  device = new TestDevice();
  tab = new TestTab();
  running = [];
});
afterEach(async () => {
  for (const page of running) page.close();
  await service.close();
});

const otherWindows: OtherWindowsDoor = {
  tell: () => undefined,
  subscribe(listener) {
    tellOther = listener;
    return () => undefined;
  },
};

async function open(tabStore = tab, signOuts?: SignOuts): Promise<RunningRoot> {
  const change = { tabStore, otherWindows, ...(signOuts && { signOuts }) };
  const page = startRoot(service, device, change);
  running.push(page);
  await page.until((state) => !state.busy && !state.recentServers.loading);
  return page;
}

/** The server hears nothing of the end: what becomes of the sign-in there is tested with the server. */
async function reload(page: RunningRoot, signOuts?: SignOuts): Promise<RunningRoot> {
  service.hub.switches.set({ on: "POST /v1/auth/logout", times: 1, status: 503 });
  page.close();
  running = running.filter((other) => other !== page);
  return open(tab, signOuts);
}

async function register(page: RunningRoot, name: string): Promise<void> {
  await page.root.discover();
  page.root.switchMode();
  page.root.editUsername(`${name}_1`);
  page.root.editDisplayName(name);
  page.root.editPassword(TEST_PASSWORD);
  await page.root.authenticate();
  await isReady(page);
  await tab.write(TAB_CHATS, "what was being written");
}

async function signIn({ root }: RunningRoot, name: string): Promise<void> {
  await root.discover();
  root.editUsername(name);
  root.editPassword(TEST_PASSWORD);
  await root.authenticate();
}

const isReady = (page: RunningRoot) => page.until((state) => state.snapshot?.phase === "ready");
const settled = () => new Promise((resolve) => setTimeout(resolve, 50));
const nameIn = (page: RunningRoot) => page.state.user?.displayName;
const endSignIns = ({ state }: RunningRoot) => {
  const { session } = service.hub.tables;
  for (const { id } of session.marked(state.user?.openImUserId ?? "")) {
    service.hub.store.drop("session", id);
  }
};

it("a page that is loaded again is signed in; a new tab is not", async () => {
  const first = await open();
  await register(first, "Ann");
  const page = await reload(first);
  expect(page.state).toMatchObject({ keepSignedIn: false, user: { displayName: "Ann" } });
  expect([...tab.texts.keys()]).toEqual([TAB_SIGN_IN, TAB_CHATS]);
  expect(nameIn(await open(new TestTab()))).toBeUndefined();
  await page.root.logout();
  expect(tab.texts.size).toBe(0);
});

it("goes before the account that the device keeps, which has its turn afterwards", async () => {
  let page = await open();
  const beside = await open(new TestTab());
  await register(beside, "Bob");
  await beside.root.updateKeepSignedIn(true);
  await register(page, "Ann");
  page = await reload(page);
  expect([nameIn(page), page.state.keepSignedIn]).toEqual(["Ann", false]);
  endSignIns(page);
  page = await reload(page);
  expect([nameIn(page), page.state.keepSignedIn]).toEqual(["Bob", true]);
  await page.root.updateKeepSignedIn(false);
  expect(device.secrets.has("ticket")).toBe(false);
  expect(nameIn(await reload(page))).toBe("Bob");
});

it("waits while the server can't be asked, and goes when another window signs out meanwhile", async () => {
  const first = await open();
  await register(first, "Ann");
  const scopeKey = first.state.snapshot?.scope?.scopeKey ?? "";
  service.hub.switches.set({ on: "GET /v1/auth/me", times: 2, status: 503 });
  let page = await reload(first);
  expect(page.state).toMatchObject({ resumeOutcome: "retained", user: undefined });
  page = await reload(page);
  await page.root.retrySavedLogin();
  expect(nameIn(page)).toBe("Ann");
  expect(tab.texts.size).toBe(2);

  service.hub.switches.set({ on: "GET /v1/auth/me", times: 1, status: 503 });
  page = await reload(page);
  tellOther({ kind: "signed-out", scopeKey });
  await page.until((state) => !state.resumeOutcome);
  expect(tab.texts.size).toBe(0);
});

it("a tab that slept while the person signed out elsewhere is signed out", async () => {
  const first = await open();
  await register(first, "Ann");
  const beside = await open(new TestTab());
  await signIn(beside, "Ann");
  await beside.root.logout();
  const page = await reload(first);
  expect(nameIn(page)).toBeUndefined();
  expect(tab.texts.size).toBe(0);

  await signIn(page, "Ann");
  expect(nameIn(await reload(page))).toBe("Ann");
});

it.each(["looks for its sign-in", "keeps it anew"])(
  "a sign-out in another window also reaches a page that %s",
  async (step) => {
    const first = await open();
    await register(first, "Ann");
    const scopeKey = first.state.snapshot?.scope?.scopeKey ?? "";
    let asked = 0;
    const signOuts: SignOuts = {
      add: async () => undefined,
      async last() {
        asked += 1;
        const isNow = asked === (step === "keeps it anew" ? 2 : 1);
        if (isNow) tellOther({ kind: "signed-out", scopeKey });
        await settled();
        return undefined;
      },
    };
    const page = await reload(first, signOuts);
    expect(nameIn(page)).toBeUndefined();
    await settled();
    await settled();
    // A busy machine takes longer.
    await vi.waitFor(() => expect(tab.texts.size).toBe(0));
  },
);

it("leads to the form of its server when it has ended, and what was being written waits", async () => {
  const first = await open();
  await register(first, "Ann");
  endSignIns(first);
  let page = await reload(first);
  expect(page.state).toMatchObject({ resumeOutcome: "cleared", user: undefined });
  expect(page.state.selected?.instance.name).toBe("Pelio Chat");
  expect([...tab.texts.keys()]).toEqual([TAB_CHATS]);

  page = await reload(page);
  expect([...tab.texts.keys()]).toEqual([TAB_CHATS]);
  await signIn(page, "Ann");
  expect([...tab.texts.keys()]).toEqual([TAB_CHATS, TAB_SIGN_IN]);
  await page.root.logout();
  expect(tab.texts.size).toBe(0);
});
