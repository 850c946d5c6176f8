import type { Contact } from "../../../core/index";
import type { DirectoryItem } from "../../product/folders/ChatOrganizationStore";

/** A friend as the folders and private names know chats. */
export const contactItem = ({ userId, displayName, remark }: Contact): DirectoryItem => ({
  target: { kind: "user", id: userId },
  originalTitle: displayName,
  legacyRemark: remark,
});
