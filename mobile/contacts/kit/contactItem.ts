import type { Contact } from "../../../core/social/contacts/contacts";
import type { DirectoryItem } from "../../product/folders/organizationState";

/** A friend as the folders and private names know chats. */
export const contactItem = ({ userId, displayName, remark }: Contact): DirectoryItem => ({
  target: { kind: "user", id: userId },
  originalTitle: displayName,
  legacyRemark: remark,
});
