import { describe, expect, it } from "vitest";
import {
  type ChatOrganization,
  type ChatOrganizationChange,
  ChatOrganizationMutationResultSchema,
  type ChatOrganizationTarget,
  FolderIconSchema,
} from "../organizationRecords";
import { createChatOrganizationLookup, organizationTitle } from "./ChatOrganizationLookup";
import {
  applyChatOrganizationChange,
  canUseNewFolderName,
  organizationTargetKey,
  sameChatOrganization,
} from "./chatOrganization";

const uuid = (index: number) => `${String(index).padStart(8, "0")}-aaaa-4aaa-8aaa-aaaaaaaaaaaa`;
const user = (id: string): ChatOrganizationTarget => ({ kind: "user", id });
const folder = (index: number, name = `f${index}`, targets: ChatOrganizationTarget[] = []) => ({
  id: uuid(index),
  name,
  targets,
});
const empty: ChatOrganization = { revision: 7, folders: [], notes: [] };
const full = { ...empty, folders: Array.from({ length: 100 }, (_, index) => folder(index)) };
const three = { ...empty, folders: [folder(0), folder(1), folder(2)] };
const save = (saved: unknown) => ({ type: "save-folder", folder: saved });
const order = (...indexes: number[]) => ({
  type: "reorder-folders",
  folderIds: indexes.map(uuid),
});

const apply = (organization: unknown, change: unknown) =>
  applyChatOrganizationChange(organization as ChatOrganization, change as ChatOrganizationChange);

describe("changes of folders and notes", () => {
  it("keep the place of what they replace", () => {
    const ids = (organization: ChatOrganization) => organization.folders.map(({ name }) => name);
    const renamed = apply(three, save(folder(1, "  b ")));
    expect([renamed.revision, ids(renamed)]).toEqual([8, ["f0", "b", "f2"]]);
    expect(ids(apply(three, save(folder(3))))).toEqual(["f0", "f1", "f2", "f3"]);
    expect(ids(apply(three, { type: "delete-folder", folderId: uuid(1).toUpperCase() }))).toEqual([
      "f0",
      "f2",
    ]);
    expect(ids(apply(three, order(2, 0, 1)))).toEqual(["f2", "f0", "f1"]);
    const noted = ["a", "b", ""].reduce(
      (current, label, index) =>
        apply(current, { type: "set-note", target: user(index === 1 ? "y" : "x"), label }),
      empty,
    );
    expect(noted.notes.map(({ label }) => label)).toEqual(["", "b"]);
    expect(apply(full, save(folder(5, "new"))).folders).toHaveLength(100);
  });

  const repeated = [user("a"), user("a")];
  const many = Array.from({ length: 200 }, (_, index) => user(`u${index}`));
  const long = "n".repeat(25);
  it.each([
    ["a 101st folder", full, save(folder(100)), "LIMIT_EXCEEDED", "已达到数量上限"],
    [
      "too many chats, one twice",
      empty,
      save(folder(0, "a", [...many, user("u0")])),
      "LIMIT_EXCEEDED",
      "已达到数量上限",
    ],
    [
      "the last revision",
      { ...empty, revision: Number.MAX_SAFE_INTEGER },
      save(folder(0)),
      "LIMIT_EXCEEDED",
      "版本已达到上限",
    ],
    [
      "a name in other letters",
      { ...empty, folders: [folder(0, "Work")] },
      save(folder(1, "ＷＯＲＫ")),
      "CONFLICT",
      "重复",
    ],
    ["a chat twice", empty, save(folder(0, "a", repeated)), "CONFLICT", "重复"],
    [
      "a long name twice",
      { ...empty, folders: [folder(0, long), folder(1, long)] },
      order(),
      "CONFLICT",
      "重复",
    ],
    [
      "an id twice beside a wrong type",
      { ...empty, folders: [folder(0), folder(0), { ...folder(1), targets: 1 }] },
      order(),
      "INVALID",
      "格式无效",
    ],
    [
      "an id twice beside a fraction",
      { ...three, revision: 1.5, folders: [folder(0), folder(0)] },
      order(),
      "CONFLICT",
      "重复",
    ],
    [
      "a folder gone",
      three,
      { type: "delete-folder", folderId: uuid(9) },
      "CONFLICT",
      "此分组已不存在",
    ],
    ["a folder left out", three, order(0, 1), "CONFLICT", "必须包含全部"],
    ["an unknown folder", three, order(0, 1, 9), "CONFLICT", "不存在的分组"],
    ["a folder twice in the order", three, order(0, 1, 1), "CONFLICT", "重复"],
    ["a long name", empty, save(folder(0, long)), "INVALID", "格式无效"],
    ["a blank name", empty, save(folder(0, " ")), "INVALID", "格式无效"],
    ["a surrogate", empty, save(folder(0, "\ud800")), "INVALID", "格式无效"],
    ["a space in an id", empty, save(folder(0, "a", [user("a b")])), "INVALID", "格式无效"],
    ["an unknown key", empty, save({ ...folder(0), extra: 1 }), "INVALID", "格式无效"],
  ])("refuse %s", (_name, organization, change, code, text) => {
    expect(() => apply(organization, change)).toThrow(
      expect.objectContaining({
        code: expect.stringContaining(code),
        message: expect.stringContaining(text),
      }),
    );
  });
});

describe("folders and notes", () => {
  it("are the same only in the same order", () => {
    const note = (id: string) => ({ target: user(id), label: id });
    const one = { ...three, notes: [note("a"), note("b")] };
    expect(sameChatOrganization(one, structuredClone(one))).toBe(true);
    expect(sameChatOrganization(one, { ...one, notes: [note("b"), note("a")] })).toBe(false);
    const icon = [{ ...folder(0), icon: "/9j/" }, folder(1), folder(2)];
    expect(sameChatOrganization(one, { ...one, folders: icon })).toBe(false);
    expect(sameChatOrganization(undefined, one)).toBe(false);
  });

  it("take a new name only once", () => {
    const folders = [folder(0, "Work")];
    expect(
      ["ｗork", "", "n".repeat(25), "Home"].map((name) => canUseNewFolderName(name, folders)),
    ).toEqual([false, false, false, true]);
  });

  it("have icons in whole groups of Base64", () => {
    const fits = (text: string) => FolderIconSchema.safeParse(text).success;
    expect(["/9j/", "/9j/AB==", "/9j/ABC="].every(fits)).toBe(true);
    expect(["/9j/A===", "/9j/A", "AAAA", "/9j/AB\n=", "/9j/===="].some(fits)).toBe(false);
  });

  it("come with a receipt of the change", () => {
    const fits = (appliedRevision: number, replayed: boolean) =>
      ChatOrganizationMutationResultSchema.safeParse({
        organization: empty,
        appliedRevision,
        replayed,
      }).success;
    expect([fits(7, false), fits(6, false), fits(6, true), fits(8, true)]).toEqual([
      true,
      false,
      true,
      false,
    ]);
  });
});

describe("the lookup", () => {
  const organization: ChatOrganization = {
    revision: 1,
    folders: [folder(0, "a", [user("u")])],
    notes: [
      { target: user("noted"), label: "Label" },
      { target: user("blank"), label: "" },
    ],
  };
  const lookup = createChatOrganizationLookup(organization);

  it.each([
    ["noted", "  Remark ", "Label"],
    ["blank", "Remark", "Own"],
    ["other", "  Remark ", "Remark"],
    ["other", "  ", "Own"],
  ])("titles %s with the remark %j %j", (id, remark, title) => {
    expect(lookup.title(user(id), "Own", remark)).toBe(title);
    expect(organizationTitle(organization, user(id), "Own", remark)).toBe(title);
  });

  it("answers for its own folder records only", () => {
    const [own] = organization.folders;
    const key = organizationTargetKey(user("u"));
    expect(own && lookup.folderHasKey(own, key)).toBe(true);
    expect(own && lookup.folderHasKey({ ...own }, key)).toBeUndefined();
    expect(lookup.folderContains(uuid(0), { kind: "group", id: "u" })).toBe(false);
    expect(lookup.folderContains(uuid(9), user("u"))).toBe(false);
  });

  it("checks a target again that has changed", () => {
    const target: ChatOrganizationTarget = user("u");
    expect(lookup.checkedTargetKey(target)).toBe('["user","u"]');
    target.id = "v";
    expect(lookup.checkedTargetKey(target)).toBe('["user","v"]');
    Object.assign(target, { extra: 1 });
    expect(() => lookup.checkedTargetKey(target)).toThrow("格式无效");
  });
});
