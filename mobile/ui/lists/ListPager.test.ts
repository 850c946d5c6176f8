import { beforeEach, expect, it } from "vitest";
import { CoreError } from "../../../core/kernel/CoreError";
import { ListPager, type Page } from "./ListPager";

interface Item {
  readonly id: string;
  readonly name?: string;
}

interface Request {
  readonly cursor: string | undefined;
  readonly answer: (page: Page<Item, string>) => void;
  readonly fail: (cause: unknown) => void;
}

let requests: Request[];
let pager: ListPager<Item, string>;
const view = () => ({ identity: pager.guard.identity, revision: pager.guard.revision });
const ids = () => pager.getSnapshot().items.map(({ id }) => id);

beforeEach(() => {
  requests = [];
  pager = new ListPager<Item, string>("friends", true, () => ({
    keyOf: ({ id }) => id,
    load: (cursor) =>
      new Promise((answer, fail) => {
        requests.push({ cursor, answer, fail });
      }),
  }));
  pager.open();
});

/** Answers the newest request and lets it arrive. */
async function answer(items: readonly Item[], nextCursor?: string) {
  requests.at(-1)?.answer({ items, nextCursor });
  await new Promise((done) => setTimeout(done));
}

it("merges pages by key, a known item in its place", async () => {
  await answer([{ id: "a" }, { id: "b" }, { id: "a", name: "last" }], "2");
  expect(pager.getSnapshot()).toMatchObject({ loaded: true, busy: false, cursor: "2" });
  void pager.read(view(), "2");
  await answer([{ id: "b", name: "new" }, { id: "c" }]);
  expect(pager.getSnapshot().items).toEqual([
    { id: "a", name: "last" },
    { id: "b", name: "new" },
    { id: "c" },
  ]);
  pager.removeItem("b");
  expect(ids()).toEqual(["a", "c"]);
});

it("reads once at a time and refuses requests of an older drawing", async () => {
  const old = view();
  expect(await pager.read(old)).toBeUndefined();
  pager.close();
  pager.guard.sync("groups", true);
  pager.open();
  requests[0]?.answer({ items: [{ id: "late" }] });
  await answer([{ id: "group" }]);
  expect(await pager.read(old)).toBeUndefined();
  expect(ids()).toEqual(["group"]);
  expect(requests).toHaveLength(2);
});

it("repeats the read that failed, but starts anew after the list was switched off", async () => {
  await answer([{ id: "a" }], "2");
  void pager.read(view(), "2");
  requests.at(-1)?.fail(new Error("lost"));
  await new Promise((done) => setTimeout(done));
  expect(pager.getSnapshot()).toMatchObject({ busy: false, cursor: "2", failure: { cursor: "2" } });
  void pager.retry(view());
  expect(requests.at(-1)?.cursor).toBe("2");
  requests.at(-1)?.fail(new Error("lost again"));
  await new Promise((done) => setTimeout(done));

  pager.guard.sync("friends", false);
  void pager.retry(view());
  pager.guard.sync("friends", true);
  pager.open();
  expect(requests).toHaveLength(3);
  void pager.retry(view());
  expect(requests.at(-1)?.cursor).toBeUndefined();
});

it("reads a page again that a change has overtaken, three times at most", async () => {
  const overtake = async () => {
    requests.at(-1)?.fail(new CoreError("IM_NOT_READY", "changed"));
    await new Promise((done) => setTimeout(done));
  };
  await overtake();
  await answer([{ id: "a" }], "2");
  expect(pager.getSnapshot()).toMatchObject({ loaded: true, failure: undefined });
  void pager.read(view(), "2");
  for (const _reading of [1, 2, 3]) await overtake();
  expect(requests.map(({ cursor }) => cursor)).toEqual([undefined, undefined, "2", "2", "2"]);
  expect(pager.getSnapshot()).toMatchObject({ busy: false, failure: { cursor: "2" } });
});
