/** Ids of conversations: the service and the library make the same ones. */

export function directConversationID(userID: string, peerID: string): string {
  const [first, second] = userID < peerID ? [userID, peerID] : [peerID, userID];
  return `direct_${first}_${second}`;
}

export function groupConversationID(groupID: string): string {
  return `group_${groupID}`;
}
