import { useProduct } from "../../ui/page/productContext";
import type { useAction } from "../../ui/page/useAction";
import type { LatestWorkflow } from "../runOperation";
import type { AdmissionCheck } from "./AdmissionGuard";

/** Opens the chat of a group, for who is a member by now. */
export function useOpenGroupChat(
  groupId: string,
  action: ReturnType<typeof useAction>,
  capture: () => AdmissionCheck,
  newest: LatestWorkflow,
): () => void {
  const { session, openChat } = useProduct();
  return () => {
    const check = capture();
    void action.run(async () => {
      const group = await newest.current.refresh();
      if (!check() || group?.membership !== "joined") return;
      const chat = await session.openConversation({ kind: "group", id: groupId });
      if (check()) openChat(chat);
    });
  };
}
