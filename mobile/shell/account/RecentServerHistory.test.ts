import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { RecentServer } from "../../../core/kernel/recentServers";
import { RecentServerHistory } from "./RecentServerHistory";

const server = (name: string): RecentServer => ({
  serverOrigin: `https://${name}.example`,
  instanceId: "00000000-0000-4000-8000-000000000000",
  name,
});
const never = () => new Promise<never>(() => undefined);

/** A file whose reads and writes take as long as a test wants. */
class SlowFile {
  servers: readonly RecentServer[] = [];
  writes = 0;
  reading: () => Promise<unknown> = async () => undefined;
  writing: () => Promise<unknown> = async () => undefined;

  async read() {
    await this.reading();
    return this.servers;
  }

  async write(servers: readonly RecentServer[]) {
    this.writes += 1;
    await this.writing();
    this.servers = servers;
  }

  get names() {
    return this.servers.map(({ name }) => name);
  }
}

let file: SlowFile;
let history: RecentServerHistory;
const names = () => history.view.servers.map(({ name }) => name);

beforeEach(() => {
  vi.useFakeTimers();
  file = new SlowFile();
  file.servers = [server("old")];
  history = new RecentServerHistory(
    file,
    () => undefined,
    () => undefined,
  );
  history.attach();
});
afterEach(() => {
  vi.useRealTimers();
});

it("writes the newest list once for changes made while a write runs", async () => {
  await history.load();
  file.writing = () => new Promise((resolve) => setTimeout(resolve, 100));
  for (const name of ["a", "b", "c"]) history.remember(server(name));
  await vi.advanceTimersByTimeAsync(1000);
  expect(file.names).toEqual(["c", "b", "a", "old"]);
  expect(file.writes).toBe(2);
});

it("reads a file that did not answer again before it is overwritten", async () => {
  file.reading = never;
  void history.load();
  await vi.advanceTimersByTimeAsync(5000);
  expect(history.view).toEqual({ servers: [], loading: false, issue: "read-failed" });

  history.remember(server("new"));
  await vi.advanceTimersByTimeAsync(5000);
  expect(history.view.issue).toBe("write-failed");
  expect(file.names).toEqual(["old"]);

  file.reading = async () => undefined;
  await vi.advanceTimersByTimeAsync(60_000);
  history.retrySave();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(file.names).toEqual(["new", "old"]);
  expect(names()).toEqual(["new", "old"]);
  expect(history.view.issue).toBeUndefined();
});

it("replaces a damaged file with the next write", async () => {
  file.reading = () => Promise.reject(new Error("Damaged"));
  await history.load();
  expect(history.view.issue).toBe("read-failed");
  history.remember(server("new"));
  await vi.advanceTimersByTimeAsync(0);
  expect(file.names).toEqual(["new"]);
  expect(history.view.issue).toBeUndefined();
});

it("never writes two lists at once, not even after one has taken too long", async () => {
  await history.load();
  let running = 0;
  file.writing = async () => {
    running += 1;
    expect(running).toBe(1);
    await new Promise((resolve) => setTimeout(resolve, 8000));
    running -= 1;
  };
  history.remember(server("a"));
  await vi.advanceTimersByTimeAsync(6000);
  expect(history.view.issue).toBe("write-failed");
  history.remove("https://old.example");
  await vi.advanceTimersByTimeAsync(20_000);
  expect(file.names).toEqual(["a"]);
});

it("reads again when its screen left during the first read", async () => {
  file.reading = never;
  void history.load();
  history.detach();
  file.reading = async () => undefined;
  history.attach();
  await history.load();
  expect(names()).toEqual(["old"]);
});
