/*
 * Lists a group's facts as rows, most of which open a further page. The reader's membership and
 * rights decide which rows exist, so a visitor may see little more than the note, the announcement
 * and a way to join. Pages are opened by pushing a route, except that the media row first needs
 * the group's conversation and the join row first fills a shared draft.
 */
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../../core/messages/recipient";
import { canManageGroup, canReadGroupMembers } from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { FavoriteRow } from "../../contacts/kit/FavoriteRow";
import { useLocale } from "../../i18n/LocaleContext";
import { useOrganizationDirectory } from "../../product/folders/OrganizationProvider";
import type { GlyphName } from "../../ui/icons/glyphs";
import { IconBadge } from "../../ui/icons/IconBadge";
import { useProduct } from "../../ui/page/productContext";
import { ProfileRow } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { useNativeGroupDrafts } from "../workflow/NativeGroupWorkflowProvider";

export interface GroupInfoRowsProps {
  readonly details: GroupDetails;
  readonly target: ImRecipient;
  /** An action of the page runs. */
  readonly busy: boolean;
  /**
   * Hands the group's conversation to the callback. The media row needs it because its route takes
   * a conversation and not a group id.
   */
  readonly withChat: (go: (chat: ConversationSummary) => void) => void;
}

/** What there is to know about a group, and the ways into its pages. */
export function GroupInfoRows({ details, target, busy, withChat }: GroupInfoRowsProps) {
  const { choose } = useLocale();
  const { ready, push } = useProduct();
  const { admission, touch } = useNativeGroupDrafts();
  // The lookup may be missing. The note row falls back with || and not ??, so an empty note also
  // reads "Not Set".
  const { lookup } = useOrganizationDirectory();
  const { id: groupId, name, selfMember, memberCount, status, membership } = details;
  const isJoined = membership === "joined";
  const isManager = canManageGroup(details);
  // Not simply the opposite of isJoined: a membership that is neither "joined" nor "not-joined"
  // gets no join row, and neither does a dismissed or banned group.
  const mayJoin = membership === "not-joined" && status !== "dismissed" && status !== "banned";
  // Holds back the share and media rows. The other rows do not look at it.
  const disabled = !ready || busy;

  // Fills the search text and the target of the shared admission draft with this group's id, and
  // calls touch after the writes. The push comes last, so the match page opens on a draft that is
  // already filled.
  const join = () => {
    admission.search = groupId;
    admission.targetId = groupId;
    touch();
    push({ kind: "group-match", groupId });
  };
  return (
    <Section title="群资料">
      {isJoined ? <FavoriteRow target={target} /> : null}
      <InfoRow
        title="个人备注"
        icon="edit"
        subtitle={lookup?.noteLabel(target) || choose("未设置", "Not Set")}
        onPress={() => push({ kind: "private-note", target, originalTitle: name })}
      />
      <InfoRow
        title="群公告"
        icon="info"
        subtitle={details.announcement || choose("暂无公告", "No announcement")}
      />
      {canReadGroupMembers(details) ? (
        <InfoRow
          title={choose("分享群组", "Share group")}
          icon="share"
          disabled={disabled}
          onPress={() => push({ kind: "group-share", groupId })}
        />
      ) : null}
      {isJoined ? (
        <InfoRow
          title={choose("媒体与文件", "Media & Files")}
          icon="image"
          disabled={disabled}
          onPress={() =>
            withChat((conversation) =>
              push({ kind: "conversation-assets", conversation, category: "media" }),
            )
          }
        />
      ) : null}
      {isJoined ? (
        <InfoRow
          title="群成员"
          icon="contacts"
          subtitle={choose("{value0} 人", "{value0} members", { value0: memberCount })}
          onPress={() => push({ kind: "members", groupId })}
        />
      ) : null}
      {selfMember ? (
        <InfoRow
          title={choose("我在本群的昵称", "My group nickname")}
          icon="edit"
          subtitle={selfMember.displayName}
          onPress={() => push({ kind: "group-member", groupId, userId: selfMember.userId })}
        />
      ) : null}
      {isManager ? (
        <InfoRow
          title={choose("入群申请", "Join Requests")}
          icon="user-plus"
          onPress={() => push({ kind: "group-applications", direction: "incoming", groupId })}
        />
      ) : null}
      {isManager ? (
        <InfoRow
          title={choose("入群规则", "Join Rules")}
          icon="shield"
          onPress={() => push({ kind: "group-join-rule", groupId })}
        />
      ) : null}
      {mayJoin ? (
        <InfoRow title={choose("加入此群", "Join This Group")} icon="user-plus" onPress={join} />
      ) : null}
    </Section>
  );
}

interface InfoRowProps {
  readonly title: string;
  readonly icon: GlyphName;
  readonly subtitle?: string;
  readonly disabled?: boolean;
  /**
   * Left out for a row that is there just to be read, such as the announcement.
   */
  readonly onPress?: () => void;
}

/**
 * Turns the icon name into a badge and passes the other properties on unchanged, so all rows of
 * this section look alike.
 */
function InfoRow({ icon, ...row }: InfoRowProps) {
  return <ProfileRow {...row} literalSubtitle leading={<IconBadge name={icon} />} />;
}
