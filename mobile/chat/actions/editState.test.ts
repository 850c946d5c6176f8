import { expect, it } from "vitest";
import type { TextMessage } from "../../../core/messages/chatMessage";
import type { TextEditReceipt } from "../../../core/session/state/textEditJournal";
import { editState } from "./editState";

const baseline = { text: "Before" } as TextMessage;
const request = { text: "After", expectedRevision: 0 } as TextEditReceipt["request"];

it.each([
  { name: "is on its way", state: "pending", running: true, shows: ["saving"] },
  { name: "was left by the last run", state: "pending", running: false, shows: ["unconfirmed"] },
  { name: "gets no answer", state: "uncertain", running: true, shows: ["unconfirmed"] },
  {
    name: "was refused, as another came first",
    state: "rejected",
    running: false,
    shows: ["conflict"],
  },
] as const)("an edit that $name", ({ state, running, shows }) => {
  const receipt = { baseline, request, state, running, checking: false };
  const current = { text: "Theirs", editRevision: 1 } as TextMessage;
  const seen = editState({ receipt, current, baseline, text: "After" });
  expect(Object.keys(seen).filter((key) => seen[key as keyof typeof seen])).toEqual(shows);
});
