import type { ChatMessage } from "../chatMessage";

/** Where a batch goes into the loaded history. */
export interface HistoryPlacement {
  readonly index: number;
  /** The batch goes in reversed. */
  readonly reverse: boolean;
  /** Is handed the list that resulted from applying the placement. */
  remember(messages: readonly ChatMessage[]): void;
}

/** Plans where incoming batches go, off the main thread where the device can. */
export interface HistoryWorker {
  plan(
    messages: readonly ChatMessage[],
    batch: readonly ChatMessage[],
  ): Promise<HistoryPlacement | undefined>;
  /** The loaded list was replaced by one whose known rows were updated in place. */
  reuse?(previous: readonly ChatMessage[], next: readonly ChatMessage[]): void;
  reset(): void;
}
