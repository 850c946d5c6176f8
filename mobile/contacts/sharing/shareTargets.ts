import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { selectConversationRows } from "../../../core/messages/chats/conversationRows";
import { targetKey } from "../../../core/messages/organizationRecords";
import type { ImRecipient } from "../../../core/messages/recipient";
import type { Contact } from "../../../core/social/contacts/contacts";
import { createListSearch } from "../../../core/social/contacts/listSearch";

interface Titles {
  readonly title: string;
  /** The own name of the person or group. */
  readonly originalTitle: string;
}

/** A place to send something to: a chat, or a friend without one. */
export type ShareTarget = Titles & { readonly key: string } & (
    | { readonly kind: "conversation"; readonly conversation: ConversationSummary }
    | { readonly kind: "contact"; readonly contact: Contact }
  );

export const recipientOf = (target: ShareTarget): ImRecipient =>
  target.kind === "conversation"
    ? target.conversation.recipient
    : { kind: "user", id: target.contact.userId };

export type ShareTargetMode = "contact" | "forward";

export interface ShareDirectory {
  readonly title: (target: ImRecipient, fallback: string, remark?: string) => string;
  readonly originalTitle: (target: ImRecipient, fallback: string) => string;
}

const KEYS = {
  contact: { conversation: "conv:", contact: "user:" },
  forward: { conversation: "c:", contact: "u:" },
} as const;

/** Chats in the order of the chat list. Keep it: a changed chat then changes one target. */
export const conversationTargets = (directory: ShareDirectory, mode: ShareTargetMode) =>
  selectConversationRows<ShareTarget>((conversation) => {
    const { id, recipient, title, historyCleared } = conversation;
    if (historyCleared && recipient.kind === "user") return undefined;
    return {
      kind: "conversation",
      key: KEYS[mode].conversation + id,
      conversation,
      title: directory.title(recipient, title),
      originalTitle: directory.originalTitle(recipient, title),
    };
  });

/** Adds the friends that none of the chats is with. */
export function withContactTargets(
  chats: readonly ShareTarget[],
  friends: readonly Contact[],
  directory: ShareDirectory,
  mode: ShareTargetMode,
): readonly ShareTarget[] {
  if (friends.length === 0) return chats;
  const listed = new Set(
    chats.flatMap((target) => {
      const recipient = target.kind === "conversation" ? target.conversation.recipient : undefined;
      return recipient?.kind === "user" ? [recipient.id] : [];
    }),
  );
  const others = friends.filter(({ userId }) => !listed.has(userId));
  return [
    ...chats,
    ...others.map((contact): ShareTarget => {
      const { userId, displayName, remark } = contact;
      const target = { kind: "user", id: userId } as const;
      return {
        kind: "contact",
        key: KEYS[mode].contact + userId,
        contact,
        title: directory.title(target, displayName, mode === "contact" ? remark : undefined),
        originalTitle: directory.originalTitle(target, displayName),
      };
    }),
  ];
}

/** The same for a friend as for the chat with them: a message makes one. */
export const recipientKey = (target: ShareTarget): string => targetKey(recipientOf(target));

export function searchShareTargets(
  targets: readonly ShareTarget[],
): (query: string) => readonly ShareTarget[] {
  const search = createListSearch(targets, (target) => `${target.title} ${target.originalTitle}`);
  return (query) => search(query.trim()) ?? targets;
}
