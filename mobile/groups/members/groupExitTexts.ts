import type { GroupExitState } from "../../../core/session/state/groupReceipts";
import type { GroupExitInput, GroupExitOutcome } from "../../../core/social/groupExit";
import type { GroupExitFailure } from "./GroupExitFlow";

type Texts = readonly [chinese: string, english: string];
type Action = GroupExitInput["action"];

export const EXIT_LABELS: Readonly<Record<Action, Texts>> = {
  dismiss: ["解散群组", "Dismiss Group"],
  quit: ["退出群组", "Leave Group"],
};

export const EXIT_QUESTIONS: Readonly<Record<Action, { title: Texts; lines: readonly Texts[] }>> = {
  dismiss: {
    title: ["解散群组？", "Dismiss Group?"],
    lines: [
      [
        "「{value0}」解散后，所有成员都将无法继续发送消息。",
        "All members will lose the ability to send messages in “{value0}”.",
      ],
      [
        "「{value0}」中的消息和照片将对所有成员消失，无法恢复。",
        "The messages and photos in “{value0}” will be gone for all members. This cannot be undone.",
      ],
    ],
  },
  quit: {
    title: ["退出群组？", "Leave Group?"],
    lines: [
      [
        "退出「{value0}」后，将不能继续在群中发送消息。",
        "You will no longer be able to send messages in “{value0}”.",
      ],
      [
        "「{value0}」及其消息将从你的聊天中消失。",
        "“{value0}” and its messages will be gone from your chats.",
      ],
    ],
  },
};

/** The lead of what went wrong; the cause follows it where there is one. */
export const EXIT_FAILURES: Readonly<Record<GroupExitFailure["kind"], Texts>> = {
  changed: [
    "群资料或当前页面已变化，请重新核对后发起确认。",
    "The group or this page changed. Check it again before confirming.",
  ],
  "membership-changed": [
    "群组或成员身份已变化。上次确认已失效，请读取当前资料后重新确认。",
    "The group or your membership changed. Read its current details and confirm again.",
  ],
  unconfirmed: [
    "本次请求结果尚未确认，请核对原请求后再继续。",
    "This request is unconfirmed. Check its original result before continuing.",
  ],
  preparation: [
    "当前群资料核对失败，本次未提交。请重新核对。",
    "Unable to check the current group. Nothing was submitted; check again.",
  ],
  check: [
    "当前状态核对失败，已保留原请求。请稍后再核对。",
    "Unable to check the current state. The original request is retained; check again later.",
  ],
};

const UNCONFIRMED: Texts = [
  "当前状态未确认上次请求的结果。核对后继续将重新读取并确认，原请求不会重发。",
  "The current state does not confirm the previous result. Continuing will read it afresh and ask for a new confirmation.",
];

const UNCONFIRMED_BY_OUTCOME: Readonly<Partial<Record<GroupExitOutcome, Texts>>> = {
  "group-replaced": [
    "群组已变化，原请求不能用于当前群。核对后继续会读取当前资料并重新确认。",
    "This group has changed. Continuing will read the current group and ask for a new confirmation.",
  ],
  "membership-changed": [
    "你的群成员身份已变化，原请求不能用于本次入群。核对后继续会重新确认。",
    "Your membership has changed. The original request cannot be used for this membership; continuing requires a new confirmation.",
  ],
};

export interface GroupExitKnowledge {
  /** What the newest reading says about the request. */
  readonly outcome: GroupExitOutcome | undefined;
  /** The confirmed request still shows in the group. */
  readonly matched: boolean;
  readonly failed: boolean;
}

/** What became of the request that the session keeps. */
export function groupExitNotice(
  receipt: GroupExitState,
  { outcome, matched, failed }: GroupExitKnowledge,
): Texts | undefined {
  switch (receipt.state) {
    case "idle":
      return undefined;
    case "pending":
      return [
        "请求仍在处理。返回此页不会再次提交；处理结束前，只能核对当前结果。",
        "The request is still processing. Returning here will retain it. Only result checks are available until it settles.",
      ];
    case "uncertain":
      return [
        "上次请求结果未知。已保留原请求，请先核对，避免重复退出或解散。",
        "The previous result is unknown. Its original request is retained; check it before continuing.",
      ];
    case "unconfirmed":
      return (outcome && UNCONFIRMED_BY_OUTCOME[outcome]) ?? UNCONFIRMED;
  }
  if (failed) {
    return [
      "当前状态未能重新核对，已保留上次请求。",
      "The current state could not be checked again. The previous request is retained.",
    ];
  }
  if (!matched) {
    return [
      "上次结果已核对。群资料可能已变化，请重新核对当前状态。",
      "The previous result was checked. Group details may have changed; check the current state again.",
    ];
  }
  return receipt.request.action === "quit"
    ? ["已核对：当前不在该群中。", "Checked: you are currently not a member of this group."]
    : ["已核对：当前群已解散。", "Checked: the group is currently dismissed."];
}
