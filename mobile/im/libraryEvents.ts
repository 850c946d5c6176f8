import { CoreError } from "../../core/kernel/CoreError";
import type { MessageRevocation } from "../../core/messages/MessageRevocationRegistry";
import type { OpenImEventName } from "../../core/openim/library/events";
import type { ImClientEvent } from "../../core/session/state/ImClient";
import { receiveDeletedMessage } from "./deletions";
import {
  noticeFriendApplication,
  noticeGroupApplication,
  noticeMissedApplications,
} from "./groups/applicationNotices";
import { receiveConversations, receiveDelivery } from "./reception";
import type { AdapterCore } from "./state/AdapterCore";

/** Turns what the library reports into the events of the messaging client, for one login. */
export function bindLibraryEvents(core: AdapterCore): void {
  bindConnection(core);
  bindMessages(core);
  bindConversations(core);
  bindContactsAndGroups(core);
}

function bindConnection(core: AdapterCore): void {
  const recovery = core.connectionRecovery;
  core.bind("OnConnecting", () => {
    recovery.onConnecting();
    core.emit({ type: "connecting" });
  });
  core.bind("OnConnectSuccess", () => {
    recovery.onConnected();
    core.emit({ type: "connected" });
  });
  core.bind("OnConnectFailed", () => {
    recovery.onConnecting();
    core.emit({ type: "disconnected" });
  });
  core.bind("OnSyncServerStart", () => {
    recovery.onSyncStarted();
    core.emit({ type: "sync-started" });
  });
  core.bind("OnSyncServerFinish", () => {
    recovery.onSyncCompleted();
    core.emit({ type: "sync-completed" });
    core.known.hasCompletedSync ||= core.liveReception.capture() !== undefined;
    core.authority?.invalidate();
    noticeMissedApplications(core);
  });
  core.bind("OnSyncServerFailed", () => {
    recovery.onSyncFailed();
    core.emit({ type: "sync-failed" });
  });
  core.bind("OnConnectRefused", () => {
    recovery.stop();
    const error = new CoreError("IM_FAILURE", "通讯服务拒绝了连接，请重新连接。");
    core.emit({ type: "error", error });
  });
  for (const name of ["OnUserTokenExpired", "OnUserTokenInvalid", "OnKickedOffline"] as const) {
    core.bind(name, () => {
      recovery.stop();
      core.emit({ type: "auth-expired" });
    });
  }
}

function bindMessages(core: AdapterCore): void {
  core.bind("OnRecvNewMessage", (message) => receiveDelivery(core, [message], true));
  core.bind("OnRecvNewMessages", (messages) => receiveDelivery(core, messages, true));
  core.bind("OnRecvOfflineNewMessage", (message) => receiveDelivery(core, [message], false));
  core.bind("OnRecvOfflineNewMessages", (messages) => receiveDelivery(core, messages, false));
  core.bind("OnRecvC2CReadReceipt", (receipts) => core.authority?.receipts(receipts));
  core.bind("OnRecvCustomBusinessMessage", () => core.authority?.notice());
  core.bind("OnNewRecvMessageRevoked", (notice) => receiveRevocation(core, notice));
  core.bind("OnMsgDeleted", (notice) => {
    const { generation } = core;
    receiveDeletedMessage(core, notice, generation).catch((failure: unknown) => {
      if (!core.isCurrent(generation)) return;
      core.recordFailure("OnMsgDeleted", failure);
      core.background.fail("messages", "删除通知暂未处理，请重新同步。");
    });
  });
}

/** The notice is about somebody's message: one that can't be read must not cost the session. */
function receiveRevocation(core: AdapterCore, notice: unknown): void {
  const { scope } = core.requireSession();
  let revocation: MessageRevocation;
  try {
    revocation = core.known.messageState.receiveRevocation(notice, scope.scopeKey);
  } catch (failure) {
    core.recordFailure("OnNewRecvMessageRevoked", failure);
    core.background.fail("messages", "通讯数据校验失败，请重新连接。");
    return;
  }
  core.emit({ type: "messages-revoked", revocations: [revocation] });
}

function bindConversations(core: AdapterCore): void {
  for (const name of ["OnConversationChanged", "OnNewConversation"] as const) {
    core.bind(name, (records) => {
      const { generation } = core;
      receiveConversations(core, records, generation).catch((failure: unknown) => {
        if (!core.isCurrent(generation)) return;
        core.recordFailure("conversation-summary", failure);
        core.background.fail("conversations", "会话摘要同步失败，请重试。");
      });
    });
  }
}

const CONTACT_EVENTS: readonly OpenImEventName[] = [
  "OnFriendAdded",
  "OnFriendDeleted",
  "OnFriendInfoChanged",
  "OnFriendApplicationAccepted",
  "OnFriendApplicationRejected",
  "OnFriendApplicationDeleted",
  "OnBlackAdded",
  "OnBlackDeleted",
];

const GROUP_EVENTS: readonly OpenImEventName[] = [
  "OnJoinedGroupDeleted",
  "OnGroupDismissed",
  "OnGroupInfoChanged",
  "OnGroupMemberAdded",
  "OnGroupMemberDeleted",
  "OnGroupMemberInfoChanged",
  "OnGroupApplicationDeleted",
  "OnGroupApplicationAccepted",
  "OnGroupApplicationRejected",
];

function bindContactsAndGroups(core: AdapterCore): void {
  for (const name of CONTACT_EVENTS) {
    core.bind(name, () => core.emit({ type: "contacts-changed" }));
  }
  for (const name of GROUP_EVENTS) {
    core.bind(name, () => emitGroupsChanged(core));
  }
  core.bind("OnJoinedGroupAdded", ({ groupID }) =>
    emitGroupsChanged(core, { joinedGroupId: groupID }),
  );
  core.bind("OnFriendApplicationAdded", (application) => {
    core.emit({ type: "contacts-changed" });
    noticeFriendApplication(core, application);
  });
  core.bind("OnGroupApplicationAdded", (application) => {
    emitGroupsChanged(core);
    noticeGroupApplication(core, application);
  });
}

function emitGroupsChanged(
  core: AdapterCore,
  joined: Omit<Extract<ImClientEvent, { type: "groups-changed" }>, "type"> = {},
): void {
  core.groupRevision += 1;
  core.emit({ type: "groups-changed", ...joined });
}
