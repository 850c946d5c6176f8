import type { MessageRow, Stored } from "./records";

/** Later than every sequence and position. */
export const END = Number.MAX_SAFE_INTEGER;

/** Which messages of a conversation an account may see; those that it deleted for itself are left out. */
export interface Sight extends Partial<Range> {
  readonly conversationID: string;
  readonly account?: string;
  readonly sinceMs?: number;
  /** What was changed after this position is not shown. */
  readonly lastOrder?: number;
}

/** What an account sees of a part of the conversation. */
export function within(sight: Sight, { firstSeq = 0, lastSeq = END }: Partial<Range>): Sight {
  return {
    ...sight,
    firstSeq: Math.max(firstSeq, sight.firstSeq ?? 0),
    lastSeq: Math.min(lastSeq, sight.lastSeq ?? END),
  };
}

/** Messages that were read at once. */
export interface Reading extends Range {
  at: number;
}

/** Sequences, both ends included. */
export interface Range {
  firstSeq: number;
  lastSeq: number;
}

/** The same rule that the database follows, for a message at hand that nobody has deleted. */
export function isWithin(sight: Sight, { seq, sendTime, order }: Stored<MessageRow>): boolean {
  const { firstSeq = 0, lastSeq = seq, sinceMs = 0, lastOrder = order } = sight;
  return seq >= firstSeq && seq <= lastSeq && sendTime >= sinceMs && order <= lastOrder;
}
