import { expect, it } from "vitest";
import { CoreError } from "../kernel/CoreError";
import type { ChatMessage } from "../messages/chatMessage";
import {
  chatMessageText,
  invitationShareResultLabel,
  messagePinText,
  shortMessageText,
} from "./messageTexts";

const instance = "11111111-1111-4111-8111-111111111111";
const contact = `velmar-chat://contact?instance=${instance}&user=100001&name=${encodeURIComponent("安")}`;
const group = `velmar-chat://group?instance=${instance}&group=g1&generation=1700000000000&name=Town&view=link`;

const shown = (message: object, language?: string) =>
  chatMessageText(message as ChatMessage, language);

it.each([
  [{ kind: "text", text: "Photo" }, "Photo", "Photo"],
  [{ kind: "text", text: contact }, "联系人名片 · 安", "Kontaktkarte · 安"],
  [
    { kind: "text", text: "velmar-chat://contact?x" },
    "velmar-chat://contact?x",
    "velmar-chat://contact?x",
  ],
  [{ kind: "image" }, "图片", "Foto"],
  [{ kind: "attachment", attachment: { kind: "file", fileName: "Photo" } }, "Photo", "Photo"],
  [
    { kind: "attachment", attachment: { kind: "file", fileName: "invoice\u202efdp.exe" } },
    "invoicefdp.exe",
    undefined,
  ],
  [{ kind: "text", text: `a${"\u0301".repeat(20)}b` }, `a${"\u0301".repeat(8)}b`, undefined],
  [{ kind: "attachment", attachment: { kind: "voice" } }, "语音消息", "Sprachnachricht"],
  [
    { kind: "system", event: "friend-added", label: "你们已成为好友，可以开始聊天了。" },
    "你们已成为好友，可以开始聊天了。",
    "Ihr seid jetzt Kontakte. Ihr könnt nun chatten.",
  ],
  [{ kind: "unsupported", label: "暂不支持" }, "暂不支持", undefined],
])("shows the message %j in one line", (message, chinese, german) => {
  expect(shown(message)).toBe(chinese);
  if (german) expect(shown(message, "de")).toBe(german);
});

it.each([
  [undefined, "Original message unavailable"],
  [{ available: false, preview: "Hello" }, "Original message unavailable"],
  [{ available: true, preview: "Hello" }, "Hello"],
  [{ available: true, preview: "" }, "Media message"],
  [{ available: true, preview: group }, "Group invitation · Town"],
  [{ available: true, preview: "velmar-chat://group?x" }, "Group invitation"],
  [{ available: true, preview: contact }, "Contact card · 安"],
  // Cut by the server within the second letter.
  [{ available: true, preview: `${contact}%E9%9` }, "Contact card · 安"],
])("shows the pin %j in one line", (pin, english) => {
  expect(messagePinText(pin as Parameters<typeof messagePinText>[0], "en")).toBe(english);
});

it("quotes a card by its name", () => {
  expect(shortMessageText(contact, "en")).toBe("Contact card · 安");
});

it("tells what became of a shared invitation", () => {
  const label = (result: object) =>
    invitationShareResultLabel(result as Parameters<typeof invitationShareResultLabel>[0], "en");
  expect(label({ status: "confirmed" })).toBe("Shared");
  expect(label({ status: "unconfirmed" })).toBe("Delivery is unconfirmed. Check the conversation.");
  expect(
    label({
      status: "rejected",
      error: new CoreError("STALE_SESSION", "会话已切换。", { requestId: "r1" }),
    }),
  ).toBe("Your session has changed. Open the page again to continue. (Reference: r1)");
});
