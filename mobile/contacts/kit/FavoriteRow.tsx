import { ATTENTION_FOLDER_ID, attentionChange } from "../../../core/messages/chats/chatListFilter";
import type { ImRecipient } from "../../../core/messages/recipient";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { useChatOrganization } from "../../product/folders/OrganizationProvider";
import { IconBadge } from "../../ui/icons/IconBadge";
import { PreferenceSwitch } from "../../ui/PreferenceSwitch";
import { useProduct } from "../../ui/page/productContext";
import { ProfileRow } from "../../ui/Row";

/** Puts the chat of a profile into the folder of favourites. The store itself reports what goes wrong. */
export function FavoriteRow({ target }: { readonly target: ImRecipient }) {
  const { active } = useProduct();
  const { choose } = useLocale();
  const { store, enabled, organization, lookup, pending, writeBusy } = useChatOrganization();
  const title = choose("特别关注", "Favorite");
  const change = (on: boolean) =>
    void store?.change((current) => attentionChange(current, target, on), digest.randomUuid);
  return (
    <ProfileRow
      title={title}
      literalTitle
      leading={<IconBadge name="star" />}
      trailing={
        <PreferenceSwitch
          value={lookup?.folderContains(ATTENTION_FOLDER_ID, target) ?? false}
          disabled={!active || !enabled || !organization || pending !== undefined || writeBusy}
          accessibilityLabel={title}
          onValueChange={change}
        />
      }
    />
  );
}
