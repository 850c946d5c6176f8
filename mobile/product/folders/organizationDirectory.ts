import { productErrorMessage } from "../../../core/i18n/failureTexts";
import type { AccountLanguage } from "../../../core/kernel/languages";
import {
  type ChatOrganizationLookup,
  createChatOrganizationLookup,
  organizationNoteLabel,
  organizationTitle,
} from "../../../core/messages/chats/ChatOrganizationLookup";
import type {
  ChatOrganization,
  ChatOrganizationTarget,
} from "../../../core/messages/organizationRecords";
import { createListSearch } from "../../../core/social/contacts/listSearch";
import type { DirectoryItem } from "./organizationState";

export const organizationFailure = (error: unknown, language: AccountLanguage = "zh-CN"): string =>
  productErrorMessage(error, language);

/** The name that a list shows: the private one, else the remark, else the own one. */
export function organizationDirectoryTitle(
  organization: ChatOrganization | undefined,
  { target, originalTitle, legacyRemark }: DirectoryItem,
  lookup?: ChatOrganizationLookup,
): string {
  if (lookup) return lookup.title(target, originalTitle, legacyRemark);
  return organization
    ? organizationTitle(organization, target, originalTitle, legacyRemark)
    : originalTitle;
}

/**
 * The own name of a chat. Where it is not known and the private name was cleared, the fallback may be
 * that very private name: the placeholder then stands in.
 */
export function organizationFallbackTitle(
  organization: ChatOrganization | undefined,
  target: ChatOrganizationTarget,
  fallback: string,
  remembered: string | undefined,
  placeholder: string,
  lookup?: ChatOrganizationLookup,
): string {
  if (remembered) return remembered;
  if (target.kind === "group") return fallback;
  const label = lookup ? lookup.noteLabel(target) : organizationNoteLabel(organization, target);
  return label === "" ? placeholder : fallback;
}

export interface DirectoryPage {
  readonly items: readonly DirectoryItem[];
  readonly nextCursor?: string | undefined;
}

/** Finds items by every name they have, and by their id. */
export function createOrganizationDirectorySearch(
  page: DirectoryPage,
  organization?: ChatOrganization,
  lookup = organization && createChatOrganizationLookup(organization),
): (query: string) => DirectoryPage {
  const search = createListSearch(page.items, (item) =>
    [
      item.originalTitle,
      organizationDirectoryTitle(organization, item, lookup),
      item.target.id,
    ].join(" "),
  );
  return (query) => {
    const items = search(query.trim());
    return items ? { ...page, items } : page;
  };
}
