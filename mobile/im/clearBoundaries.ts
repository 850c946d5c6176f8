import {
  type ConversationTarget,
  isNotificationConversation,
  parseOpenImClearBoundaries,
  readConversationTarget,
} from "../../core/openim/conversationRecords";
import { isWireRecord } from "../../core/openim/wireChecks";
import type { ClearedHistory } from "../../core/session/state/ImClient";
import type { AdapterCore } from "./state/AdapterCore";
import { requestService } from "./state/serviceRequest";

const MAX_TARGETS = 100;
const MAX_RESPONSE_BYTES = 1_048_576;

/**
 * Up to which sequence the account cleared each conversation. The library's own records do not say it.
 * `confirm` demands that every one of them was cleared.
 */
export async function readConversationClearBoundaries(
  core: AdapterCore,
  targets: readonly ConversationTarget[],
  confirm = false,
): Promise<ClearedHistory[]> {
  if (targets.length === 0) return [];
  if (targets.length > MAX_TARGETS) throw new Error("会话边界查询超出单页范围。");
  const { imUserId } = core.requireSession();
  const response = await requestService(core, {
    path: "/conversation/get_conversations",
    body: {
      ownerUserID: imUserId,
      conversationIDs: targets.map((target) => target.conversationId),
    },
    signal: core.conversationActionsAbort.signal,
    maxResponseBytes: MAX_RESPONSE_BYTES,
  });
  return parseBoundaries(response, imUserId, targets, confirm).map((boundary) => {
    const { conversationId } = boundary;
    const known = core.clearedThroughSequences.get(conversationId) ?? 0;
    const throughSequence = Math.max(known, boundary.throughSequence);
    core.clearedThroughSequences.set(conversationId, throughSequence);
    core.authority?.projection.forgetThrough(conversationId, throughSequence);
    return { conversationId, throughSequence };
  });
}

/**
 * Reads the boundaries that are not known yet. Rows are shown without them when the service can't be
 * reached: the next preparation asks again.
 */
export async function readMissingBoundaries(
  core: AdapterCore,
  records: readonly unknown[],
  assertCurrent: () => void,
): Promise<void> {
  const missing = missingTargets(core, records);
  try {
    for (let index = 0; index < missing.length; index += MAX_TARGETS) {
      const chunk = missing.slice(index, index + MAX_TARGETS);
      await readConversationClearBoundaries(core, chunk);
    }
  } catch (failure) {
    assertCurrent();
    core.recordFailure("conversation-summary", failure);
    core.background.fail("boundaries", "会话摘要同步失败，请重试。");
    return;
  }
  assertCurrent();
  if (missing.length > 0) core.background.succeed("boundaries");
}

function missingTargets(core: AdapterCore, records: readonly unknown[]): ConversationTarget[] {
  const missing = new Map<string, ConversationTarget>();
  for (const value of records) {
    const target = targetOf(value);
    if (!target) continue;
    const isKnown = core.clearedThroughSequences.has(target.conversationId);
    const hasHead = isWireRecord(value) && value.latestMsg !== "";
    if (!isKnown || !hasHead) missing.set(target.conversationId, target);
  }
  return [...missing.values()];
}

function targetOf(value: unknown): ConversationTarget | undefined {
  if (isNotificationConversation(value)) return undefined;
  try {
    return readConversationTarget(value);
  } catch {
    // Said when the row itself is made.
    return undefined;
  }
}

function parseBoundaries(
  response: unknown,
  ownUserId: string,
  targets: readonly ConversationTarget[],
  confirm: boolean,
): ClearedHistory[] {
  try {
    return parseOpenImClearBoundaries(response, ownUserId, targets, confirm);
  } catch {
    throw new Error("操作结果尚未确认，请恢复连接后重新检查。");
  }
}
