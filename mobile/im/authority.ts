import type { ChatMessage } from "../../core/messages/chatMessage";
import {
  authorityRecentSequenceRanges,
  authoritySequenceRanges,
} from "../../core/openim/authorityUpdates";
import { MessageAuthoritySession } from "../../core/openim/MessageAuthoritySession";
import type { ImLoginRequest } from "../../core/session/state/ImClient";
import { quotedElsewhere, withEditedQuotes } from "./quotes";
import type { AdapterCore } from "./state/AdapterCore";
import { requestService } from "./state/serviceRequest";

const MAX_DISCOVERED = 100;
const MAX_RESPONSE_BYTES = 33_554_432;

/** The message authority of one login. `assertCurrent` fails once that login is over. */
export function createAuthority(
  core: AdapterCore,
  request: ImLoginRequest,
  assertCurrent: () => void,
): MessageAuthoritySession {
  return new MessageAuthoritySession({
    enabled: request.capabilities?.messageMutationProtocol === 1,
    ownUserId: request.im.userId,
    read: (targets) => readAuthority(core, targets),
    quoted: () => quotedElsewhere(core),
    assertCurrent,
    canPoll: () => core.device.appState?.isActive() ?? true,
    apply: (updates) => {
      assertCurrent();
      const messages = updates.map((update) => core.rememberQuoted(update, true));
      const quoting = withEditedQuotes(core, messages);
      core.emit({ type: "messages", messages: [...messages, ...quoting], areUpdates: true });
    },
    onError: () => {
      assertCurrent();
      core.background.fail("authority", "消息更新暂未确认，请恢复连接后重试。");
    },
    onRecovered: () => {
      assertCurrent();
      core.background.succeed("authority");
    },
  });
}

/** The service's rows of the given messages, with the home server's record of each. */
async function readAuthority(core: AdapterCore, targets: readonly ChatMessage[]): Promise<unknown> {
  const { imUserId } = core.requireSession();
  if (!core.admissionSession) throw new Error("消息会话已失效。");
  const needsDiscovery = targets.some(
    (target) => !target.sequence && target.serverMsgId && target.status === "server-confirmed",
  );
  const ranges = needsDiscovery
    ? await discoverRanges(core, imUserId, targets)
    : authoritySequenceRanges(targets);
  if (ranges.length === 0) return { errCode: 0, data: {} };
  return requestService(core, {
    path: "/msg/pull_msg_by_seq",
    body: { userID: imUserId, seqRanges: ranges, order: 0 },
    maxResponseBytes: MAX_RESPONSE_BYTES,
  });
}

/** A message that was just sent has no sequence yet: it is among the latest ones of its chat. */
async function discoverRanges(core: AdapterCore, userID: string, targets: readonly ChatMessage[]) {
  const conversationId = targets[0]?.conversationId ?? "";
  const isOnePage =
    targets.length <= MAX_DISCOVERED &&
    targets.every((target) => target.conversationId === conversationId);
  if (!isOnePage) throw new Error("消息身份发现必须限定当前会话和一页。");
  const sequences = await requestService(core, {
    path: "/msg/get_conversations_has_read_and_max_seq",
    body: { userID, conversationIDs: [conversationId], returnPinned: false },
  });
  return authorityRecentSequenceRanges(sequences, conversationId);
}
