import { expect, it } from "vitest";
import {
  type GroupHistoryPolicy,
  GroupHistoryPolicySchema,
  type GroupHistorySettings,
} from "../groupHistoryRecords";
import { GroupHistoryEditor } from "./GroupHistoryEditor";

const settings = (policy: GroupHistoryPolicy, revision = 3): GroupHistorySettings => ({
  groupId: "g",
  groupCreatedAtMs: 1000,
  revision,
  policy,
});

function create(stored: GroupHistorySettings) {
  const server = {
    stored,
    getGroupHistoryPolicy: async () => server.stored,
    setGroupHistoryPolicy: async (sent: GroupHistorySettings) => {
      server.stored = { ...sent, revision: sent.revision + 1 };
      return server.stored;
    },
  };
  return { server, editor: new GroupHistoryEditor(server, "g", 1000) };
}

it("saves a choice that differs, and shows what the server keeps", async () => {
  const { editor, server } = create(settings({ mode: "since", date: "2024-02-29" }));
  editor.edit({ mode: "all" });
  expect(editor.snapshot).toEqual({ busy: false, saved: false });
  await editor.load();
  const canSave = (change: () => void) => {
    change();
    return editor.canSave;
  };
  expect([
    canSave(() => undefined),
    canSave(() => editor.choose("none")),
    canSave(() => editor.choose("since")),
    canSave(() => editor.edit({ mode: "since", date: "2024-02-30" })),
    canSave(() => editor.choose("all")),
  ]).toEqual([false, true, false, false, true]);
  await editor.save();
  expect(editor.snapshot).toMatchObject({ busy: false, saved: true, settings: server.stored });
  expect(server.stored).toEqual(settings({ mode: "all" }, 4));
  editor.choose("since");
  const today = new Date().toISOString().slice(0, 10);
  expect(editor.snapshot).toMatchObject({ saved: false, draft: { mode: "since", date: today } });
});

it.each([{ policy: { mode: "none" } }, { revision: 3 }, { groupCreatedAtMs: 9 }] as const)(
  "does not call it saved when the server then shows %j",
  async (change) => {
    const { editor, server } = create(settings({ mode: "none" }));
    await editor.load();
    editor.choose("all");
    server.getGroupHistoryPolicy = async () => ({ ...server.stored, ...change });
    await editor.save();
    expect(editor.snapshot).toMatchObject({
      saved: false,
      problem: "save",
      draft: { mode: "all" },
    });
    editor.choose("none");
    expect([editor.snapshot.draft?.mode, editor.canSave]).toEqual(["all", false]);
  },
);

it("drops a save that a new reading overtakes", async () => {
  const { editor, server } = create(settings({ mode: "none" }));
  await editor.load();
  editor.choose("all");
  const saving = editor.save();
  server.stored = settings({ mode: "none" }, 9);
  await Promise.all([saving, editor.load()]);
  expect(editor.snapshot).toEqual({
    busy: false,
    saved: false,
    settings: server.stored,
    draft: { mode: "none" },
  });
});

it.each([
  ["2024-02-29", true],
  ["2023-02-29", false],
  ["2024-2-29", false],
  ["2024-13-01", false],
])("takes %s for a day: %s", (date, isDay) => {
  expect(GroupHistoryPolicySchema.safeParse({ mode: "since", date }).success).toBe(isDay);
});
