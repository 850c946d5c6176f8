import { Subscribable } from "../../../lib/subscribable";
import type { ApiClient } from "../../api/contract";
import type { MessageWindow } from "../../session/state/ImClient";
import type { ChatMessage } from "../chatMessage";
import { mergeSessionHistory } from "../history/sessionHistory";
import type {
  MessagePin,
  MessagePins,
  MessageWindowRequest,
  PinConversation,
  PinMessageReference,
} from "../pinRecords";
import { sameRecipient } from "../recipient";
import {
  hasLostAccess,
  isSameReference,
  NOTHING_READABLE,
  type PinnedChatState,
  readableWindow,
  unreachable,
} from "./pinnedChatState";

export interface PinPreviewCache {
  read(): readonly MessagePin[] | undefined;
  save(pins: readonly MessagePin[]): void;
  clear(): void;
}

type PinApi = Pick<ApiClient, "listMessagePins" | "setMessagePin" | "removeMessagePin">;
interface WindowReader {
  loadMessageWindow(request: MessageWindowRequest): Promise<MessageWindow>;
}

const REFRESH_INTERVAL_MS = 30_000;
const AROUND_PIN = 10;
const WINDOW_STEP = 20;
const NO_STEP = { historyError: undefined, failedDirection: undefined };

/** The pins of one open chat, and the stretch of its history around a pinned message. */
export class PinnedChat {
  readonly #api: PinApi;
  readonly #controller: WindowReader;
  readonly #target: PinConversation;
  readonly #preview: PinPreviewCache | undefined;
  readonly #state = new Subscribable<PinnedChatState>({
    pins: [],
    canManageShared: false,
    busy: false,
    focusRevision: 0,
  });
  #active = false;
  /** One epoch for each activation: answers of an earlier one change nothing. */
  #epoch = 0;
  #requests = new AbortController();
  #timer: ReturnType<typeof setTimeout> | undefined;
  #reading = false;
  /** An earlier reading found no pins: there is nothing to miss when another one fails. */
  #hasNone = false;
  #refreshAgain = false;
  /** The running step through the history. */
  #historyRead: symbol | undefined;

  constructor(
    api: PinApi,
    controller: WindowReader,
    target: PinConversation,
    preview?: PinPreviewCache,
  ) {
    this.#api = api;
    this.#controller = controller;
    this.#target = target;
    this.#preview = preview;
  }

  getSnapshot = (): PinnedChatState => this.#state.getSnapshot();

  subscribe = (listener: () => void): (() => void) => this.#state.subscribe(listener);

  publish(change: Partial<PinnedChatState>): void {
    this.#state.publish({ ...this.getSnapshot(), ...change });
  }

  setActive(active: boolean): void {
    if (active === this.#active) return;
    this.#active = active;
    this.#epoch += 1;
    this.#historyRead = undefined;
    this.#requests.abort();
    this.#requests = new AbortController();
    clearTimeout(this.#timer);
    this.#reading = false;
    const idle = { busy: false, error: undefined, refreshError: undefined, ...NO_STEP };
    // The place around a pin stays: who looks away for a moment goes on reading there.
    this.publish(active ? idle : { ...idle, pins: [], canManageShared: false });
    if (!active) return;
    const pins = this.#preview?.read();
    if (pins) this.publish({ pins });
    void this.refresh();
  }

  async refresh(): Promise<void> {
    if (!this.#active) return;
    if (this.#reading) {
      this.#refreshAgain = true;
      return;
    }
    this.#reading = true;
    this.#refreshAgain = false;
    clearTimeout(this.#timer);
    const epoch = this.#epoch;
    try {
      const answer = await this.#api.listMessagePins(this.#target, this.#requests.signal);
      if (epoch === this.#epoch) this.#acceptPins(answer);
    } catch (failure) {
      if (epoch === this.#epoch) this.#refreshFailed(failure);
    }
    if (epoch !== this.#epoch) return;
    this.#reading = false;
    this.#timer = setTimeout(
      () => void this.refresh(),
      this.#refreshAgain ? 0 : REFRESH_INTERVAL_MS,
    );
  }

  #acceptPins({ items: pins, canManageShared }: MessagePins): void {
    this.#hasNone = pins.length === 0;
    this.#preview?.save(pins);
    const { window } = this.getSnapshot();
    this.publish({
      pins,
      canManageShared,
      refreshError: undefined,
      ...(window && { window: readableWindow(window, pins) }),
    });
  }

  #refreshFailed(failure: unknown): void {
    const refreshError = this.#hasNone ? undefined : failure;
    if (!hasLostAccess(failure)) {
      this.publish({ refreshError });
      return;
    }
    this.#preview?.clear();
    const stepEnded = this.#historyRead ? { busy: false } : {};
    this.#historyRead = undefined;
    this.publish({
      ...NOTHING_READABLE,
      ...NO_STEP,
      ...stepEnded,
      error: undefined,
      refreshError,
    });
  }

  clearError(): void {
    this.publish({ error: undefined });
  }

  /** Back to the live history. */
  latest(): void {
    const stepEnded = this.#historyRead ? { busy: false, error: undefined } : {};
    this.#historyRead = undefined;
    this.publish({
      window: undefined,
      focusId: undefined,
      focusRevision: this.getSnapshot().focusRevision + 1,
      ...NO_STEP,
      ...stepEnded,
    });
  }

  /** Gives whether the message is pinned now. */
  async pin(message: ChatMessage, visibility: MessagePin["visibility"]): Promise<boolean> {
    const { clientMsgId, serverMsgId, sequence } = message;
    if (!serverMsgId || !sequence) return false;
    const reference = { clientMsgId, serverMsgId, sequence };
    return this.work(() =>
      this.#api.setMessagePin({ ...this.#target, message: reference, visibility }),
    );
  }

  async remove({ id }: MessagePin): Promise<void> {
    await this.work(() => this.#api.removeMessagePin({ ...this.#target, id }));
  }

  /** Runs one change of the pins and reads them again; gives whether it was made. */
  async work(step: () => Promise<unknown>): Promise<boolean> {
    if (!this.#active || this.getSnapshot().busy) return false;
    const epoch = this.#epoch;
    let isDone = false;
    this.publish({ busy: true, error: undefined });
    try {
      await step();
      isDone = true;
      if (epoch === this.#epoch) {
        this.#hasNone = false;
        this.#preview?.clear();
        await this.refresh();
      }
    } catch (error) {
      if (epoch === this.#epoch) this.publish({ error });
    }
    if (epoch === this.#epoch) this.publish({ busy: false });
    return isDone;
  }

  /** Shows a pinned message: in the live history when it is loaded there, else in a window around it. */
  async locate(pin: MessagePin, loaded: readonly ChatMessage[]): Promise<void> {
    if (!this.#active || this.getSnapshot().busy) return;
    const { clientMsgId, serverMsgId, sequence } = pin;
    const target = { clientMsgId, serverMsgId, sequence };
    await this.#historyStep(
      { error: undefined },
      async (isCurrent) => {
        this.#requirePin(pin);
        const isLoaded = loaded.some((message) => this.#isPinned(message, target));
        const window = isLoaded
          ? undefined
          : await this.#controller.loadMessageWindow({
              ...this.#target,
              begin: Math.max(1, sequence - AROUND_PIN),
              end: sequence + AROUND_PIN,
              target,
            });
        if (!isCurrent()) return;
        const { pins, focusRevision } = this.getSnapshot();
        this.#requirePin(pin);
        if (window && !window.items.some((message) => this.#isPinned(message, target))) {
          throw unreachable();
        }
        const readable = pins.filter(({ available }) => available);
        const position = readable.findIndex(({ id }) => id === pin.id);
        this.publish({
          window: window && readableWindow(window, pins),
          focusId: clientMsgId,
          focusRevision: focusRevision + 1,
          selectedId: readable[(position + 1) % readable.length]?.id,
        });
      },
      (error) => ({ error }),
    );
  }

  /** Extends the window towards older or newer messages. */
  async more(direction: "older" | "newer"): Promise<void> {
    const { window, busy } = this.getSnapshot();
    if (!window || !this.#active || busy) return;
    const [begin, end] =
      direction === "older"
        ? [Math.max(1, window.begin - WINDOW_STEP), window.begin - 1]
        : [window.end + 1, Math.min(window.maxSequence, window.end + WINDOW_STEP)];
    if (end < begin) return;
    await this.#historyStep(
      {},
      async (isCurrent) => {
        const read = await this.#controller.loadMessageWindow({ ...this.#target, begin, end });
        const { window: open, pins } = this.getSnapshot();
        if (!isCurrent() || !open) return;
        const extended = {
          items: [...mergeSessionHistory(open.items, read.items)],
          begin: Math.min(open.begin, read.begin),
          end: Math.max(open.end, read.end),
          maxSequence: read.maxSequence,
        };
        this.publish({ window: readableWindow(extended, pins) });
      },
      (historyError) => ({ historyError, failedDirection: direction }),
    );
  }

  /** The chat has gone on since the window was read. */
  grow(maxSequence: number): void {
    const { window } = this.getSnapshot();
    if (window && window.maxSequence < maxSequence) {
      this.publish({ window: { ...window, maxSequence } });
    }
  }

  /** One step at a time; a step that was left behind neither publishes nor fails. */
  async #historyStep(
    start: Partial<PinnedChatState>,
    step: (isCurrent: () => boolean) => Promise<void>,
    failed: (failure: unknown) => Partial<PinnedChatState>,
  ): Promise<void> {
    const token = Symbol("history step");
    const isCurrent = () => this.#historyRead === token;
    this.#historyRead = token;
    this.publish({ busy: true, ...NO_STEP, ...start });
    try {
      await step(isCurrent);
    } catch (failure) {
      if (isCurrent()) this.publish(failed(failure));
    }
    if (!isCurrent()) return;
    this.#historyRead = undefined;
    this.publish({ busy: false });
  }

  #requirePin(pin: MessagePin): void {
    const isThere = this.getSnapshot().pins.some(
      (held) => held.id === pin.id && held.available && isSameReference(held, pin),
    );
    if (!isThere) throw unreachable();
  }

  #isPinned(message: ChatMessage, reference: PinMessageReference): boolean {
    return (
      message.kind !== "revoked" &&
      message.conversationId === this.#target.conversationId &&
      sameRecipient(message.recipient, this.#target.recipient) &&
      isSameReference(message, reference)
    );
  }
}
