import type { ConversationSummary } from "../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../core/messages/recipient";
import { useLocale } from "../i18n/LocaleContext";
import { useOrganizationDirectory } from "../product/folders/OrganizationProvider";
import { OrganizationStatus } from "../product/folders/OrganizationStatus";
import { useOrganizationFriendNames } from "../product/folders/useOrganizationFriendNames";
import { Feedback } from "../ui/feedback/feedback";
import { IconBadge } from "../ui/icons/IconBadge";
import { useProduct } from "../ui/page/productContext";
import { ProfileRow } from "../ui/Row";
import { Section } from "../ui/Section";
import { FavoriteRow } from "./kit/FavoriteRow";

export interface ContactDetailsProps {
  readonly target: ImRecipient;
  readonly originalTitle: string;
  readonly remark: string | undefined;
  /** An action of the page runs. */
  readonly busy: boolean;
  readonly withChat: (go: (chat: ConversationSummary) => void) => void;
}

/** What the account keeps about a friend. */
export function ContactDetails({
  target,
  originalTitle,
  remark,
  busy,
  withChat,
}: ContactDetailsProps) {
  const { choose } = useLocale();
  const { session, snapshot, ready, active, push } = useProduct();
  const { lookup, hasOriginalTitle } = useOrganizationDirectory();
  const names = useOrganizationFriendNames(
    session,
    [target.id],
    ready && active,
    `${snapshot.contactsRevision}:${snapshot.recoveryRevision}`,
  );
  const note = lookup?.noteLabel(target) ?? remark;
  return (
    <>
      <Feedback
        inlineNotice={
          names.failed
            ? choose(
                "好友原名尚未核对，请稍后重试。",
                "The original friend name is unverified. Please retry later.",
              )
            : undefined
        }
      />
      <Section title="联系人">
        <FavoriteRow target={target} />
        <ProfileRow
          title={
            hasOriginalTitle(target)
              ? choose("个人备注", "Private Name")
              : choose("会话标题（待核对）", "Unverified Chat Title")
          }
          literalTitle
          subtitle={note || choose("未设置", "Not Set")}
          literalSubtitle
          leading={<IconBadge name="edit" />}
          onPress={() =>
            push({
              kind: "private-note",
              target,
              originalTitle,
              ...(remark !== undefined && { legacyRemark: remark }),
            })
          }
        />
        <ProfileRow
          title={choose("媒体与文件", "Media & Files")}
          literalTitle
          leading={<IconBadge name="image" />}
          disabled={!ready || busy}
          onPress={() =>
            withChat((conversation) =>
              push({ kind: "conversation-assets", conversation, category: "media" }),
            )
          }
        />
      </Section>
      <OrganizationStatus />
    </>
  );
}
