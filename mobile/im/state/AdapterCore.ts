import type { AccountScope } from "../../../core/kernel/accountScope";
import { CoreError } from "../../../core/kernel/CoreError";
import { withDeadline } from "../../../core/kernel/deadline";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import {
  MessageReceptionGate,
  type MessageReceptionReceipt,
} from "../../../core/notifications/MessageReceptionGate";
import { ConnectionRecoveryScheduler } from "../../../core/openim/ConnectionRecoveryScheduler";
import type { ConversationTarget } from "../../../core/openim/conversationRecords";
import { IncomingMessageBatch } from "../../../core/openim/IncomingMessageBatch";
import type { OpenImEventHandler, OpenImEventName } from "../../../core/openim/library/events";
import type { OpenImLibrary, OpenImLoader } from "../../../core/openim/library/library";
import type { MessageAuthoritySession } from "../../../core/openim/MessageAuthoritySession";
import type { SyncTiming } from "../../../core/openim/syncTiming";
import { isWireRecord } from "../../../core/openim/wireChecks";
import type { ImClientEvent, ImLoginRequest } from "../../../core/session/state/ImClient";
import type { AppStateDoor, DigestDoor, NetworkDoor } from "../../../platform/doors";
import type { AccountFiles } from "./accountDirectory";
import { BackgroundErrors } from "./BackgroundErrors";
import { LoginKnowledge } from "./LoginKnowledge";
import type { ApplicationReceipt } from "./MessageReceptionSource";
import type { OpenQuestions } from "./OpenQuestions";

/** What the adapter needs of the device it runs on. */
export interface AdapterDevice extends DigestDoor {
  readonly files: AccountFiles;
  /** Absent where the program is always in front. */
  readonly appState?: AppStateDoor | undefined;
  /** Absent where the device does not tell of its network. */
  readonly network?: NetworkDoor | undefined;
  /** Tells when a phone that may sleep wants its connection looked at. Absent where nothing keeps the app at work. */
  readonly onAlarm?: ((listener: () => void) => () => void) | undefined;
  readonly fetch: typeof fetch;
  readonly now?: (() => number) | undefined;
  /** Only in diagnostic builds. */
  readonly syncTiming?: SyncTiming | undefined;
}

/** The session that an operation works for; its later steps check that it is still the current one. */
export interface AdapterSession {
  sdk: OpenImLibrary;
  scope: AccountScope;
  generation: number;
  imUserId: string;
}

/** Records of the library, all of one conversation. */
export interface ConversationRecords {
  conversationId: string;
  messages: readonly unknown[];
}

/** Finds messages that arrived while the connection was away; `NotificationGaps` does. */
export interface MissedMessages {
  reset(): void;
  scan(): void;
  before(event: ImClientEvent): void;
  after(event: ImClientEvent): void;
}

export const NATIVE_CALL_TIMEOUT_MS = 12_000;
const RECOVERY_SUPPRESSION_MS = 5250;

const CONNECTION_EVENTS: ReadonlySet<ImClientEvent["type"]> = new Set([
  "connecting",
  "connected",
  "disconnected",
  "sync-started",
  "sync-completed",
  "sync-failed",
]);

/** Which client holds a library. A library keeps one account, so a second client has to wait. */
const libraryOwners = new WeakMap<OpenImLibrary, AdapterCore>();

/** The state that all operations of the messaging adapter share, and the rules for calling the library. */
export class AdapterCore {
  readonly device: AdapterDevice;
  readonly now: () => number;
  readonly #loadLibrary: OpenImLoader;

  /** Raised by every login and every teardown; a result of an older generation is dropped. */
  generation = 0;
  known = new LoginKnowledge();
  scope: AccountScope | undefined;
  admissionSession: ImLoginRequest | undefined;
  imUserId: string | undefined;
  signal: AbortSignal | undefined;
  library: OpenImLibrary | undefined;
  initialized = false;
  loginStarted = false;
  /** The library may still be at work for an old session: nothing runs until a teardown succeeds. */
  cleanupRequired = false;
  teardown: Promise<void> | undefined;
  readonly pending = new Set<Promise<unknown>>();
  readonly removers: (() => void)[] = [];

  readonly background = new BackgroundErrors((event) => this.emit(event));
  readonly listeners = new Set<(event: ImClientEvent) => void>();
  readonly liveListeners = new Set<(receipt: MessageReceptionReceipt) => void>();
  readonly recoveryListeners = new Set<(receipt: MessageReceptionReceipt) => void>();
  readonly applicationListeners = new Set<(receipt: ApplicationReceipt) => void>();

  readonly incoming = new IncomingMessageBatch((entries) => {
    if (!this.isUsable) return;
    const messages = entries.map((entry) => entry.message);
    try {
      this.#markDispatch("dispatch-start", messages);
      this.emit({ type: "messages", messages });
      this.#markDispatch("dispatch-end", messages);
      for (const entry of entries) entry.published();
    } catch (failure) {
      this.recordFailure("receive-messages", failure);
      this.background.fail("messages", "收到的消息无法读取。");
    }
  });
  readonly liveReception: MessageReceptionGate;
  /** Set by the client right after construction. */
  gaps!: MissedMessages;
  /** How far these chats were cleared; set like `gaps`. */
  openBoundaries!: OpenQuestions<ConversationTarget>;
  /** What these messages quote. */
  openQuotes!: OpenQuestions<ConversationRecords>;
  readonly connectionRecovery: ConnectionRecoveryScheduler;

  authority: MessageAuthoritySession | undefined;
  conversationActionsAbort = new AbortController();

  groupRevision = 0;
  groupConfirmationAbort = new AbortController();

  constructor(loadLibrary: OpenImLoader, device: AdapterDevice) {
    this.#loadLibrary = loadLibrary;
    this.device = device;
    this.now = device.now ?? Date.now;
    this.liveReception = new MessageReceptionGate(undefined, this.now);
    this.connectionRecovery = new ConnectionRecoveryScheduler(RECOVERY_SUPPRESSION_MS, this.now);
  }

  get isUsable(): boolean {
    return this.scope !== undefined && !this.signal?.aborted && !this.cleanupRequired;
  }

  /** How far the service's clock is ahead of this device's, as far as the library can tell. */
  get serviceLeadMs(): number {
    return this.library?.native?.serviceLeadMs?.() ?? 0;
  }

  get messageMutations(): boolean {
    return this.admissionSession?.capabilities?.messageMutationProtocol === 1;
  }

  requireSession(): AdapterSession {
    const { library, scope, generation, imUserId } = this;
    if (!library || !scope || !imUserId || !this.isUsable || this.teardown) {
      throw new Error("通讯会话不可用，请先退出并重新登录。");
    }
    return { sdk: library, scope, generation, imUserId };
  }

  /** Called after every wait, so that nothing late is applied to another session. */
  assertCurrent(generation: number): void {
    if (generation !== this.generation || !this.isUsable) {
      throw new Error("会话已切换，已丢弃旧操作结果。");
    }
  }

  isCurrent(generation: number): boolean {
    return generation === this.generation && this.isUsable;
  }

  /** Starts a call whose outcome is read back later, or that carries a deadline of its own. */
  nativeMutation<Result>(start: () => Promise<Result>): Promise<Result> {
    const operation = start();
    this.pending.add(operation);
    const settled = () => this.pending.delete(operation);
    operation.then(settled, settled);
    return operation;
  }

  /**
   * Starts a call under the common deadline. One that outlives it may still be running, so the adapter
   * refuses all work until it has been logged out.
   */
  async nativeCall<Result>(start: () => Promise<Result>): Promise<Result> {
    const operation = this.nativeMutation(start);
    try {
      return await withDeadline(() => operation, {
        timeoutMs: NATIVE_CALL_TIMEOUT_MS,
        timedOut: () => new Error("通讯操作超时。结果可能仍在处理；请先退出账号。"),
      });
    } catch (failure) {
      if (this.pending.has(operation)) {
        this.cleanupRequired = true;
        this.emit({ type: "error", error: new Error("通讯操作超时，请先完整退出后重试。") });
      }
      throw failure;
    }
  }

  async openLibrary(): Promise<OpenImLibrary> {
    if (this.library) return this.library;
    const library = await this.#loadLibrary();
    // Another login may have loaded it meanwhile.
    this.library ??= library;
    return this.library;
  }

  get isLibraryTaken(): boolean {
    const owner = this.library && libraryOwners.get(this.library);
    return owner !== undefined && owner !== this;
  }

  claimLibrary(library: OpenImLibrary): void {
    if (this.isLibraryTaken) throw new Error("另一通讯会话仍占用原生模块，请先完全退出。");
    libraryOwners.set(library, this);
  }

  releaseLibrary(): void {
    if (this.library && !this.isLibraryTaken) libraryOwners.delete(this.library);
  }

  emit(event: ImClientEvent): void {
    if (event.type === "auth-expired") this.incoming.clear();
    else this.incoming.flush();
    if (CONNECTION_EVENTS.has(event.type)) this.device.syncTiming?.state(event.type);
    this.gaps.before(event);
    this.liveReception.observe(event);
    for (const listener of [...this.listeners]) {
      if (this.listeners.has(listener)) listener(event);
    }
    this.gaps.after(event);
  }

  /** Listens to an event of the library for as long as this login lasts. One that can't be read is skipped. */
  bind<Name extends OpenImEventName>(
    name: Name,
    handle: (payload: Parameters<OpenImEventHandler<Name>>[0]) => void,
  ): void {
    const { library, generation } = this;
    if (!library) throw new Error("通讯模块尚未加载。");
    const handler: OpenImEventHandler<Name> = (payload) => {
      if (!this.isCurrent(generation)) return;
      try {
        handle(payload);
        this.background.succeed(name);
      } catch (failure) {
        this.recordFailure(name, failure);
        if (!this.isCurrent(generation)) return;
        this.background.fail(name, "通讯数据校验失败，请重新连接。");
      }
    };
    library.on(name, handler);
    this.removers.push(() => library.off(name, handler));
  }

  /** For whoever looks for the reason later: the failure itself may hold what people wrote. */
  recordFailure(stage: string, failure: unknown): void {
    const line = { at: this.now(), stage, code: failureCode(failure) };
    console.warn("[Pelio Chat recovery]", JSON.stringify(line));
  }

  /** Stores a message as the message authority knows it. `fromAuthority`: the message is its own record. */
  rememberMessage(message: ChatMessage, fromAuthority = false): ChatMessage {
    const projected = this.authority
      ? this.authority.projection.remember(message, fromAuthority ? message : undefined)
      : message;
    const stored = this.#store(projected);
    if (stored.status === "server-confirmed" && stored.senderId === this.imUserId) {
      const { sendConfirmation, messageState } = this.known;
      sendConfirmation.confirm(messageState.key(stored.conversationId, stored.clientMsgId));
    }
    return stored;
  }

  /** The authority tells of all that it knows as of loaded history: what is known for its quote alone stays out. */
  rememberQuoted(message: ChatMessage, fromAuthority = false): ChatMessage {
    const { conversationId, clientMsgId } = message;
    const isLoaded = this.authority?.projection.get(conversationId, clientMsgId) !== undefined;
    return isLoaded
      ? this.rememberMessage(message, fromAuthority)
      : this.known.messageState.remember(message);
  }

  #markDispatch(stage: string, messages: readonly ChatMessage[]): void {
    const timing = this.device.syncTiming;
    if (!timing) return;
    const reading = timing.clock();
    for (const message of messages) {
      const sample = message.kind === "text" ? timing.number(message.text) : undefined;
      timing.mark(stage, sample, reading, messages.length);
    }
  }

  #store(message: ChatMessage): ChatMessage {
    try {
      return this.known.messageState.remember(message);
    } catch (failure) {
      // Held any longer, a malformed message would fail every later poll of its chat.
      this.authority?.projection.forget(message.conversationId, message.clientMsgId);
      throw failure;
    }
  }
}

function failureCode(failure: unknown): string | number {
  if (failure instanceof CoreError) return failure.code;
  const code = isWireRecord(failure) ? failure.errCode : undefined;
  return typeof code === "number" && Number.isSafeInteger(code) ? code : "unknown";
}
