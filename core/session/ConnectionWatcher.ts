import { CoreError, toCoreError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import type { ConversationSummary } from "../messages/chats/ConversationSummary";
import { endSession } from "./connectionEnd";
import { invalidateContacts } from "./contactsRevision";
import { mergeConversations, mergeReadConversations } from "./conversationMerge";
import {
  invalidateGroupHistory,
  invalidateGroups,
  restoreJoinedGroup,
} from "./groups/groupMembership";
import { renewGroupWindows } from "./groupWindows";
import { receiveBatch, reportUnreadWindow, retryHeldMessages } from "./incoming";
import type { ConnectionState } from "./state/ConnectionState";
import type { ImClientEvent } from "./state/ImClient";
import {
  applyRevocations,
  clearDeletedConversations,
  removeDeletedMessages,
} from "./state/removals";
import type { SessionCore } from "./state/SessionCore";
import type { SessionPhase } from "./state/SessionSnapshot";

/** Turns the events of one connection into the session's phases and data. */
export class ConnectionWatcher {
  readonly #core: SessionCore;
  readonly #lease: SessionLease;
  readonly #connection: ConnectionState;

  #loggedIn = false;
  #connected = false;
  #syncing = false;
  #synced = false;
  #disconnectSeen = false;
  #wasReady = false;
  #recoveryStarted = false;
  /** Our own passing warning in the snapshot's `error`, taken back at the next "ready". */
  #warning: CoreError | undefined;
  #backgroundError: CoreError | undefined;

  constructor(core: SessionCore, lease: SessionLease) {
    this.#core = core;
    this.#lease = lease;
    this.#connection = core.connection;
  }

  loginResolved(): void {
    this.#loggedIn = true;
    this.#updatePhase();
  }

  handle = (event: ImClientEvent): void => {
    const timer = this.#connection.sdkInitialSyncTimer;
    timer?.observe(event.type);
    if (!this.#isCurrent()) return;
    try {
      this.#act(event);
    } catch (failure) {
      this.#fail(failure);
    }
    if (this.#isCurrent() && this.#core.current.sdkInitialSyncTiming !== timer?.snapshot) {
      this.#core.publish();
    }
  };

  /** Listeners run inside every publish and may connect or log out: ask again after each. */
  #isCurrent(): boolean {
    return this.#core.scope.isCurrent(this.#lease) && this.#core.connection === this.#connection;
  }

  #fail(failure: unknown): void {
    if (this.#isCurrent()) endSession(this.#core, "failed", toCoreError(failure));
  }

  #act(event: ImClientEvent): void {
    const core = this.#core;
    const lease = this.#lease;
    switch (event.type) {
      case "connecting":
      case "disconnected":
      case "connected":
        this.#connected = event.type === "connected";
        if (!this.#connected) this.#synced = this.#syncing = false;
        if (event.type !== "connecting") this.#disconnectSeen = !this.#connected;
        this.#updatePhase();
        break;
      case "sync-started":
        if (this.#connected) this.#setSyncing(true);
        break;
      case "sync-completed":
        if (this.#connected && this.#syncing) this.#setSyncing(false);
        break;
      case "sync-failed":
        this.#syncFailed();
        break;
      case "auth-expired": {
        const error = new CoreError("AUTH_REQUIRED", "通讯凭据已失效，请重新登录。");
        endSession(core, "auth-expired", error);
        break;
      }
      case "messages":
        receiveBatch(core, lease, event.messages, event.areUpdates ? "update" : "live")?.catch(
          (failure) => this.#fail(failure),
        );
        break;
      case "messages-revoked":
        applyRevocations(core, lease, event.revocations);
        break;
      case "messages-deleted":
        removeDeletedMessages(core, lease, event.messages);
        break;
      case "conversations":
        this.#receiveConversations(event.conversations);
        break;
      case "conversations-deleted":
        clearDeletedConversations(core, lease, event.conversationIds, event.clearedThrough);
        break;
      case "contacts-changed":
        invalidateContacts(core, lease);
        break;
      case "groups-changed":
        if (event.joinedGroupId !== undefined) {
          invalidateGroupHistory(core, event.joinedGroupId);
          restoreJoinedGroup(core, event.joinedGroupId);
        }
        invalidateGroups(core, lease);
        if (event.joinedGroupId !== undefined) retryHeldMessages(core, lease);
        break;
      case "message-authority-recovered":
        this.#backgroundWorkRecovered();
        break;
      case "error":
        if (!event.recoverable) throw event.error;
        this.#backgroundError = toCoreError(event.error);
        core.publish({ backgroundReadError: this.#backgroundError });
    }
  }

  #setSyncing(syncing: boolean): void {
    this.#syncing = syncing;
    this.#synced = !syncing;
    this.#updatePhase();
  }

  #backgroundWorkRecovered(): void {
    const error = this.#backgroundError;
    this.#backgroundError = undefined;
    if (error && this.#core.current.backgroundReadError === error) {
      this.#core.publish({ backgroundReadError: undefined });
    }
  }

  #syncFailed(): void {
    this.#syncing = false;
    if (!this.#wasReady) throw new CoreError("IM_FAILURE", "消息同步失败，请重新连接。");
    this.#synced = false;
    const warning = new CoreError("IM_FAILURE", "消息同步尚未完成，正在等待恢复。");
    this.#warning = warning;
    this.#updatePhase();
    if (this.#isCurrent()) this.#core.publish({ error: warning });
  }

  #receiveConversations(conversations: readonly ConversationSummary[]): void {
    const core = this.#core;
    mergeConversations(core, this.#lease, conversations);
    const isReadable = ({ recipient }: ConversationSummary) => core.groupHistory.isKnown(recipient);
    if (!this.#isCurrent() || conversations.every(isReadable)) return;
    // Latest messages of groups show once it is known what this account may read there.
    mergeReadConversations(core, this.#lease, conversations).catch((failure: unknown) =>
      reportUnreadWindow(core, this.#lease, failure),
    );
  }

  #updatePhase(): void {
    if (!this.#isCurrent()) return;
    const phase = this.#phase();
    if (phase === "ready") this.#becomeReady();
    else this.#leaveReady(phase);
  }

  #phase(): SessionPhase {
    if (!this.#loggedIn) return "logging-in";
    if (this.#connected) return this.#synced ? "ready" : "syncing";
    return this.#wasReady || this.#disconnectSeen ? "reconnecting" : "connecting";
  }

  #leaveReady(phase: SessionPhase): void {
    const core = this.#core;
    const connection = this.#connection;
    if (this.#wasReady && !this.#recoveryStarted) {
      this.#recoveryStarted = true;
      core.readEpoch += 1;
      core.groupHistory.markOld();
      connection.sessionRecoveryTimer?.start(core.current.recoveryRevision);
      if (!this.#isCurrent()) return;
    }
    core.publish({ phase });
    if (!this.#isCurrent() || !this.#loggedIn || connection.transitionTimer) return;
    connection.transitionTimer = setTimeout(() => this.#transitionTimedOut(), core.timeoutMs);
  }

  #becomeReady(): void {
    const core = this.#core;
    const connection = this.#connection;
    const isRecovery = this.#wasReady && this.#recoveryStarted;
    this.#wasReady = true;
    this.#recoveryStarted = false;
    connection.readyLease = this.#lease;
    const recoveryRevision = core.current.recoveryRevision + (isRecovery ? 1 : 0);
    if (isRecovery) connection.sessionRecoveryTimer?.complete(recoveryRevision);
    clearTimeout(connection.transitionTimer);
    connection.transitionTimer = undefined;
    const warning = this.#warning;
    this.#warning = undefined;
    const { error } = core.current;
    core.publish({
      phase: "ready",
      recoveryRevision,
      error: warning && error === warning ? undefined : error,
    });
    if (!this.#isCurrent()) return;
    retryHeldMessages(core, this.#lease);
    void renewGroupWindows(core, this.#lease);
  }

  /** The timer stays in its place, so that one stretch without "ready" warns once. */
  #transitionTimedOut(): void {
    const core = this.#core;
    if (!this.#isCurrent() || core.current.phase === "ready") return;
    if (!this.#wasReady) {
      this.#fail(new CoreError("REQUEST_TIMEOUT", "通讯连接或同步超时，请重新连接。"));
      return;
    }
    this.#warning = new CoreError("REQUEST_TIMEOUT", "连接或消息同步尚未恢复，将继续等待。");
    core.publish({ error: this.#warning });
  }
}
