import { expect, it } from "vitest";
import { text } from "../../../core/messages/messageFixtures";
import type { TextEditReceipt } from "../../../core/session/state/textEditJournal";
import type { GroupMentionSearchSnapshot } from "../../../core/social/workflows/GroupMentionSearch";
import { editState } from "../actions/editState";
import { selectionFrameHeight } from "./inputHeights";
import { chosenByEnter, mentionChoices } from "./mentionChoices";

const found = {
  items: ["me", "ann", "ben"].map((userId) => ({ userId, displayName: userId })),
  loading: false,
} as unknown as GroupMentionSearchSnapshot;

it.each([
  ["", true, ["all", "ann", "ben"]],
  [" Mem ", true, ["all"]],
  ["AN", true, ["ann"]],
  ["", false, ["ann", "ben"]],
])("offers for %j everyone (%s) and all but oneself", (query, allowAll, expected) => {
  const input = { selfId: "me", allowAll, allLabel: "All members", query };
  const keys = mentionChoices(found, input).map((target) =>
    target.kind === "all" ? "all" : target.userId,
  );
  expect(keys).toEqual(expected);
  const loading = { items: [], loading: true };
  expect(mentionChoices(loading, input)).toEqual([]);
});

it.each([
  ["anna", "Anna"],
  ["Maria", "Anna Maria"],
  ["anna m", "Anna Maria"],
  ["ben ", "Ben"],
  ["小明", "王小明"],
  ["оль", "Ольга"],
  ["ria", undefined],
  ["", undefined],
  ["all", undefined],
  ["林", "林静"],
  ["所有人", "everyone"],
])("has Enter choose for %j", (query, expected) => {
  const names = ["Anna Maria", "Anna", "Ben", "王小明", "Ольга", "张林", "林静"];
  const members = names.map((name) => ({ kind: "user", userId: name, displayName: name }) as const);
  const chosen = chosenByEnter([{ kind: "all" }, ...members], query, "所有人");
  expect(chosen?.kind === "all" ? "everyone" : chosen?.userId).toBe(expected);
});

it("gives panels the height of the keyboard, or a usual one", () => {
  const portrait = { width: 411, height: 914 };
  expect(selectionFrameHeight(portrait, 301)).toBe(301);
  expect(selectionFrameHeight(portrait, 914)).toBe(360);
  expect(selectionFrameHeight(portrait)).toBe(360);
  expect(selectionFrameHeight({ width: 914, height: 411 }, 0)).toBe(214);
});

const message = text({ text: "old" });
const receiptOf = (state: TextEditReceipt["state"], running = false): TextEditReceipt =>
  ({
    baseline: message,
    request: { text: "new", expectedRevision: 0 },
    state,
    running,
    checking: false,
  }) as TextEditReceipt;
const now = text({ text: "new", editRevision: 1 });

it.each([
  ["an open message", { current: message }, {}],
  ["one changed elsewhere", { current: now }, { conflict: true }],
  ["an edit on its way", { current: now, receipt: receiptOf("pending", true) }, { saving: true }],
  ["an open edit", { current: now, receipt: receiptOf("uncertain", true) }, { unconfirmed: true }],
  ["one of an earlier run", { current: now, receipt: receiptOf("pending") }, { unconfirmed: true }],
  ["a saved edit", { current: now, receipt: receiptOf("confirmed") }, { alreadySaved: true }],
  ["a blank text", { current: message, text: " \n" }, { invalid: true }],
])("knows where the editing of %s stands", (_, given, expected) => {
  const state = editState({ receipt: undefined, baseline: message, text: "mine", ...given });
  expect(state).toEqual({
    saving: false,
    unconfirmed: false,
    alreadySaved: false,
    conflict: false,
    invalid: false,
    ...expected,
  });
});
