import { createContext, use, useContext, useLayoutEffect, useMemo } from "react";
import type { ChatPageValue, ProductContextValue } from "./contracts";

export const ProductContext = createContext<ProductContextValue | undefined>(undefined);
export const ChatPageContext = createContext<ChatPageValue | undefined>(undefined);

export function useProduct(): ProductContextValue {
  const product = useContext(ProductContext);
  if (!product) throw new Error("Product context is required");
  return product;
}

/** The little that the parts of a chat follow; outside a chat the whole value of the page. */
export function useChatPage(): ChatPageValue {
  // The second is read outside a chat alone: whoever reads it is drawn anew with every message anywhere.
  const value = use(ChatPageContext) ?? use(ProductContext);
  if (!value) throw new Error("Chat page or product context is required");
  return value;
}

/** Stays the same object while only messages or conversations change. */
export function useChatPageValue(product: ProductContextValue): ChatPageValue {
  const { api, session, user, instance, active, ready, preferences, snapshot } = product;
  const { wallpaperDimmingPreview, deletedFriends } = product;
  const { scope, generation, phase, backgroundReadError } = snapshot;
  const { contactsRevision, groupsRevision, recoveryRevision, messageDeletionRevision } = snapshot;

  // Callbacks of an older login keep their own holder, which is then empty for good.
  // Another login needs another holder.
  const holder = useMemo<{ current: ProductContextValue | undefined }>(
    () => ({ current: undefined }),
    [session, generation, scope?.scopeKey],
  );
  useLayoutEffect(() => {
    holder.current = product;
    return () => {
      holder.current = undefined;
    };
  }, [holder, product]);

  return useMemo(
    () => ({
      api,
      session,
      user,
      instance,
      active,
      ready,
      preferences,
      wallpaperDimmingPreview,
      deletedFriends,
      snapshot: {
        scope,
        generation,
        phase,
        backgroundReadError,
        contactsRevision,
        groupsRevision,
        recoveryRevision,
        messageDeletionRevision,
      },
      isOnTop: () => holder.current?.isOnTop() === true,
      push: (...request) => holder.current?.push(...request),
      back: () => holder.current?.back(),
      openChat: (...request) => holder.current?.openChat(...request),
    }),
    [
      api,
      session,
      user,
      instance,
      active,
      ready,
      preferences,
      wallpaperDimmingPreview,
      deletedFriends,
      scope,
      generation,
      phase,
      backgroundReadError,
      contactsRevision,
      groupsRevision,
      recoveryRevision,
      messageDeletionRevision,
      holder,
    ],
  );
}
