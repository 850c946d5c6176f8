import { type ReactNode, useContext, useEffect, useMemo, useState } from "react";
import type { ApiClient } from "../../../core/api/contract";
import { translate } from "../../../core/i18n/localizedText";
import type { AccountLanguage } from "../../../core/kernel/languages";
import { organizationTargetKey } from "../../../core/messages/chats/chatOrganization";
import type { ChatOrganizationTarget } from "../../../core/messages/organizationRecords";
import { onReturn } from "../../../platform/onReturn";
import { useLocale } from "../../i18n/LocaleContext";
import { useStore } from "../../ui/page/useStore";
import { ChatOrganizationContext } from "./ChatOrganizationContext";
import { MobileOrganizationStore } from "./ChatOrganizationStore";
import { organizationFailure, organizationFallbackTitle } from "./organizationDirectory";
import {
  EMPTY_ORGANIZATION,
  type OrganizationDirectory,
  type OrganizationState,
} from "./organizationState";

export interface ChatOrganizationProviderProps {
  readonly api: ApiClient;
  /** Empty without an account. */
  readonly scopeKey: string;
  readonly generation: number;
  readonly enabled: boolean;
  readonly groupsRevision: number;
  readonly recoveryRevision: number;
  readonly children?: ReactNode;
}

/** Keeps the folders and private names of one login for all screens below. */
export function ChatOrganizationProvider({
  api,
  scopeKey,
  generation,
  enabled,
  groupsRevision,
  recoveryRevision,
  children,
}: ChatOrganizationProviderProps) {
  const login = useMemo(() => ({ api, scopeKey, generation }), [api, scopeKey, generation]);
  const [made, setMade] = useState<{ login: object; store: MobileOrganizationStore }>();
  useEffect(() => {
    const store = new MobileOrganizationStore(login.api);
    setMade({ login, store });
    return () => store.close();
  }, [login]);
  const store = made?.login === login ? made.store : undefined;

  // After either change groups may have other names.
  useEffect(() => {
    store?.invalidateGroupNames();
  }, [store, groupsRevision, recoveryRevision]);

  // After a recovery the organization is read anew, also behind other apps: notifications say private names.
  useEffect(() => {
    store?.setEnabled(enabled);
    void store?.refresh(true);
  }, [store, enabled, recoveryRevision]);

  // Another device or window may have changed it.
  useEffect(() => {
    return onReturn(() => void store?.refresh(true));
  }, [store]);

  const source = useMemo(
    () => ({ store, available: enabled && store !== undefined }),
    [store, enabled],
  );
  return <ChatOrganizationContext value={source}>{children}</ChatOrganizationContext>;
}

const NO_STORE: OrganizationState = { ...EMPTY_ORGANIZATION, loading: true };

/** Titles and folders, for screens that draw lists; wakes for nothing else. */
export function useOrganizationDirectory() {
  const { store } = useContext(ChatOrganizationContext);
  const directory = useStore(store, () => store?.getDirectory() ?? NO_STORE);
  const titles = useTitles(directory);
  return useMemo(() => {
    const { organization, lookup, labels } = directory;
    return { organization, lookup, labels, store, ...titles };
  }, [directory, store, titles]);
}

/** Everything there is to know of the organization, for the screens that change it. */
export function useChatOrganization() {
  const { store, available } = useContext(ChatOrganizationContext);
  const { language } = useLocale();
  const state = useStore(store, () => store?.getSnapshot() ?? NO_STORE);
  const titles = useTitles(state);
  return useMemo(
    () => ({
      ...state,
      store,
      available,
      ...titles,
      readError: failureText(state.readFailure, state.readError, language),
      mutationError: failureText(state.mutationFailure, state.mutationError, language),
    }),
    [state, store, available, titles, language],
  );
}

function failureText(
  failure: OrganizationState["readFailure"],
  text: string | undefined,
  language: AccountLanguage,
): string | undefined {
  if (failure) return organizationFailure(failure.cause, language);
  return text === undefined ? undefined : translate(text, language);
}

/** The functions stay the same while no title can have changed, so lists may depend on them. */
function useTitles({ organization, lookup, labels }: OrganizationDirectory) {
  const { choose } = useLocale();
  return useMemo(() => {
    const placeholder = choose("联系人", "Contact");
    const labelOf = (target: ChatOrganizationTarget) =>
      labels.get(lookup ? lookup.checkedTargetKey(target) : organizationTargetKey(target));
    const originalTitle = (target: ChatOrganizationTarget, fallback: string) =>
      organizationFallbackTitle(
        organization,
        target,
        fallback,
        labelOf(target)?.originalTitle,
        placeholder,
        lookup,
      );
    return {
      originalTitle,
      hasOriginalTitle: (target: ChatOrganizationTarget) => labelOf(target) !== undefined,
      title(target: ChatOrganizationTarget, fallback: string, legacyRemark?: string) {
        const own = originalTitle(target, fallback);
        return lookup?.title(target, own, legacyRemark ?? labelOf(target)?.legacyRemark) ?? own;
      },
    };
  }, [organization, lookup, labels, choose]);
}
