import { supportsGroupMedia } from "../../../core/kernel/instance";
import type { ImRecipient } from "../../../core/messages/recipient";
import { canSendGroupText } from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";
import type { ChatPageValue } from "../../ui/page/contracts";

export interface SendingRules {
  /** The person deleted this contact while the app ran. */
  readonly deletedPeer: boolean;
  readonly groupWritable: boolean;
  readonly canSend: boolean;
  /** Media may be sent here, as soon as there is a connection. */
  readonly maySendMedia: boolean;
  readonly canSendMedia: boolean;
}

/** Who may write to a chat now. */
export function sendingRules(
  { ready, active, instance, deletedFriends }: ChatPageValue,
  { kind, id }: ImRecipient,
  group: GroupDetails | undefined,
): SendingRules {
  const isGroup = kind === "group";
  const deletedPeer = !isGroup && deletedFriends.has(id);
  const groupWritable = !isGroup || (group !== undefined && canSendGroupText(group));
  const maySendMedia = groupWritable && !deletedPeer && (!isGroup || supportsGroupMedia(instance));
  return {
    deletedPeer,
    groupWritable,
    // The rights in a group that is not known yet are looked at before the text goes out.
    canSend: ready && !deletedPeer && (groupWritable || group === undefined),
    maySendMedia,
    canSendMedia: ready && active && maySendMedia,
  };
}
