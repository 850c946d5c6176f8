import { useEffect, useRef } from "react";
import { Keyboard } from "react-native";
import { bilingual } from "../../../core/i18n/localizedText";
import type { GroupMember } from "../../../core/social/groupMembers";
import { SetGroupMemberNicknameInputSchema } from "../../../core/social/groupOperationInputs";
import { canManageGroup, groupManagementAllowed } from "../../../core/social/groupPermissions";
import { readSettled } from "../../../core/social/groupReadRaces";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { usePrompt } from "../../ui/feedback/prompt";
import { useProduct } from "../../ui/page/productContext";
import { useLatest } from "../../ui/page/useLatest";
import {
  nativeGroupMemberPresence,
  nativeGroupOwnerTransferUnchanged,
  sameNativeGroupMember,
} from "../memberPresence";
import { runOperation } from "../runOperation";
import { type MemberChange, type MemberIntent, memberChange } from "./memberChange";
import type { GroupMemberView } from "./useGroupMember";
import type { MemberNickname } from "./useMemberNickname";

interface Target {
  readonly details: GroupDetails;
  readonly member: GroupMember;
}

const CHANGED = bilingual(
  "成员状态已有更新，请核对后再操作。",
  "The member status has changed. Review it before continuing.",
);
const CHANGED_SINCE = bilingual(
  "成员状态或权限已有更新，请重新确认。",
  "Member status or permissions have changed. Review and confirm again.",
);

/**
 * Changes a member after reading them again, and once more after the question: what the person saw and agreed
 * to must still hold.
 */
export function useMemberChanges(view: GroupMemberView, nickname: MemberNickname) {
  const { session, active, ready } = useProduct();
  const { choose, t } = useLocale();
  const prompt = usePrompt();
  const { groupId, userId, preparation } = view;
  const latest = useLatest(view);
  const workflow = useLatest(view.workflow);
  const withdraw = useRef<() => void>(undefined);
  // A question that can't be answered any more goes.
  useEffect(() => {
    return () => withdraw.current?.();
  }, [active, ready]);

  const refuse = (text: Parameters<typeof preparation.setError>[0]) => {
    preparation.setError(text);
    void latest.current.page.refresh();
  };

  const readTarget = async (): Promise<Target | undefined> => {
    const [details, presences] = await Promise.all([
      workflow.current.refresh(),
      readSettled(() => session.lookupGroupMembers({ groupId, userIds: [userId] })),
    ]);
    const presence = nativeGroupMemberPresence(groupId, userId, presences);
    if (!details || !canManageGroup(details)) {
      preparation.setError(
        bilingual("当前管理权限尚未确认。", "Current management permission is unverified."),
      );
    } else if (presence.state !== "member") {
      refuse(bilingual("该成员已不在群内。", "This member has left the group."));
    } else if (
      !latest.current.reviewed ||
      !sameNativeGroupMember(presence.member, latest.current.reviewed)
    ) {
      refuse(
        bilingual(
          "该成员的加入身份已变化，请重新核对。",
          "This member has rejoined. Review the current membership first.",
        ),
      );
    } else {
      return { details, member: presence.member };
    }
    return undefined;
  };

  const send = async ({ request, title }: MemberChange, { displayName }: GroupMember) => {
    const outcome = await runOperation(workflow, request, choose(...title), displayName);
    if (outcome === "refused") refuse(CHANGED_SINCE);
    else void latest.current.page.refresh();
  };

  /** The answer to the question, for the member as they were when it was asked. Goes on when the page is left. */
  const confirm = (change: MemberChange, asked: GroupMember) =>
    preparation.run(async () => {
      const target = await readTarget();
      if (!target) return;
      const { details, member } = target;
      const { request } = change;
      const isUnchanged =
        sameNativeGroupMember(asked, member) &&
        asked.role === member.role &&
        (request.kind !== "member-mute" || asked.muteUntilMs === member.muteUntilMs) &&
        (request.kind !== "transfer-owner" ||
          nativeGroupOwnerTransferUnchanged(request.input, asked.role, details, member)) &&
        groupManagementAllowed(request, details, [{ userId, state: "member", member }]);
      if (isUnchanged) await send(change, member);
      else refuse(CHANGED_SINCE);
    });

  /** A change whose duration was chosen needs no further question. */
  const confirmMemberAction = (intent: MemberIntent, withoutPrompt = false) => {
    const { member: shown } = view;
    const createdAtMs = view.workflow.details?.createdAtMs;
    if (!shown) return;
    const isCurrent = preparation.capture();
    void preparation.run(async () => {
      const target = await readTarget();
      if (!target) return;
      const { details, member } = target;
      const isSameMute = intent.kind !== "mute" || member.muteUntilMs === shown.muteUntilMs;
      if (member.role !== shown.role || !isSameMute) {
        refuse(CHANGED);
        return;
      }
      if (intent.kind === "transfer" && details.createdAtMs !== createdAtMs) {
        preparation.setError(
          bilingual(
            "群组身份已有变化，请重新加载并确认。",
            "The group identity has changed. Reload it and confirm again.",
          ),
        );
        return;
      }
      const change = memberChange(intent, details, member, digest.randomUuid());
      if (!change) {
        preparation.setError(
          bilingual("当前身份不能管理这位成员。", "Your current role cannot manage this member."),
        );
        return;
      }
      if (withoutPrompt) {
        await send(change, member);
        return;
      }
      if (!isCurrent()) return;
      const { title, message } = change;
      const agree = intent.kind === "transfer" ? title : (["确认", "Confirm"] as const);
      withdraw.current = prompt(
        choose(...title),
        `${member.displayName}\n\n${choose(...message, { value0: details.name })}`,
        [
          { text: t("取消"), style: "cancel" },
          {
            text: choose(...agree),
            style: "destructive",
            onPress: () => {
              if (isCurrent()) void confirm(change, member);
            },
          },
        ],
      );
    });
  };

  const saveNickname = () => {
    const { member } = view;
    const { details } = view.workflow;
    if (!member || !details || nickname.text.trim() === member.displayName) return;
    const clientOperationId = digest.randomUuid();
    const input = SetGroupMemberNicknameInputSchema.safeParse({
      groupId,
      userId,
      groupCreatedAtMs: details.createdAtMs,
      joinedAtMs: member.joinedAtMs,
      clientOperationId,
      nickname: nickname.text,
    });
    if (!input.success) {
      preparation.setError(
        bilingual("群昵称须为1–128字。", "Group nicknames must contain 1–128 characters."),
      );
      return;
    }
    void preparation.run(async () => {
      Keyboard.dismiss();
      nickname.submit(clientOperationId);
      const label = choose("修改群昵称", "Change group nickname");
      const request = { kind: "member-nickname", input: input.data } as const;
      const outcome = await runOperation(workflow, request, label, member.displayName);
      if (outcome === "refused") refuse(CHANGED_SINCE);
      else if (outcome === "confirmed") void latest.current.page.refresh();
    });
  };
  return { confirmMemberAction, saveNickname };
}
