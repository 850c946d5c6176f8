import { OPENIM_CHANGES, type OpenImRemoteCallName } from "../../core/openim/library/wire";
import { badArgument, tooMuch } from "../failures";
import type { Hub } from "../Hub";
import { keepReceipt } from "../receipts";
import type { Caller, CallTable } from "./callTable";
import { conversationCalls } from "./conversations";
import { revokeCalls } from "./edits";
import { friendCalls } from "./friends";
import { groupApplicationCalls } from "./groupApplications";
import { groupChangeCalls } from "./groupChanges";
import { groupReadCalls } from "./groups";
import { historyCalls } from "./history";
import { sendingCalls } from "./sending";

const CALLS: CallTable<OpenImRemoteCallName> = {
  ...conversationCalls,
  ...historyCalls,
  ...sendingCalls,
  ...revokeCalls,
  ...friendCalls,
  ...groupReadCalls,
  ...groupChangeCalls,
  ...groupApplicationCalls,
};

/** A message is known by its own id, a conversation opens once: these need no receipt. */
const REPEATABLE: ReadonlySet<OpenImRemoteCallName> = new Set([
  "sendMessage",
  "getOneConversation",
]);

/** Runs one call of the library. A change that was made before is not made again. */
export function runCall(
  hub: Hub,
  caller: Caller,
  name: OpenImRemoteCallName,
  argument: unknown,
  callID: string,
): unknown {
  if (!Object.hasOwn(CALLS, name)) throw badArgument("Unknown call");
  const isReceipted = OPENIM_CHANGES.has(name) && !REPEATABLE.has(name);
  // Clients choose the id; the home server's receipts bear other names.
  const receiptID = `call ${callID}`;
  const receipt = isReceipted && hub.tables.receipt.get(caller.userID, receiptID);
  if (receipt) return receipt.answer ?? undefined;
  if (isReceipted) {
    const { length } = JSON.stringify(argument ?? null);
    if (!hub.allowance.take(caller.userID, "texts", length)) throw tooMuch();
  }
  const answer = checkAndRun(hub, caller, CALLS[name], argument);
  if (isReceipted) {
    keepReceipt(hub, caller.userID, receiptID, answer ?? null);
  }
  return answer;
}

function checkAndRun(
  hub: Hub,
  caller: Caller,
  call: CallTable<OpenImRemoteCallName>[OpenImRemoteCallName],
  argument: unknown,
): unknown {
  const checked = call.argument.safeParse(argument);
  if (!checked.success) throw badArgument(checked.error.issues[0]?.message);
  // The check has just made the argument the one that this call takes.
  const run = call.run as (hub: Hub, caller: Caller, argument: unknown) => unknown;
  return run(hub, caller, checked.data);
}
