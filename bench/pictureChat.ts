/*
 * Fills a data folder with a chat in which a peer sends the owner texts and pictures. `fillServer`
 * first makes the accounts and their friendship without messages; a hub on the same folder then
 * takes the picture files, media records and messages. Four photos are rendered once and stored
 * again under a new ID for each picture message. Saving and closing the hub ends the work, so that
 * a server can open the folder afterwards.
 */
import { randomUUID } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import sharp from "sharp";
import { directConversationID } from "../core/openim/library/conversationIds";
import { MessageType } from "../core/openim/library/values";
import { seededRandom } from "../lib/seededRandom";
import { Hub } from "../server/Hub";
import { imageRenditions } from "../server/home/renditions";
import { fillServer, OWNER, userID } from "./crowdedServer";

const SIZES = [
  [1600, 1200],
  [1200, 1600],
  [1600, 900],
  [1400, 1400],
] as const;
const DAY_MS = 86_400_000;

/** One chat of "owner": every fourth message is a picture of about 200 KB. */
export async function fillPictureChat(dataDir: string, messages: number): Promise<void> {
  // This closes its own store before it returns, so the hub below opens the folder after that.
  await fillServer(dataDir, { conversations: 1, messagesEach: 0, unread: false });
  const hub = new Hub({ dataDir });
  await mkdir(hub.blobs.pathOf(""), { recursive: true });
  const peer = userID(1);
  const chat = directConversationID(OWNER, peer);
  const photos = await Promise.all(
    SIZES.map(async ([width, height]) => imageRenditions(await photo(width, height))),
  );
  const start = Date.now() - DAY_MS;
  const put = (seq: number, contentType: number, element: unknown) =>
    hub.store.messages.add(chat, {
      clientMsgID: randomUUID(),
      sendID: peer,
      senderNickname: "Peer 1",
      sendTime: start + seq * 1000,
      createTime: start + seq * 1000,
      seq,
      contentType,
      element,
    });
  for (let seq = 1; seq <= messages; seq += 1) {
    // The shapes take turns: message 4 gets photo 1, message 8 photo 2 and message 16 photo 0.
    const made = seq % 4 === 0 ? photos[(seq / 4) % photos.length] : undefined;
    if (!made) {
      put(seq, MessageType.TextMessage, {
        content: `Message ${seq}, as long as most of them are.`,
      });
      continue;
    }
    const mediaId = randomUUID();
    const { files, facts } = made;
    for (const [variant, bytes] of Object.entries(files)) {
      await writeFile(hub.blobs.pathOf(`${mediaId}.${variant}`), bytes);
    }
    hub.store.put("media", mediaId, "", {
      family: "image",
      ownerUserId: peer,
      target: { recipientUserId: OWNER },
      input: {},
      state: "retained",
      createdAtMs: start,
      uploadExpiresAtMs: start,
      facts,
    });
    const { shownInstanceId: instanceId } = hub;
    // The message repeats the media ID, owner, recipient, time and facts of the record above, so
    // the two must be changed together.
    const reference = { schemaVersion: 1, instanceId, mediaId, ownerUserId: peer };
    put(seq, MessageType.CustomMessage, {
      data: JSON.stringify({ ...reference, recipientUserId: OWNER, createdAtMs: start, ...facts }),
      extension: "velmar.image.v1",
      description: "",
    });
  }
  // Put under the same keys as the view from `fillServer`, whose `readSeq` was 0 for want of
  // messages. Now all messages count as read.
  const view = { isPinned: false, recvMsgOpt: 0, readSeq: messages, minSeq: 0 };
  hub.store.put("view", OWNER, chat, view);
  hub.save();
  hub.close();
}

/** As hard to store and to draw as a photo: colours that run into each other. */
async function photo(width: number, height: number): Promise<Buffer> {
  // A small grid of random colours, 100 × 75 for a picture of 1600 × 1200, is enlarged so that the
  // colours blend. The seed is the area, so a size gets the same colours each time.
  const [columns, rows] = [Math.round(width / 16), Math.round(height / 16)];
  const random = seededRandom(width * height);
  const raw = Buffer.from(Array.from({ length: columns * rows * 3 }, () => random(256)));
  return sharp(raw, { raw: { width: columns, height: rows, channels: 3 } })
    .resize(width, height, { kernel: "cubic" })
    .jpeg({ quality: 90 })
    .toBuffer();
}
