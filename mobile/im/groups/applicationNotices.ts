import { parseFriendApplication } from "../../../core/openim/friendRecords";
import { parseGroupApplication } from "../../../core/openim/groupApplications";
import type {
  OpenImFriendApplication,
  OpenImGroupApplication,
} from "../../../core/openim/library/records";
import { readSettled } from "../../../core/social/groupReadRaces";
import type { AdapterCore } from "../state/AdapterCore";
import type { ApplicationReceipt } from "../state/MessageReceptionSource";
import { getGroupApplication } from "./groupAdmission";

/** Tells the notification layer of a new friend request. */
export function noticeFriendApplication(core: AdapterCore, raw: OpenImFriendApplication): void {
  const { imUserId, scope } = core.requireSession();
  if (raw.toUserID !== imUserId || raw.fromUserID === imUserId) return;
  const application = readable(core, "OnFriendApplicationAdded", () =>
    parseFriendApplication(raw, imUserId, "incoming"),
  );
  if (application?.status !== "pending") return;
  void notice(core, {
    scopeKey: scope.scopeKey,
    target: { kind: "friend-requests" },
    applicantId: application.from.userId,
    requestedAtMs: application.createdAtMs,
  });
}

/** Tells of a new request to join a group, once the service still shows it as open. */
export function noticeGroupApplication(core: AdapterCore, raw: OpenImGroupApplication): void {
  const { imUserId, scope } = core.requireSession();
  if (raw.userID === imUserId) return;
  const application = readable(core, "OnGroupApplicationAdded", () =>
    parseGroupApplication(raw, imUserId),
  );
  if (application?.status !== "pending") return;
  const { groupId, applicant, requestedAtMs } = application;
  void notice(core, {
    scopeKey: scope.scopeKey,
    target: { kind: "group-requests", groupId },
    applicantId: applicant.userId,
    requestedAtMs,
  });
}

/** The connection is back. */
export function noticeMissedApplications(core: AdapterCore): void {
  const missed = [...core.known.missedApplications.values()];
  core.known.missedApplications.clear();
  for (const receipt of missed) void notice(core, receipt);
}

async function notice(core: AdapterCore, receipt: ApplicationReceipt): Promise<void> {
  const { generation, liveReception } = core;
  const { hasCompletedSync, missedApplications } = core.known;
  const { target } = receipt;
  const epoch = liveReception.capture();
  if (epoch === undefined) {
    const groupId = target.kind === "group-requests" ? target.groupId : "";
    if (hasCompletedSync) missedApplications.set(groupId, receipt);
    return;
  }
  const isOpen =
    target.kind === "friend-requests" || (await isStillOpen(core, target.groupId, receipt));
  if (!core.isCurrent(generation)) return;
  // The line went away under the question.
  if (!liveReception.current(epoch)) return notice(core, receipt);
  if (!isOpen) return;
  for (const listener of [...core.applicationListeners]) listener(receipt);
}

/** Several may ask at once. A request that can't be read back is shown in the group's list all the same. */
async function isStillOpen(
  core: AdapterCore,
  groupId: string,
  { applicantId: applicantUserId, requestedAtMs }: ApplicationReceipt,
): Promise<boolean> {
  const read = () => getGroupApplication(core, { groupId, applicantUserId });
  const current = await readSettled(read).catch(() => null);
  return current?.status === "pending" && current.requestedAtMs === requestedAtMs;
}

/** Anyone can send a request: one that can't be read raises no notice, and costs nothing else. */
function readable<Application>(
  core: AdapterCore,
  stage: string,
  read: () => Application,
): Application | undefined {
  try {
    return read();
  } catch (failure) {
    core.recordFailure(stage, failure);
    return undefined;
  }
}
