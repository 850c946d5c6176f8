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
    const known = core.known.clearedThroughSequences.get(conversationId) ?? 0;
    const throughSequence = Math.max(known, boundary.throughSequence);
    core.known.clearedThroughSequences.set(conversationId, throughSequence);
    core.authority?.projection.forgetThrough(conversationId, throughSequence);
    return { conversationId, throughSequence };
  });
}

/** Reads the boundaries that are not known yet. Rows are shown without those that get no answer. */
export async function readMissingBoundaries(
  core: AdapterCore,
  records: readonly unknown[],
  assertCurrent: () => void,
): Promise<void> {
  const { openBoundaries } = core;
  const missing = new Map<string, ConversationTarget>();
  let isOpen = false;
  for (const value of records) {
    const target = targetOf(value);
    if (!target) continue;
    const { conversationId } = target;
    const isKnown = core.known.clearedThroughSequences.has(conversationId);
    const hasHead = isWireRecord(value) && value.latestMsg !== "";
    if (openBoundaries.get(conversationId)) isOpen = true;
    else if (!isKnown || !hasHead) missing.set(conversationId, target);
  }
  if (isOpen) openBoundaries.hurry();
  await readBoundaries(core, [...missing.values()]);
  assertCurrent();
}

/** Asks again for those that got no answer. Nobody waits for it: the rows are shown already. */
export async function repeatBoundaries(
  core: AdapterCore,
  targets: readonly ConversationTarget[],
): Promise<void> {
  emitCleared(core, await readBoundaries(core, targets));
}

async function readBoundaries(
  core: AdapterCore,
  targets: readonly ConversationTarget[],
): Promise<ClearedHistory[]> {
  const { generation } = core;
  const boundaries: ClearedHistory[] = [];
  try {
    for (let index = 0; index < targets.length; index += MAX_TARGETS) {
      const chunk = targets.slice(index, index + MAX_TARGETS);
      boundaries.push(...(await readConversationClearBoundaries(core, chunk)));
    }
  } catch (failure) {
    core.assertCurrent(generation);
    core.recordFailure("conversation-summary", failure);
    core.background.fail("boundaries", "会话摘要同步失败，请重试。");
    for (const target of targets) core.openBoundaries.add(target.conversationId, target);
    return boundaries;
  }
  core.assertCurrent(generation);
  if (targets.length > 0) core.background.succeed("boundaries");
  return boundaries;
}

/** Tells how far chats were cleared; those that never were are left out. */
export function emitCleared(core: AdapterCore, boundaries: readonly ClearedHistory[]): void {
  const clearedThrough = boundaries.filter(({ throughSequence }) => throughSequence > 0);
  if (clearedThrough.length === 0) return;
  const conversationIds = clearedThrough.map(({ conversationId }) => conversationId);
  core.emit({ type: "conversations-deleted", conversationIds, clearedThrough });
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
