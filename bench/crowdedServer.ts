/*
 * Fills a data folder with one owner account and as many peers as asked, each a friend of the
 * owner with a chat of its own, so that benches can start a server on ready data. Everything goes
 * straight into one store, which is saved after each peer and closed at the end. The shared
 * password and user IDs let benches sign in and address these accounts later.
 */
import { randomUUID } from "node:crypto";
import { DEFAULT_ACCOUNT_PREFERENCES } from "../core/api/accountRecords";
import { directConversationID } from "../core/openim/library/conversationIds";
import { MessageType } from "../core/openim/library/values";
import { hashPassword } from "../server/secrets";
import { openStore } from "../server/store/openStore";

export const PASSWORD = "correct horse";

/**
 * Pads the hexadecimal index to 64 digits: 10 becomes 63 zeros and an "a". The owner is index 0,
 * so peers start at 1.
 */
export function userID(index: number): string {
  return index.toString(16).padStart(64, "0");
}

export const OWNER = userID(0);

export interface Crowd {
  readonly conversations: number;
  readonly messagesEach: number;
  readonly unread: boolean;
}

/** One account, "owner", that chats with everybody else. */
export async function fillServer(
  dataDir: string,
  { conversations, messagesEach, unread }: Crowd,
): Promise<void> {
  const store = openStore(dataDir);
  const password = await hashPassword(PASSWORD);
  const now = Date.now();
  // Includes the upper bound, because index 0 is the owner: 3 conversations make 4 accounts.
  for (let index = 0; index <= conversations; index += 1) {
    store.put("account", userID(index), "", {
      id: randomUUID(),
      userID: userID(index),
      username: index === 0 ? "owner" : `peer${index}`,
      displayName: index === 0 ? "Owner" : `Peer ${index}`,
      password,
      createdAt: now,
      preferences: DEFAULT_ACCOUNT_PREFERENCES,
      acceptedRevision: 0,
    });
    if (index === 0) continue;
    const chat = directConversationID(OWNER, userID(index));
    // Messages are numbered from 1, so 0 leaves all of them unread and `messagesEach` none.
    const readSeq = unread ? 0 : messagesEach;
    const view = { isPinned: false, recvMsgOpt: 0, readSeq, minSeq: 0 };
    store.put("view", OWNER, chat, view);
    const friend = { remark: "", createTime: now };
    store.put("friend", OWNER, userID(index), friend);
    store.put("friend", userID(index), OWNER, friend);
    for (let seq = 1; seq <= messagesEach; seq += 1) {
      store.messages.add(chat, {
        clientMsgID: randomUUID(),
        sendID: userID(index),
        senderNickname: `Peer ${index}`,
        sendTime: now + seq,
        createTime: now + seq,
        seq,
        contentType: MessageType.TextMessage,
        element: { content: `Message ${seq} of chat ${index}, about as long as most of them are.` },
      });
    }
    store.save();
  }
  store.close();
}
