import type { GroupOperationRecord } from "../../../core/social/workflows/GroupManagementDrafts";

type Texts = readonly [chinese: string, english: string];

const TRANSFER: Readonly<Record<GroupOperationRecord["state"], Texts>> = {
  pending: [
    "群主转让仍在处理。返回此页不会再次提交；处理结束前只能核对原请求。",
    "The ownership transfer is still processing. Returning here will retain it. Only checks of the original request are available until it settles.",
  ],
  uncertain: [
    "群主转让结果未知。已保留原请求，请先核对，避免重复转让。",
    "The ownership transfer result is unknown. Its original request is retained; check it before continuing.",
  ],
  confirmed: [
    "已核对接任成员在原入群身份下为群主。你的可用操作以最新资料中的实际身份为准。",
    "The successor was confirmed as owner under the original membership. Your available actions follow your actual role in the latest group info.",
  ],
  unconfirmed: [
    "当前状态尚未确认原转让请求。请先核对原请求；再次操作须重新选择并确认。",
    "The current state does not confirm the original transfer. Check the original request first. A new transfer requires a fresh selection and confirmation.",
  ],
};

/** What became of an operation, in Chinese and English. */
export function groupOperationNotice({ request, state, observation }: GroupOperationRecord): Texts {
  if (request.kind === "transfer-owner") return TRANSFER[state];
  const outcome = observation?.admissionOutcome;
  if (state === "confirmed") return confirmedNotice(outcome, observation?.expired);
  if (state === "pending") return ["仍在处理", "Still Processing"];
  if (state === "uncertain") {
    return [
      "上次操作结果尚未确认。已保留原请求，请先核对，避免重复提交。",
      "The previous result is unconfirmed. Check its original request before continuing.",
    ];
  }
  if (outcome === "superseded") {
    return [
      "这条申请已被更新，请查看最新申请。",
      "This request was replaced. Review the latest request.",
    ];
  }
  if (outcome === "handled-by-other") {
    return ["申请已由其他管理员处理。", "Another administrator handled this request."];
  }
  return [
    "当前状态尚不符合原操作，请核对后再明确下一步。",
    "The current state does not confirm the original operation. Review it before continuing.",
  ];
}

function confirmedNotice(outcome: string | undefined, expired: boolean | undefined): Texts {
  if (outcome === "waiting-approval") {
    return ["申请已提交，等待管理员审核。", "Request submitted. Waiting for approval."];
  }
  if (outcome === "joined") {
    return ["已核对当前群成员身份。", "Your current membership is confirmed."];
  }
  if (expired) {
    return ["原定禁言时段已过，当前已解除。", "The original mute period has ended."];
  }
  return ["已核对操作结果。", "The operation result is confirmed."];
}
