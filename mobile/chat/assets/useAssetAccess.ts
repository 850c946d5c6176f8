import { useMemo } from "react";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { canReadGroupMedia } from "../../../core/social/groupPermissions";
import { useLocale } from "../../i18n/LocaleContext";
import { useProduct } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { useMemberGroup } from "../../ui/page/useKeptGroup";
import { MediaPreviewGrants, sharedMediaPreviewGrants } from "../media/view/MediaPreviewGrants";

/** Whether what a chat holds may be read: a group's by its members, a direct chat's by both. */
export function useAssetAccess({ id, recipient }: ConversationSummary) {
  const product = useProduct();
  const { ready, active } = product;
  const { scope, generation } = product.snapshot;
  const { language } = useLocale();
  const isGroup = recipient.kind === "group";
  const group = useMemberGroup(product, {
    groupId: isGroup ? recipient.id : undefined,
    isReadable: ready && active,
  });
  const { details } = group;
  const isMember = details !== undefined && canReadGroupMedia(details);
  const allowed = !isGroup || isMember;

  const createdAtMs = details?.createdAtMs ?? null;
  const joinedAtMs = details?.selfMember?.joinedAtMs ?? null;
  const accountKey = JSON.stringify([scope?.scopeKey, generation]);
  // The very key that the open chat has: both then share the addresses.
  const ownerKey = JSON.stringify([scope?.scopeKey, generation, id, createdAtMs, joinedAtMs]);
  const grants = useMemo(() => {
    if (!allowed) return new MediaPreviewGrants();
    const membership =
      createdAtMs !== null && joinedAtMs !== null
        ? { groupId: recipient.id, createdAtMs, joinedAtMs }
        : undefined;
    return sharedMediaPreviewGrants(accountKey, ownerKey, isGroup ? membership : "direct");
  }, [allowed, accountKey, ownerKey, isGroup, recipient.id, createdAtMs, joinedAtMs]);
  return {
    allowed,
    isRefused: group.hasLeft || (details !== undefined && !isMember),
    grants,
    /** Names the account, the chat and the membership. */
    ownerKey,
    busy: group.busy,
    readError: group.failure && errorText(group.failure.cause, language),
    checkPermission: () => group.reading.refresh(),
  };
}
