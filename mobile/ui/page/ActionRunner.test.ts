import { beforeEach, expect, it, vi } from "vitest";
import { ActionRunner } from "./ActionRunner";

let active = true;
let runner: ActionRunner;
beforeEach(() => {
  active = true;
  runner = new ActionRunner(() => active);
  runner.open();
});

function deferred<T>() {
  let resolve: (value: T) => void = () => undefined;
  let reject: (cause: unknown) => void = () => undefined;
  const promise = new Promise<T>((yes, no) => {
    resolve = yes;
    reject = no;
  });
  return { promise, resolve, reject };
}

it("runs one action at a time, also from inside its own success", async () => {
  const first = deferred<string>();
  const seen: string[] = [];
  const running = runner.run(
    () => first.promise,
    (result) => {
      seen.push(result);
      void runner.run(async () => seen.push("nested"));
    },
  );
  await runner.run(async () => seen.push("second"));
  expect(runner.getSnapshot().busy).toBe(true);
  first.resolve("first");
  await running;
  expect(seen).toEqual(["first"]);
  expect(runner.getSnapshot().busy).toBe(false);
});

it("keeps the failure of a task or of its success until the next action or text", async () => {
  const lost = new Error("lost");
  await runner.runRead(() => Promise.reject(lost));
  expect(runner.getSnapshot()).toMatchObject({ busy: false, failure: { cause: lost, read: true } });
  await runner.run(
    async () => 1,
    () => {
      throw lost;
    },
  );
  expect(runner.getSnapshot().failure).toEqual({ cause: lost, read: false });
  runner.setError("另一个错误");
  expect(runner.getSnapshot()).toMatchObject({ failure: undefined, error: "另一个错误" });
  await runner.run(async () => 1);
  expect(runner.getSnapshot().error).toBe("");
});

it("lets what ran before a new beginning settle unseen", async () => {
  const old = deferred<string>();
  const succeed = vi.fn();
  let signal: AbortSignal | undefined;
  const running = runner.run((given) => {
    signal = given;
    return old.promise;
  }, succeed);
  runner.open();
  expect(signal?.aborted).toBe(true);
  const next = deferred<string>();
  const following = runner.run(() => next.promise);
  old.reject(new Error("late"));
  await running;
  expect(runner.getSnapshot()).toMatchObject({ busy: true, failure: undefined });
  next.resolve("");
  await following;
  expect(succeed).not.toHaveBeenCalled();
  expect(runner.getSnapshot().busy).toBe(false);
});

it("does nothing on a page that is not in front", async () => {
  const task = vi.fn(async () => 1);
  active = false;
  await runner.run(task);
  active = true;
  runner.close();
  await runner.run(task);
  expect(task).not.toHaveBeenCalled();
});
