/*
 * Tests the two halves of loading a folder's chats: finding the targets without a loaded chat, and
 * opening them through a scheduler that runs two reads at a time. The first half is compared with
 * a plain computation over a changing list. The second uses reads that end on command, so that the
 * test decides what is open at any moment.
 */
import { describe, expect, it } from "vitest";
import { createReadySession } from "../testing/account";
import {
  type FolderHydrationProgress,
  OrganizationFolderHydrationScheduler,
} from "./folderHydration";
import { missingFolderTargets, selectMissingFolderTargets } from "./missingFolderTargets";

const users = (count: number, from = 0) =>
  Array.from({ length: count }, (_, index) => ({ kind: "user" as const, id: `u${from + index}` }));

describe("the chats of a folder that are not loaded", () => {
  it("are followed through any change of the list", async () => {
    const { im, session } = await createReadySession();
    const targets = users(40);
    const select = selectMissingFolderTargets();
    let last = select(targets, session.snapshot.conversations);
    for (let step = 0; step < 60; step += 1) {
      // One to three rows per step, from a start that moves on by 7 and wraps at 50. Targets end
      // at u39, so some rows belong to none of them.
      const rows = users(1 + (step % 3), (step * 7) % 50).map((recipient) =>
        im.addChat({ id: `chat-${recipient.id}`, recipient, unreadCount: step % 2 }),
      );
      im.emit({ type: "conversations", conversations: rows });
      const { conversations } = session.snapshot;
      const missing = select(targets, conversations);
      expect(missing).toEqual(missingFolderTargets(targets, conversations));
      // One changed row tells that nothing else did.
      if (rows.length === 1 && missing.length === last.length) expect(missing).toBe(last);
      last = missing;
    }
  });

  it("leave out groups that the account left", () => {
    const group = { kind: "group" as const, id: "g1" };
    const select = selectMissingFolderTargets();
    expect(select([group], [], new Set(["g1"]))).toEqual([]);
    // No chat is loaded in either call, so the set of left groups alone makes the difference.
    expect(select([group], [], new Set())).toEqual([group]);
  });
});

describe("opening the chats of folders", () => {
  /** Opens end when the test says so. */
  function createReader() {
    // Keys keep the order in which the reads began, which is what `open` returns.
    const waiting = new Map<string, (failure?: Error) => void>();
    const read = ({ id }: { id: string }) =>
      new Promise<void>((resolve, reject) => {
        waiting.set(id, (failure) => (failure ? reject(failure) : resolve()));
      });
    const end = async (id: string, failure?: Error) => {
      waiting.get(id)?.(failure);
      waiting.delete(id);
      // Gives the scheduler's promise chain enough turns to notice the end and open the next chat
      // before the test looks.
      for (let turn = 0; turn < 10; turn += 1) await null;
    };
    return { read, end, open: () => [...waiting.keys()] };
  }

  it("opens two at a time, each once, and tells the start, new failures and the end", async () => {
    const { read, end, open } = createReader();
    const updates: FolderHydrationProgress[] = [];
    const scheduler = new OrganizationFolderHydrationScheduler();
    // Both folders hold u1 and u2, so the six targets are four chats, which is the total reported
    // below.
    const folders = [{ targets: users(3) }, { targets: users(3, 1) }];
    const run = scheduler.replaceFolders(
      folders,
      read,
      () => true,
      (progress) => updates.push(progress),
      "status",
    );
    await null;
    expect(open()).toEqual(["u0", "u1"]);
    await end("u1");
    await end("u0", new Error("offline"));
    expect(open()).toEqual(["u2", "u3"]);
    await end("u2");
    await end("u3");
    await run.done;
    // The success of u1 brings no update of its own; it is counted in the next one, which the
    // failure of u0 causes. A failed chat counts as completed too.
    expect(
      updates.map(({ completed, total, failed }) => [completed, total, failed.length]),
    ).toEqual([
      [0, 4, 0],
      [2, 4, 1],
      [4, 4, 1],
    ]);
  });

  it("leaves a newer run only the places that are free, and forgets the older one", async () => {
    const { read, end, open } = createReader();
    const scheduler = new OrganizationFolderHydrationScheduler();
    const updates: number[] = [];
    const older = scheduler.replace(
      users(5),
      read,
      () => true,
      () => updates.push(-1),
    );
    await null;
    const newer = scheduler.replace(
      users(1, 10),
      read,
      () => true,
      (progress) => updates.push(progress.completed),
    );
    await null;
    // The older run still fills both places, so u10 has to wait although its run is the current
    // one.
    expect(open()).toEqual(["u0", "u1"]);
    await end("u0");
    // The free place goes to u10 and not to u2: the replaced run finishes its open reads but
    // begins no more.
    expect(open()).toEqual(["u1", "u10"]);
    await end("u1");
    await older.done;
    await end("u10");
    await newer.done;
    // The older run reported its start, -1, and nothing after it was replaced.
    expect(updates).toEqual([-1, 0, 1]);
  });

  it("takes at most 200 chats of one folder", () => {
    const scheduler = new OrganizationFolderHydrationScheduler();
    const never = () => new Promise<void>(() => {});
    const start = () =>
      scheduler.replace(
        users(201),
        never,
        () => true,
        () => {},
      );
    expect(start).toThrow("分组聊天数量超过限制。");
    // 201 chats in all are accepted here, since the limit holds for each folder by itself. These
    // reads never settle, so the run is cancelled instead of awaited.
    const folders = [{ targets: users(200) }, { targets: users(1, 200) }];
    scheduler
      .replaceFolders(
        folders,
        never,
        () => true,
        () => {},
      )
      .cancel();
  });
});
