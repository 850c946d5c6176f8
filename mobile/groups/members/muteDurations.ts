import type { SetGroupMemberMuteInput } from "../../../core/social/groupOperationInputs";

export type MuteDuration = SetGroupMemberMuteInput["mutedSeconds"];

export const DEFAULT_MUTE_SECONDS = 3600;

export const MEMBER_MUTE_DURATIONS: readonly {
  readonly value: MuteDuration;
  readonly label: readonly [chinese: string, english: string];
}[] = [
  { value: 900, label: ["15 分钟", "15 Minutes"] },
  { value: 3600, label: ["1 小时", "1 Hour"] },
  { value: 28_800, label: ["8 小时", "8 Hours"] },
  { value: 86_400, label: ["1 天", "1 Day"] },
  { value: 604_800, label: ["7 天", "7 Days"] },
  { value: "permanent", label: ["永久", "Permanent"] },
];
