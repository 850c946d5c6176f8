import { useEffect, useRef } from "react";
import { digest } from "../../platform/digest";
import { interruptedCapture } from "../chat/media/nativeMedia";
import type { ProductAppProps } from "../ui/page/contracts";
import type { PageTools } from "./pageOperations";

/** Opens the chat with the photo that was being taken for it when the system ended the app. */
export function useInterruptedCapture(
  { session, snapshot }: ProductAppProps,
  { navigation, memories }: Pick<PageTools, "navigation" | "memories">,
): void {
  const { phase, scope } = snapshot;
  const scopeKey = phase === "ready" ? scope?.scopeKey : undefined;
  const isDone = useRef(false);
  useEffect(() => {
    // Asked later, the device would name a camera that is open by then.
    if (scopeKey === undefined || isDone.current) return;
    isDone.current = true;
    const open = async () => {
      const taken = await interruptedCapture(scopeKey);
      if (!taken) return;
      const { conversationId, selection } = taken;
      memories.of(conversationId).media.enqueue([
        {
          selection,
          clientUploadId: digest.randomUuid(),
          phase: "selected",
          direct: false,
          waits: true,
          createdAtMs: Date.now(),
        },
      ]);
      const conversation = await session.loadConversationById(conversationId);
      if (conversation) navigation.dispatch({ type: "open-chat", conversation });
    };
    // Where the chat can't be opened now, the photo waits in it.
    open().catch(() => undefined);
  }, [scopeKey, session, navigation, memories]);
}
