import { productErrorMessage } from "../../../core/i18n/failureTexts";
import { chatMessageText } from "../../../core/i18n/messageTexts";
import type { AccountLanguage } from "../../../core/kernel/languages";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import type { SessionPhase } from "../../../core/session/state/SessionSnapshot";

/** What a session phase is called, in Chinese; whoever shows it looks it up. */
export const PHASE_LABELS: Readonly<Record<SessionPhase, string>> = {
  "signed-out": "尚未登录",
  "logging-in": "正在连接…",
  connecting: "正在连接…",
  syncing: "正在同步消息…",
  ready: "已连接",
  reconnecting: "正在等待网络…",
  "auth-expired": "登录已过期，请重新登录",
  "logging-out": "正在退出…",
  "cleanup-failed": "退出未完成，请重试",
  failed: "连接失败",
};

export const errorText = (error: unknown, language: AccountLanguage = "zh-CN"): string =>
  productErrorMessage(error, language);

/** The one line that previews show of a message. */
export const messageText = (
  message: ChatMessage | undefined,
  language: AccountLanguage = "zh-CN",
): string => (message ? chatMessageText(message, language) : "");
