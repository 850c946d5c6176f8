import { z } from "zod";
import { countNumber } from "../../core/kernel/fields";
import { ConversationIdSchema } from "../../core/messages/chats/ConversationSummary";
import { GroupMentionSchema } from "../../core/messages/mentionRecords";
import { ReplyReferenceSchema } from "../../core/messages/replyReference";
import type { TabStoreDoor } from "../../platform/tabStoreDoor";
import type { SignOuts } from "../shell/account/signOuts";
import { TAB_CHATS } from "../shell/account/tabEntries";
import type { ChatMemories } from "./ChatMemories";
import type { NavigationStore } from "./NavigationStore";
import { frontStack } from "./navigation";

const MentionSpanSchema = z.object({
  start: countNumber,
  end: countNumber,
  label: z.string(),
  target: GroupMentionSchema,
});
const TextSchema = z.object({
  text: z.string(),
  reply: ReplyReferenceSchema.optional(),
  mentionSpans: z.array(MentionSpanSchema).optional(),
});
const DraftSchema = TextSchema.extend({ recoveries: z.array(TextSchema) });
const TabChatsSchema = z.object({
  scopeKey: z.string(),
  /** What this browser's last sign-out from the account was called then, if there was one. Earlier versions don't say. */
  lastSignOut: z.string().optional(),
  openChat: ConversationIdSchema.optional(),
  drafts: z.array(z.tuple([ConversationIdSchema, DraftSchema])),
});

/** Lets a page that is loaded again go on in the chat that was open, with what was being written in any chat. */
export function createTabChats(
  tab: TabStoreDoor,
  memories: ChatMemories,
  navigation: NavigationStore,
  signOuts: Pick<SignOuts, "last">,
) {
  const start = navigation.getSnapshot();
  const hasMoved = () => navigation.getSnapshot() !== start;

  async function read(scopeKey: string, lastSignOut: string) {
    const text = await tab.read(TAB_CHATS).catch(() => undefined);
    const { data } = TabChatsSchema.safeParse(JSON.parse(text ?? "{}"));
    const isOwn = data?.scopeKey === scopeKey && (data.lastSignOut ?? lastSignOut) === lastSignOut;
    if (isOwn) return data;
    // Another person's, or this one has signed out in another window.
    if (data) tab.remove(TAB_CHATS);
    return undefined;
  }

  return {
    /**
     * Brings the texts back and names the chat that was open, if one was. Returns the function that ends it: the tab is
     * told nothing more.
     */
    follow(scopeKey: string, onRead: (openChat: string | undefined) => void): () => void {
      let isEnded = false;
      let ends: (() => void)[] = [];
      const begin = async () => {
        const lastSignOut = (await signOuts.last(scopeKey).catch(() => undefined)) ?? "";
        const left = await read(scopeKey, lastSignOut);
        if (isEnded) return;
        for (const [id, draft] of left?.drafts ?? []) memories.of(id).drafts.restore(draft);
        let kept = JSON.stringify(left ?? {});
        const keep = () => {
          // The page may be loaded once more before the chat is open again.
          const openChat = hasMoved() ? openChatOf(navigation) : left?.openChat;
          const text = JSON.stringify({
            scopeKey,
            lastSignOut,
            openChat,
            drafts: memories.drafts(),
          });
          if (text === kept) return;
          // Sealing takes a moment. What was sent must not come back, however soon the page is loaded again.
          if (text.length < kept.length) tab.remove(TAB_CHATS);
          kept = text;
          void tab.write(TAB_CHATS, text);
        };
        ends = [navigation.subscribe(keep), memories.draftChanges.subscribe(keep)];
        onRead(left?.openChat);
      };
      void begin();
      return () => {
        isEnded = true;
        for (const end of ends) end();
      };
    },

    /** Opens the chat without a motion, as if the page had never gone. Whoever has gone elsewhere stays there. */
    dispatch(action: Parameters<NavigationStore["dispatch"]>[0]): void {
      if (hasMoved()) return;
      navigation.dispatch(action);
      const { motion } = navigation.getSnapshot();
      if (motion) navigation.dispatch({ type: "finish-motion", motion });
    },
  };
}

/** Other pages may lie over it. */
function openChatOf(navigation: NavigationStore): string | undefined {
  const routes = frontStack(navigation.getSnapshot()).map(({ route }) => route);
  return routes.findLast((route) => route.kind === "chat")?.conversation.id;
}
