import { z } from "zod";
import { trimmedText } from "../../core/kernel/fields";
import type { OpenImRemoteCallName, OpenImRemoteCalls } from "../../core/openim/library/wire";
import type { ServiceConnection } from "../Connections";
import { isMisleading } from "../foldedName";
import type { Hub } from "../Hub";

/** Who asks. Requests over plain HTTP have no connection. */
export interface Caller {
  userID: string;
  operationID: string;
  position?: number | undefined;
  connection?: ServiceConnection;
}

type Argument<Name extends OpenImRemoteCallName> = Parameters<OpenImRemoteCalls[Name]>[0];

export interface ServiceCall<Name extends OpenImRemoteCallName> {
  /** What is asked for is checked first; keys that it does not name are dropped. */
  argument: z.ZodType<Argument<Name>, z.ZodTypeDef, unknown>;
  run(hub: Hub, caller: Caller, argument: Argument<Name>): ReturnType<OpenImRemoteCalls[Name]>;
}

/** One family of calls. */
export type CallTable<Names extends OpenImRemoteCallName> = {
  [Name in Names]: ServiceCall<Name>;
};

export function text(max: number) {
  return z.string().max(max);
}

/**
 * What rows are found by. SQLite's library reads a text up to its first NUL and writes every half of a character
 * alike: such an id would come back as somebody else's.
 */
export function key(max: number) {
  return text(max).regex(/^[^\p{Cc}\p{Cs}]+$/u);
}

export const userID = key(256);
export const groupID = key(256);
export const conversationID = key(512);
export const userIDs = z.array(userID).max(1000);

/** What a group, or somebody in it, may be called. Whoever is refused has to hear why. */
export const shownName = trimmedText(1, 256).refine(
  (name) => !isMisleading(name),
  "VALIDATION_ERROR",
);

const offset = z.number().int().min(0).max(2_147_483_647);
const count = z.number().int().min(1).max(1000);
export const pageFields = { offset, count };
export const page = z.object(pageFields);
