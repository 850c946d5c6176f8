import { useEffect, useState } from "react";
import type { GroupMember } from "../../../core/social/groupMembers";
import type { GroupMemberView } from "./useGroupMember";

interface TypedNickname {
  /** The membership that it was typed for. */
  readonly identity: string;
  readonly joinedAtMs: number;
  readonly text: string;
  /** The request that it went out with, and the member as they were then. */
  readonly sent?: { readonly operationId: string; readonly member: GroupMember };
}

export type MemberNickname = ReturnType<typeof useMemberNickname>;

/** The nickname in the field: the member's own until something else is typed. */
export function useMemberNickname({ identity, member, workflow }: GroupMemberView) {
  const [typed, setTyped] = useState<TypedNickname>();
  const isTyped = typed?.identity === identity && typed.joinedAtMs === member?.joinedAtMs;
  const displayName = member?.displayName ?? "";
  const text = isTyped ? typed.text : displayName;

  // Once saved and read back, the field shows the member's own. What was typed since was not sent, and stays.
  const { operation } = workflow;
  const savedId =
    operation?.request.kind === "member-nickname" && operation.state === "confirmed"
      ? operation.request.input.clientOperationId
      : undefined;
  const isReadBack =
    typed?.sent !== undefined && typed.sent.operationId === savedId && typed.sent.member !== member;
  useEffect(() => {
    if (isReadBack) setTyped(undefined);
  }, [isReadBack]);

  const store = (text: string, sent?: TypedNickname["sent"]) => {
    if (member) setTyped({ identity, joinedAtMs: member.joinedAtMs, text, ...(sent && { sent }) });
  };
  return {
    text,
    type: (next: string) => (next === displayName ? setTyped(undefined) : store(next)),
    submit: (operationId: string) => member && store(text, { operationId, member }),
  };
}
