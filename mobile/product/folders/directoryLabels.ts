import { organizationTargetKey } from "../../../core/messages/chats/chatOrganization";
import type { DirectoryItem, DirectoryLabel, OrganizationPatch } from "./organizationState";

const MAX_LABELS = 512;

type Labels = ReadonlyMap<string, DirectoryLabel>;

/** Keeps the own names of listed people and groups; the ones learned first go first. */
export function rememberLabels(labels: Labels, items: readonly DirectoryItem[]): OrganizationPatch {
  let next: Map<string, DirectoryLabel> | undefined;
  for (const { target, originalTitle, legacyRemark } of items) {
    const key = organizationTargetKey(target);
    const known = (next ?? labels).get(key);
    if (known?.originalTitle === originalTitle && known.legacyRemark === legacyRemark) continue;
    next ??= new Map(labels);
    next.set(key, { kind: target.kind, originalTitle, legacyRemark });
  }
  if (!next) return undefined;
  for (const key of next.keys()) {
    if (next.size <= MAX_LABELS) break;
    next.delete(key);
  }
  return { labels: next };
}

export function withoutGroupLabels(labels: Labels): OrganizationPatch {
  const people = [...labels].filter(([, { kind }]) => kind === "user");
  return people.length === labels.size ? undefined : { labels: new Map(people) };
}
