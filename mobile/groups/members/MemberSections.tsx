/*
 * Lays out what can be done with one member: group nickname, mute, admin role, removal and
 * transfer of ownership. The checks from groupPermissions decide which sections exist, while
 * actionsAllowed only disables the buttons for mute, role, removal and transfer. Nothing is
 * carried out here: those choices leave through change as an intent, except that muting and saving
 * the nickname have callbacks of their own.
 */
import { StyleSheet, Text, View } from "react-native";
import {
  type GroupMember,
  isGroupMemberMuted,
  PERMANENT_GROUP_MUTE_END_MS,
} from "../../../core/social/groupMembers";
import {
  canMuteGroupMember,
  canRemoveGroupMember,
  canSetGroupMemberNickname,
  canSetGroupMemberRole,
  canTransferGroupOwner,
} from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Field } from "../../ui/Field";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { useTheme } from "../../ui/theme/ThemeContext";
import { DEMOTE, HAND_OVER, type MemberIntent, PROMOTE, REMOVE, UNMUTE } from "./memberChange";
import type { MemberNickname } from "./useMemberNickname";

export interface MemberSectionsProps {
  readonly details: GroupDetails;
  readonly member: GroupMember;
  /**
   * When set, a mute that the viewer can't change isn't shown at all.
   */
  readonly embedded: boolean;
  /**
   * The moment against which the end of a mute is compared. Nothing here ticks, so an expired mute
   * disappears only when the parent passes a later value.
   */
  readonly now: number;
  readonly actionsAllowed: boolean;
  readonly nickname: MemberNickname;
  readonly maySaveNickname: boolean;
  readonly saveNickname: () => void;
  /** Opens the choice of how long. */
  readonly mute: () => void;
  readonly change: (intent: MemberIntent) => void;
}

/** What the account may do with a member; a section each. */
export function MemberSections(props: MemberSectionsProps) {
  const { choose } = useLocale();
  const { details, member, embedded, now, actionsAllowed, change } = props;
  // Someone without this right still sees the mute section as plain status if the member is muted
  // and the view isn't embedded.
  const mayMute = canMuteGroupMember(details, member);
  const isMuted = isGroupMemberMuted(member.muteUntilMs, now);
  // One row serves both directions: an admin is offered DEMOTE and the role member, anyone else
  // PROMOTE and the role admin.
  const isAdmin = member.role === "admin";
  const disabled = !actionsAllowed;
  return (
    <>
      {canSetGroupMemberNickname(details, member) ? <NicknameSection {...props} /> : null}
      {mayMute || (isMuted && !embedded) ? (
        <MuteSection {...props} mayMute={mayMute} isMuted={isMuted} />
      ) : null}
      {canSetGroupMemberRole(details, member) ? (
        <Section title={choose("权限", "Permissions")} literalTitle>
          <Row
            title={choose(...(isAdmin ? DEMOTE : PROMOTE).title)}
            literalTitle
            disabled={disabled}
            onPress={() => change({ kind: "role", role: isAdmin ? "member" : "admin" })}
          />
        </Section>
      ) : null}
      {canRemoveGroupMember(details, member) ? (
        <Section>
          <Row
            title={choose(...REMOVE.title)}
            literalTitle
            danger
            disabled={disabled}
            onPress={() => change({ kind: "remove" })}
          />
        </Section>
      ) : null}
      {canTransferGroupOwner(details, member) ? (
        <Section
          title={choose("群主权限", "Ownership")}
          literalTitle
          footer={choose(
            "转让后你将失去群主权限；你的后续身份以实际结果为准。",
            "You will lose owner permissions. Your later role follows the actual result.",
          )}
        >
          <Row
            title={choose(...HAND_OVER.title)}
            literalTitle
            danger
            disabled={disabled}
            onPress={() => change({ kind: "transfer" })}
          />
        </Section>
      ) : null}
    </>
  );
}

const MAX_NICKNAME = 128;

/**
 * Follows maySaveNickname and not actionsAllowed, so saving a name can be open or closed apart
 * from the other actions.
 */
function NicknameSection({
  details,
  member,
  nickname,
  maySaveNickname,
  saveNickname,
}: MemberSectionsProps) {
  const { choose } = useLocale();
  // Changes only the label. Without a selfMember the comparison is with undefined, so the neutral
  // wording is used.
  const isOwn = member.userId === details.selfMember?.userId;
  // Only for the checks on the button; the field keeps the text as typed. With the name "Ann",
  // typing " Ann " trims to the same name and leaves Save disabled, as does a field of spaces.
  const typed = nickname.text.trim();
  return (
    <View style={styles.nickname}>
      <Field
        label={
          isOwn ? choose("我在本群的昵称", "My group nickname") : choose("群昵称", "Group nickname")
        }
        value={nickname.text}
        onChangeText={nickname.type}
        maxLength={MAX_NICKNAME}
      />
      <Action
        title={choose("保存", "Save")}
        disabled={!maySaveNickname || typed === "" || typed === member.displayName}
        onPress={saveNickname}
      />
    </View>
  );
}

interface MuteSectionProps extends MemberSectionsProps {
  readonly mayMute: boolean;
  readonly isMuted: boolean;
}

function MuteSection({ member, mayMute, isMuted, actionsAllowed, mute, change }: MuteSectionProps) {
  const theme = useTheme();
  const { choose, textAlign } = useLocale();
  // An end that has passed is withheld, so the text says there is no mute instead of naming an old
  // date.
  const status = useMuteStatus(isMuted ? member.muteUntilMs : undefined);
  // Muting opens the choice of a duration first, while unmuting is sent at once as a mute with
  // duration 0. A member who is already muted gets both buttons, so the duration can be replaced
  // without unmuting.
  return (
    <Section
      title={choose("成员禁言", "Member Mute")}
      literalTitle
      footer={choose(
        "个人禁言和全员禁言分别生效。",
        "Personal mute and group-wide restrictions apply independently.",
      )}
    >
      <Text style={[styles.status, { color: theme.text, textAlign }]}>{status}</Text>
      {mayMute ? (
        <View style={styles.mute}>
          <Action title={choose("禁言", "Mute Member")} disabled={!actionsAllowed} onPress={mute} />
          {isMuted ? (
            <Action
              title={choose(...UNMUTE.title)}
              secondary
              disabled={!actionsAllowed}
              onPress={() => change({ kind: "mute", duration: 0 })}
            />
          ) : null}
        </View>
      ) : null}
    </Section>
  );
}

function useMuteStatus(end: number | undefined): string {
  const { choose, language } = useLocale();
  if (end === undefined) return choose("当前无禁言", "Not currently muted");
  // Must come before the formatting: this value marks a mute without an end and would otherwise be
  // printed as a date.
  if (end === PERMANENT_GROUP_MUTE_END_MS) return choose("永久禁言", "Permanently muted");
  // No time zone is given, so the end appears in the device's own, written in the style of the
  // chosen language.
  const format = new Intl.DateTimeFormat(language, { dateStyle: "medium", timeStyle: "short" });
  return choose("禁言至 {value0}", "Muted until {value0}", { value0: format.format(end) });
}

const styles = StyleSheet.create({
  nickname: { paddingHorizontal: 20, paddingTop: 20, gap: 12 },
  status: { padding: 16, fontSize: 16, lineHeight: 22 },
  mute: { paddingHorizontal: 16, paddingBottom: 16, gap: 4 },
});
