import type { ChatMessage } from "../../../core/messages/chatMessage";

/** What each send state is called, in Chinese; whoever shows it looks it up. */
export const SEND_STATUS_LABELS: Readonly<Record<ChatMessage["status"], string>> = {
  pending: "待发送",
  sending: "发送中",
  "server-confirmed": "已发送",
  failed: "发送失败，结果待确认",
};
