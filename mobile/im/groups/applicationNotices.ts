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
  const { imUserId, generation } = core.requireSession();
  const isIncoming = raw.toUserID === imUserId && raw.fromUserID !== imUserId;
  if (core.liveReception.capture() === undefined || !isIncoming) return;
  const application = readable(core, "OnFriendApplicationAdded", () =>
    parseFriendApplication(raw, imUserId, "incoming"),
  );
  if (application?.status !== "pending") return;
  notice(core, generation, {
    target: { kind: "friend-requests" },
    applicantId: application.from.userId,
    requestedAtMs: application.createdAtMs,
  });
}

/** Tells of a new request to join a group, once the service still shows it as open. */
export async function noticeGroupApplication(
  core: AdapterCore,
  raw: OpenImGroupApplication,
): Promise<void> {
  const { imUserId, generation } = core.requireSession();
  if (core.liveReception.capture() === undefined || raw.userID === imUserId) return;
  const application = readable(core, "OnGroupApplicationAdded", () =>
    parseGroupApplication(raw, imUserId),
  );
  if (application?.status !== "pending") return;
  const { groupId, applicant, requestedAtMs } = application;
  const applicantUserId = applicant.userId;
  // Several may ask at once. A request that can't be read back is shown in the group's list all the same.
  const read = () => getGroupApplication(core, { groupId, applicantUserId });
  const current = await readSettled(read).catch(() => null);
  if (core.isCurrent(generation) && core.liveReception.capture() === undefined) {
    // The line went away under it: it is looked up once more when that is back.
    core.known.missedRequests.push(() => {
      noticeGroupApplication(core, raw).catch(() => undefined);
    });
    return;
  }
  if (current?.status !== "pending" || current.requestedAtMs !== requestedAtMs) return;
  notice(core, generation, {
    target: { kind: "group-requests", groupId },
    applicantId: applicantUserId,
    requestedAtMs,
  });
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

function notice(
  core: AdapterCore,
  generation: number,
  application: Omit<ApplicationReceipt, "scopeKey">,
): void {
  const { scope } = core;
  const isLive = core.isCurrent(generation) && core.liveReception.capture() !== undefined;
  if (!isLive || !scope) return;
  const receipt = { ...application, scopeKey: scope.scopeKey };
  for (const listener of [...core.applicationListeners]) listener(receipt);
}
