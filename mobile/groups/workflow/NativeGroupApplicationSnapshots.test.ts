import { describe, expect, it } from "vitest";
import { PageIndex } from "../../../core/kernel/PageIndex";
import type { GroupApplication } from "../../../core/social/groupApplicationRecords";
import { mergeGroupApplications } from "../../../core/social/workflows/GroupAdmissionDrafts";
import {
  NativeGroupApplicationSnapshots,
  nativeGroupApplicationPresentation,
} from "./NativeGroupApplicationSnapshots";

const requestId = "33333333-3333-4333-8333-333333333333";

/** A request of one applicant; answered at the given time, or waiting. */
function application(
  handledAtMs?: number,
  fields: Partial<GroupApplication> = {},
): GroupApplication {
  const response = {
    clientOperationId: requestId,
    decision: "accept" as const,
    actorUserId: "boss",
    handledAtMs: handledAtMs ?? 0,
  };
  return {
    groupId: "g",
    groupName: "Town hall",
    applicant: { userId: "u", displayName: "U" },
    requestedAtMs: 1,
    status: handledAtMs === undefined ? "pending" : "accepted",
    message: "",
    requestId,
    ...(handledAtMs !== undefined && { response }),
    ...fields,
  };
}

describe("the copies of a join request", () => {
  const renamed = { groupName: "Market" };
  it.each([
    ["a waiting one does not hide an answer", application(5), application(), "exact", false],
    ["an answer replaces a waiting one", application(), application(5), "page", true],
    ["a later answer replaces an earlier one", application(5), application(6), "page", true],
    ["an earlier answer does not", application(6), application(5), "exact", false],
    [
      "a list does not replace what was read alone",
      application(5),
      application(5, renamed),
      "page",
      false,
    ],
    ["another exact reading does", application(5), application(5, renamed), "exact", true],
    ["the same content is nothing new", application(5), application(5), "exact", false],
  ] as const)("%s", (_name, kept, candidate, source, isTaken) => {
    const snapshots = new NativeGroupApplicationSnapshots();
    snapshots.remember(kept);
    expect(snapshots.remember(candidate, source)).toBe(isTaken);
    expect(snapshots.revision).toBe(isTaken ? 2 : 1);
    expect(snapshots.resolve(kept)).toBe(isTaken ? candidate : kept);
  });

  it("are taken from the new rows of a list", () => {
    const snapshots = new NativeGroupApplicationSnapshots();
    const index = new PageIndex<GroupApplication>();
    const other = application(undefined, { applicant: { userId: "v", displayName: "V" } });
    const first = mergeGroupApplications([], [application()], index);
    expect([snapshots.rememberPage([], first), snapshots.revision]).toEqual([false, 0]);
    snapshots.remember(application(5));
    const second = mergeGroupApplications(first, [other], index);
    expect(snapshots.rememberPage(first, second)).toBe(false);
    expect(snapshots.applications.size).toBe(2);
    expect(snapshots.rememberPage(second, [application(6)])).toBe(true);
  });

  it("are shown for the request that the screen was opened for", () => {
    const snapshots = new NativeGroupApplicationSnapshots();
    const review = application();
    const later = application(undefined, { requestedAtMs: 2 });
    const answered = application(5);
    const shown = (found?: GroupApplication) =>
      nativeGroupApplicationPresentation(snapshots, review, found);
    expect([shown(), shown(later), shown(answered)]).toEqual([review, review, answered]);
    snapshots.remember(answered);
    expect(shown()).toBe(answered);
    expect(nativeGroupApplicationPresentation(snapshots, undefined, answered)).toBeUndefined();
  });
});
