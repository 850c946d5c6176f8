/*
 * Drives the avatar workflow against a fake media API and a fake session, both of which write each
 * request into one shared call log. A test plants a failure or changes the server's answer, then
 * compares the log and the visible state with what it expects. The fixtures are module variables
 * that the fakes read at call time, so a test can reassign them halfway through. They are rebuilt
 * before each test, which keeps operation states and planted failures from leaking into the next
 * one.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { CoreError } from "../../kernel/CoreError";
import type { PrivateImageMetadata } from "../../messages/images";
import type { SessionSnapshot } from "../../session/state/SessionSnapshot";
import { GROUP_CREATED_AT, groupDetails } from "../groupFixtures";
import { GroupAvatarWorkflow } from "./GroupAvatarWorkflow";

type Api = ConstructorParameters<typeof GroupAvatarWorkflow>[0];
type Session = ConstructorParameters<typeof GroupAvatarWorkflow>[1];

/**
 * The number fills the last twelve digits, so id(500) ends in 000000000500 and the index can be
 * read back from the end.
 */
const id = (index: number) => `00000000-0000-4000-8000-${String(index).padStart(12, "0")}`;
const instanceId = id(900);
const mediaId = id(500);
const rendition = { contentType: "image/webp", byteLength: 3, width: 2, height: 2 } as const;
/**
 * Carries the same instance, group and generation as the workflow under test, because the workflow
 * refuses a reference that differs in any of them.
 */
const reference = {
  schemaVersion: 2 as const,
  instanceId,
  mediaId,
  ownerUserId: "me",
  full: rendition,
  thumbnail: rendition,
  createdAtMs: 1,
  groupId: "g",
  groupCreatedAtMs: GROUP_CREATED_AT,
};
const image = { bytes: new Uint8Array([1, 2, 3]), contentType: "image/png" as const };
const lost = new CoreError("NETWORK_ERROR", "lost");

let calls: string[];
/**
 * Errors to throw, keyed by the call name that the log uses.
 */
let failing: Record<string, Error>;
let uploaded: PrivateImageMetadata;
/**
 * What the session reports about the last update; it answers both the local state query and the
 * reconciliation.
 */
let latest: { state: string; clientOperationId?: string };
let group = groupDetails("owner");
let snapshot: SessionSnapshot;
/**
 * The listener that the workflow registered, kept so that a test can announce a new session
 * itself.
 */
let announce: (snapshot: SessionSnapshot) => void;

function call(name: string, ...details: unknown[]): void {
  // Logged before a planted failure is thrown, so failed requests appear in the log too.
  calls.push([name, ...details].join(" "));
  const failure = failing[name];
  // Removed before throwing, so each planted failure strikes once and the retry goes through.
  delete failing[name];
  if (failure) throw failure;
}

const api: Api = {
  preparePrivateImage: async ({ clientUploadId }) => {
    // Logs the end of the upload id as a number: "prepare 1" and "prepare 2" tell a resumed upload
    // from a new one.
    call("prepare", Number(clientUploadId.slice(-4)));
    return { mediaId, uploadExpiresAtMs: 9 };
  },
  uploadPrivateImage: async (_mediaId, { byteLength }, options) => {
    // Reports one byte out of the total, which for the three-byte image makes a progress of 1/3.
    options?.onProgress?.(1, byteLength);
    call("upload", byteLength);
    return reference;
  },
  getPrivateImage: async () => {
    call("inspect");
    return uploaded;
  },
  retainPrivateImage: async () => call("retain"),
  cancelPrivateImage: async () => call("cancel"),
};

const session = {
  // A getter, so that a reassigned snapshot is what the workflow sees at its next check.
  get snapshot() {
    return snapshot;
  },
  supportsGroupAvatar: true,
  subscribe: (listener: typeof announce) => {
    announce = listener;
    return () => undefined;
  },
  getGroupDetails: async () => group,
  updateGroupInfo: async ({
    avatar,
    clientOperationId,
  }: Parameters<Session["updateGroupInfo"]>[0]) => {
    // Set before the call can fail, so a planted update error leaves a pending operation behind,
    // as when a request went out but its answer was lost.
    latest = { state: "pending", clientOperationId };
    call("update", avatar?.mediaId ?? "none");
  },
  getGroupMutationState: () => latest,
  reconcileGroupMutation: async () => {
    call("check");
    return latest;
  },
} as unknown as Session;

let workflow: GroupAvatarWorkflow;
beforeEach(() => {
  calls = [];
  failing = {};
  uploaded = { ...reference, state: "staged", stagedUntilMs: 9 };
  latest = { state: "idle" };
  group = groupDetails("owner");
  snapshot = {
    phase: "ready",
    generation: 1,
    scope: { scopeKey: "s", instanceId },
  } as SessionSnapshot;
  // Ids are handed out from 1 upwards: choosing an image takes the first as its upload id, and the
  // update takes the next one.
  const ids = Array.from({ length: 9 }, (_, index) => id(index + 1));
  workflow = new GroupAvatarWorkflow(api, session, "g", GROUP_CREATED_AT, () => ids.shift() ?? "");
});

const state = () => {
  const { phase, busy, error } = workflow.snapshot;
  // Drops an absent error and a busy flag of false, so a plain ["confirmed"] also proves that the
  // workflow is at rest and without an error.
  return [phase, busy, error?.message].filter((part) => part !== undefined && part !== false);
};

describe("the photo of a group", () => {
  it("is uploaded, kept and set", async () => {
    const progress = new Set<number>();
    workflow.subscribe(() => progress.add(workflow.snapshot.progress));
    await workflow.select(image);
    expect(workflow.selectedSource()).toEqual(image);
    await workflow.save();
    expect(calls).toEqual(["prepare 1", "upload 3", "retain", `update ${mediaId}`]);
    expect(state()).toEqual(["confirmed"]);
    // The set keeps each distinct value once, in the order of first appearance: 0 on selection,
    // 1/3 during the upload, 1 on confirmation.
    expect([...progress]).toEqual([0, 1 / 3, 1]);
    await expect(workflow.select(image)).rejects.toThrow("请先检查原头像操作。");
    // The fake leaves the operation pending after an update, and discarding is refused until the
    // session reports it settled.
    latest = { state: "confirmed" };
    await workflow.discard();
    expect(state()).toEqual(["idle"]);
  });

  it("is removed without any upload", async () => {
    await workflow.select(null);
    await workflow.save();
    expect([calls, state()]).toEqual([["update none"], ["confirmed"]]);
  });

  it("is not uploaded twice when only the rest failed", async () => {
    failing["retain"] = lost;
    await workflow.select(image);
    await workflow.save();
    expect(state()).toEqual(["failed", "lost"]);
    calls = [];
    await workflow.save();
    // The second attempt inspects the known media and finds it staged, so neither "prepare" nor
    // "upload" is logged again.
    expect(calls).toEqual(["inspect", "retain", `update ${mediaId}`]);
  });

  it.each([
    ["processing", "图片仍在处理中，请稍后检查原上传。"],
    ["cancelled", "原上传已结束，请重新选择图片。"],
  ] as const)("waits for the user when the upload is %s", async (found, message) => {
    failing["upload"] = lost;
    await workflow.select(image);
    await workflow.save();
    // Metadata of an upload that isn't finished has no renditions, so both are taken out of the
    // reference.
    const { full: _full, thumbnail: _thumbnail, ...fields } = reference;
    uploaded = { ...fields, state: found, uploadExpiresAtMs: 9 };
    await workflow.save();
    expect(state()).toEqual(["failed", message]);
    expect(workflow.selectedSource()).toEqual(image);
  });

  it("is uploaded anew after the preparation expired", async () => {
    const { full: _full, thumbnail: _thumbnail, ...fields } = reference;
    uploaded = { ...fields, state: "prepared", uploadExpiresAtMs: 9 };
    failing["upload"] = lost;
    await workflow.select(image);
    await workflow.save();
    failing["prepare"] = new CoreError("MEDIA_PREPARATION_EXPIRED", "expired");
    calls = [];
    await workflow.save();
    // The retry still prepares with id 1. Its expiry cancels the old media and draws id 2, which
    // the following save then uses.
    expect([calls, state()]).toEqual([
      ["inspect", "prepare 1", "cancel"],
      ["failed", "expired"],
    ]);
    calls = [];
    await workflow.save();
    expect(calls).toEqual(["prepare 2", "upload 3", "retain", `update ${mediaId}`]);
    expect(state()).toEqual(["confirmed"]);
  });

  it("is sent once, and then only asked about", async () => {
    failing["update"] = new CoreError("REQUEST_TIMEOUT", "late");
    await workflow.select(null);
    await workflow.save();
    expect(state()).toEqual(["uncertain", "late"]);
    await expect(workflow.discard()).rejects.toThrow("原操作结果未确认，请先检查。");
    await workflow.save();
    // The second save logs "check" and no second "update". The state stays uncertain because the
    // answer is still pending, while the earlier error has been cleared.
    expect([calls, state()]).toEqual([["update none", "check"], ["uncertain"]]);
    // Spreads the old value to keep the operation id and change the outcome alone.
    latest = { ...latest, state: "confirmed" };
    await workflow.check();
    expect(state()).toEqual(["confirmed"]);
  });

  it("stays when the user may not manage the group any more", async () => {
    await workflow.select(image);
    // The role changes between choosing and saving, so the refusal comes from the details that the
    // save reads afresh, before any upload.
    group = groupDetails("member");
    await workflow.save();
    expect([calls, state()]).toEqual([[], ["failed", "群资料或管理权限已变化，请重新加载。"]]);
  });

  it("belongs to one sign-in", async () => {
    await workflow.select(image);
    const saving = workflow.save();
    // The save is now waiting for the group details. The new generation reaches it there, and the
    // check after that wait stops it.
    snapshot = { ...snapshot, generation: 2 };
    announce(snapshot);
    await saving;
    // The state stays frozen as it was at the switch, busy flag included, because a disposed
    // workflow publishes nothing more.
    expect([calls, state()]).toEqual([[], ["selected", true]]);
    await expect(workflow.discard()).rejects.toThrow("会话已切换。");
  });
});
