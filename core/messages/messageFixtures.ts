import type { ImageMessage, TextMessage } from "./chatMessage";

/** Small valid messages for tests; the account is "me", its peer "peer". */
export function text(fields: Partial<TextMessage>): TextMessage {
  return {
    scopeKey: "account",
    conversationId: "chat",
    clientMsgId: "c1",
    senderId: "peer",
    recipient: { kind: "user", id: "peer" },
    sentAtMs: 1000,
    status: "server-confirmed",
    kind: "text",
    text: "hello",
    ...fields,
  };
}

export function groupText(fields: Partial<TextMessage>): TextMessage {
  return text({ recipient: { kind: "group", id: "g1" }, ...fields });
}

export function imageMessage(fields: Partial<ImageMessage>): ImageMessage {
  const { text: _text, replyTo: _reply, mentions: _mentions, ...common } = text({});
  return {
    ...common,
    kind: "image",
    image: {
      schemaVersion: 1,
      instanceId: INSTANCE_ID,
      mediaId: "22222222-2222-2222-2222-222222222222",
      ownerUserId: "peer",
      recipientUserId: "me",
      full: { contentType: "image/webp", byteLength: 9000, width: 800, height: 600 },
      thumbnail: { contentType: "image/webp", byteLength: 900, width: 320, height: 240 },
      createdAtMs: 900,
    },
    ...fields,
  };
}

export const INSTANCE_ID = "11111111-1111-1111-1111-111111111111";
