import { afterEach, beforeEach, describe, expect, it } from "vitest";
import { createApiClient } from "../../../core/api/apiClient";
import type { ApiClient } from "../../../core/api/contract";
import { attentionChange } from "../../../core/messages/chats/chatListFilter";
import { organizationTargetKey } from "../../../core/messages/chats/chatOrganization";
import type { ChatOrganizationFolder } from "../../../core/messages/organizationRecords";
import {
  createTestService,
  TEST_ORIGIN,
  TEST_PASSWORD,
  type TestService,
} from "../../../e2e/testService";
import { MobileOrganizationStore } from "./ChatOrganizationStore";
import {
  createOrganizationDirectorySearch,
  organizationFallbackTitle,
} from "./organizationDirectory";
import type { DirectoryItem } from "./organizationState";

const WORK = "11111111-1111-4111-8111-111111111111";
const HOME = "22222222-2222-4222-8222-222222222222";
const ann = { kind: "user", id: "ann" } as const;
const ben = { kind: "user", id: "ben" } as const;
const team = { kind: "group", id: "team" } as const;

let service: TestService;
let now: number;
let stores: MobileOrganizationStore[];

beforeEach(() => {
  service = createTestService();
  now = 0;
  stores = [];
});
afterEach(async () => {
  for (const store of stores) store.close();
  await service.close();
});

const client = () =>
  createApiClient({ serverOrigin: TEST_ORIGIN, allowInsecureHttp: true, fetch: service.fetch });

async function signUp(): Promise<ApiClient> {
  const api = client();
  await api.discover();
  const requestId = crypto.randomUUID();
  await api.register({ requestId, displayName: "Me", password: TEST_PASSWORD });
  return api;
}

/** A device of the account that has read the organization. */
async function device(api: ApiClient): Promise<MobileOrganizationStore> {
  const store = new MobileOrganizationStore(api, () => now);
  stores.push(store);
  store.setEnabled(true);
  await store.refresh();
  return store;
}

const revisionOf = (store: MobileOrganizationStore) => store.getSnapshot().organization?.revision;

/** Saves the folder as the editor does: from its draft. */
function saveFolder(
  store: MobileOrganizationStore,
  id: string,
  edit: Partial<ChatOrganizationFolder>,
) {
  store.ensureFolder(id);
  store.editFolder(id, edit);
  const draft = store.getSnapshot().folderDrafts.get(id);
  if (!draft) throw new Error("No draft");
  const change = { type: "save-folder", folder: draft.folder } as const;
  return store.submit(change, draft.baseRevision, crypto.randomUUID(), id);
}

describe("MobileOrganizationStore", () => {
  it("saves a draft, and lets clean notes follow the new version", async () => {
    const store = await device(await signUp());
    store.ensureNote(ann, " Annie ");
    store.ensureNote(ben);
    store.editNote(ben, "Benny");
    expect(await saveFolder(store, WORK, { name: " Work ", targets: [ann] })).toBe("applied");

    const { organization, folderDrafts, noteDrafts, notice, pending } = store.getSnapshot();
    expect(organization).toMatchObject({ revision: 1, folders: [{ name: "Work" }] });
    expect(folderDrafts.get(WORK)).toMatchObject({ baseRevision: 1, dirty: false });
    expect([...noteDrafts.values()]).toMatchObject([
      { label: "Annie", baseRevision: 1, dirty: false },
      { label: "Benny", baseRevision: 1, dirty: true },
    ]);
    expect([notice, pending]).toEqual(["saved", undefined]);
  });

  it("shows the newest version in drafts that nobody has edited", async () => {
    const api = await signUp();
    const [phone, tablet] = [await device(api), await device(api)];
    phone.ensureNote(ann, "Annie");
    phone.ensureNote(ben);
    phone.ensureFolder(WORK);
    phone.ensureFolder(HOME);
    phone.editFolder(HOME, { name: "Home" });
    await saveFolder(tablet, WORK, { name: "Work", targets: [ann] });
    await tablet.submit({ type: "set-note", target: ben, label: "Benny" }, 1, crypto.randomUUID());

    await phone.refresh(true);
    const { folderDrafts, noteDrafts } = phone.getSnapshot();
    expect([...noteDrafts.values()]).toMatchObject([
      { label: "Annie", baseRevision: 2, dirty: false },
      { label: "Benny", baseRevision: 2, dirty: false },
    ]);
    expect([...folderDrafts.values()]).toMatchObject([
      { folder: { name: "Work", targets: [ann] }, baseRevision: 2, dirty: false },
      { folder: { name: "Home" }, baseRevision: 2, dirty: true },
    ]);
  });

  it("leaves the choice to the person when another device was faster", async () => {
    const api = await signUp();
    const [phone, tablet] = [await device(api), await device(api)];
    await saveFolder(tablet, WORK, { name: "Work" });
    expect(await saveFolder(phone, WORK, { name: "Office" })).toBe("conflict");

    expect(revisionOf(phone)).toBe(1);
    expect(phone.getSnapshot().mutationError).toBeTruthy();
    expect(await saveFolder(phone, WORK, { name: "Office" })).toBe("conflict");
    phone.resolveFolderConflict(WORK, true);
    expect(phone.getSnapshot().mutationError).toBeUndefined();
    expect(await saveFolder(phone, WORK, {})).toBe("applied");
    expect(phone.getSnapshot().organization?.folders).toMatchObject([{ name: "Office" }]);

    await tablet.refresh(true);
    tablet.editFolder(WORK, { name: "Job" });
    tablet.resolveFolderConflict(WORK, false);
    expect(tablet.getSnapshot().folderDrafts.get(WORK)).toMatchObject({
      folder: { name: "Office" },
      dirty: false,
    });
  });

  it.each([false, true])(
    "makes a change of one tap anew when another device was faster, and says nothing (reading: %s)",
    async (isReading) => {
      const api = await signUp();
      const [phone, tablet] = [await device(api), await device(api)];
      const favour = (from: MobileOrganizationStore, target: typeof ann | typeof ben) =>
        from.change(
          (current) => attentionChange(current, target, true),
          () => crypto.randomUUID(),
        );
      expect(await favour(tablet, ann)).toBe("applied");
      if (isReading) void phone.refresh(true);
      const told: unknown[] = [];
      phone.subscribe(() => {
        const { loading, mutationError } = phone.getSnapshot();
        if (loading && mutationError) told.push(mutationError);
      });
      expect(await favour(phone, ben)).toBe("applied");
      expect(phone.getSnapshot().organization?.folders).toMatchObject([{ targets: [ann, ben] }]);
      expect([told, phone.getSnapshot().mutationError]).toEqual([[], undefined]);
    },
  );

  it("saves a draft though another device has changed something else meanwhile", async () => {
    const api = await signUp();
    const [phone, tablet] = [await device(api), await device(api)];
    expect(await saveFolder(tablet, WORK, { name: "Work" })).toBe("applied");
    phone.ensureNote(ann);
    phone.editNote(ann, "Annie");
    const change = { type: "set-note", target: ann, label: "Annie" } as const;
    const key = organizationTargetKey(ann);
    const told = new Set<unknown>();
    phone.subscribe(() => told.add(phone.getSnapshot().mutationError));
    expect(await phone.submit(change, 0, crypto.randomUUID(), key)).toBe("applied");
    expect([...told]).toEqual([undefined]);
    expect(phone.getSnapshot()).toMatchObject({
      notice: "saved",
      organization: { revision: 2, folders: [{ name: "Work" }], notes: [{ label: "Annie" }] },
    });
  });

  it("applies a change once although its answer was lost", async () => {
    const store = await device(await signUp());
    service.hub.switches.set({ on: "POST /v1/chat-organization", times: 1, loseAnswer: true });
    expect(await saveFolder(store, WORK, { name: "Work" })).toBe("unknown");
    expect(store.getSnapshot().pending?.status).toBe("unknown");

    const other = { type: "set-note", target: ann, label: "A" } as const;
    expect(await store.submit(other, 0, crypto.randomUUID())).toBe("blocked");
    store.editFolder(WORK, { name: "Other" });
    expect(store.toggleTarget(WORK, ann)).toBe(false);

    expect(await store.retryPending()).toBe("applied");
    expect(store.getSnapshot()).toMatchObject({
      notice: "replayed",
      organization: { revision: 1, folders: [{ name: "Work" }] },
    });
  });

  it("keeps a draft that others have overtaken before its answer came", async () => {
    const api = await signUp();
    const [phone, tablet] = [await device(api), await device(api)];
    service.hub.switches.set({ on: "POST /v1/chat-organization", times: 1, loseAnswer: true });
    await saveFolder(phone, WORK, { name: "Work" });
    await tablet.refresh(true);
    await saveFolder(tablet, WORK, { name: "Office" });
    await phone.retryPending();
    expect(phone.getSnapshot().folderDrafts.get(WORK)).toMatchObject({
      folder: { name: "Work" },
      baseRevision: 1,
      dirty: true,
    });
  });

  it("sends a change again once the broken line is back, but over nothing that others saved", async () => {
    const api = await signUp();
    const [phone, tablet] = [await device(api), await device(api)];
    const comeBack = async () => {
      phone.setEnabled(true);
      void phone.refresh(true);
      await expect.poll(() => phone.getSnapshot().pending).toBeUndefined();
    };
    const saved = saveFolder(phone, WORK, { name: "Work" });
    phone.setEnabled(false);
    expect([await saved, await phone.retryPending()]).toEqual(["unknown", "blocked"]);
    await comeBack();
    expect(revisionOf(phone)).toBe(1);

    service.hub.switches.set({ on: "POST /v1/chat-organization", times: 1, status: 503 });
    expect(await saveFolder(phone, WORK, { name: "Job" })).toBe("unknown");
    phone.setEnabled(false);
    await tablet.refresh(true);
    expect(await saveFolder(tablet, WORK, { name: "Office" })).toBe("applied");
    await comeBack();
    const { organization, folderDrafts, mutationError } = phone.getSnapshot();
    expect(organization?.folders).toMatchObject([{ name: "Office" }]);
    expect(folderDrafts.get(WORK)).toMatchObject({ folder: { name: "Job" }, dirty: true });
    expect(mutationError).toBeTruthy();
  });

  it("refuses what the server would refuse, and forgets a change that it did refuse", async () => {
    const store = await device(await signUp());
    await saveFolder(store, WORK, { name: "Work" });
    store.ensureFolder(HOME);
    expect(await saveFolder(store, HOME, { name: "ＷＯＲＫ" })).toBe("failed");
    expect(store.getSnapshot().mutationError).toBe("分组名称、标识或目标重复，请调整后重试。");
    const targets = Array.from({ length: 201 }, (_, index) => ({ ...ann, id: `u${index}` }));
    const full = { type: "save-folder", folder: { id: WORK, name: "Work", targets } } as const;
    expect(await store.submit(full, 1, crypto.randomUUID())).toBe("failed");
    expect(store.getSnapshot().mutationError).toBe("个人分组或备注已达到数量上限。");

    service.hub.switches.set({
      on: "POST /v1/chat-organization",
      times: 1,
      status: 400,
      code: "INVALID_CHAT_ORGANIZATION",
    });
    expect(await saveFolder(store, HOME, { name: "Home" })).toBe("failed");
    expect(store.getSnapshot().pending).toBeUndefined();
    expect(await saveFolder(store, HOME, {})).toBe("applied");
  });

  it("reads again after five seconds, by force at once, and keeps equal answers out", async () => {
    const api = await signUp();
    let reads = 0;
    const counting = {
      ...api,
      getChatOrganization: (signal?: AbortSignal) => {
        reads += 1;
        return api.getChatOrganization(signal);
      },
    };
    const store = await device(counting);
    const directory = store.getDirectory();
    now = 4999;
    await store.refresh();
    expect(reads).toBe(1);
    now = 5000;
    await Promise.all([store.refresh(), store.refresh()]);
    expect(reads).toBe(2);
    await Promise.all([store.refresh(true), store.refresh(true)]);
    expect(reads).toBe(4);
    expect(store.getDirectory()).toBe(directory);
    expect(store.getSnapshot().loading).toBe(false);
  });

  it("remembers the newest 512 names and forgets groups on request", async () => {
    const store = await device(await signUp());
    const people = Array.from(
      { length: 600 },
      (_, index): DirectoryItem => ({
        target: { kind: "user", id: `u${index}` },
        originalTitle: `U${index}`,
      }),
    );
    store.rememberTargets(people);
    store.rememberTargets([{ target: team, originalTitle: "Team" }]);
    const { labels } = store.getDirectory();
    expect([labels.size, [...labels.values()][0]?.originalTitle]).toEqual([512, "U89"]);
    store.rememberTargets(people.slice(200));
    expect(store.getDirectory().labels).toBe(labels);
    store.invalidateGroupNames();
    expect(store.getDirectory().labels.size).toBe(511);
  });
});

describe("titles", () => {
  it("never show a cleared private name again", () => {
    const organization = { revision: 1, folders: [], notes: [{ target: ann, label: "" }] };
    const name = (target: typeof ann | typeof team, own?: string) =>
      organizationFallbackTitle(organization, target, "fallback", own, "Contact");
    expect([name(ann), name(ann, "Ann"), name(team)]).toEqual(["Contact", "Ann", "fallback"]);
  });

  it("are searched under every name", () => {
    const organization = { revision: 1, folders: [], notes: [{ target: ann, label: "Boss" }] };
    const page = {
      items: [
        { target: ann, originalTitle: "Ann" },
        { target: ben, originalTitle: "Ben", legacyRemark: "Neighbour" },
      ],
      nextCursor: "2",
    };
    const search = createOrganizationDirectorySearch(page, organization);
    expect(search("  ")).toBe(page);
    expect(search(" bOSS")).toEqual({ items: [page.items[0]], nextCursor: "2" });
    expect(search("neigh").items).toEqual([page.items[1]]);
  });
});
