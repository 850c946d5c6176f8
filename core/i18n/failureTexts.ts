import { CoreError, GroupSendNotAllowedError } from "../kernel/CoreError";
import { REFUSAL_TEXTS, refusalTexts } from "../kernel/refusalTexts";
import {
  MAX_PRIVATE_ATTACHMENT_BYTES,
  MAX_PRIVATE_GIF_BYTES,
  MAX_PRIVATE_IMAGE_BYTES,
  MAX_PRIVATE_VOICE_BYTES,
} from "../messages/mediaLimits";
import { clientErrorTexts, knownMessageTexts } from "./failureTables";
import { type LocalizedText, localize } from "./localize";
import { bilingual, translateClientText } from "./localizedText";

const genericFailure = bilingual(
  "操作未完成，请检查输入和连接后重试。",
  "Unable to complete the action. Check your input and connection, then try again.",
);
const uploadTooLarge = bilingual(...REFUSAL_TEXTS.PAYLOAD_TOO_LARGE);
const registrationPending = bilingual(
  "账号正在准备中，请保留当前内容并重试。",
  "Your account is being prepared. Keep this form and retry.",
);
const registrationTimeout = bilingual("通讯服务响应超时。", "Chat took too long to respond.");

const fileSizeLimits = [
  MAX_PRIVATE_IMAGE_BYTES,
  MAX_PRIVATE_VOICE_BYTES,
  MAX_PRIVATE_GIF_BYTES,
  MAX_PRIVATE_ATTACHMENT_BYTES,
];
const fileSizeMessages: ReadonlyMap<string, LocalizedText> = new Map(
  fileSizeLimits.map((bytes) => {
    const value0 = bytes / 1024 ** 2;
    const text = bilingual(
      "文件大小须在 {value0} MiB 以内。",
      "Files must be no larger than {value0} MiB.",
      { value0 },
    );
    return [`文件大小须在 ${value0} MiB 以内。`, text];
  }),
);

const shownRequestId = /^[A-Za-z0-9._:-]{1,128}$/;

/** One line for the user about any failure, with the server's request id when it sent one. */
export function productErrorMessage(
  failure: unknown,
  language = "zh-CN",
  context?: "registration",
): string {
  if (failure instanceof GroupSendNotAllowedError) {
    return translateClientText(failure.message, language);
  }
  const { zh, en, values } = failureText(failure, context);
  return localize(zh, en, language, values) + requestReference(failure, language);
}

function failureText(failure: unknown, context?: "registration"): LocalizedText {
  if (!(failure instanceof Error)) return genericFailure;
  const known = knownMessageText(failure.message);
  if (!(failure instanceof CoreError)) return known ?? genericFailure;
  if (failure.code === "HTTP_ERROR") return refusalText(failure, known, context);
  return known ?? bilingual(failure.message, clientErrorText(failure.code));
}

function knownMessageText(message: string): LocalizedText | undefined {
  const english = knownMessageTexts.get(message);
  return english === undefined ? fileSizeMessages.get(message) : bilingual(message, english);
}

function refusalText(
  { message, status, serverCode }: CoreError,
  known: LocalizedText | undefined,
  context?: "registration",
): LocalizedText {
  if (context === "registration") {
    if (serverCode === "REGISTRATION_PENDING") return registrationPending;
    if (serverCode === "IM_TIMEOUT" && status === 504) return registrationTimeout;
  }
  const english = refusalTexts(serverCode)?.[1];
  if (serverCode === "PAYLOAD_TOO_LARGE" || (status === 413 && english === undefined)) {
    return uploadTooLarge;
  }
  if (!serverCode && known) return known;
  return bilingual(message, english ?? clientErrorText("HTTP_ERROR"));
}

function clientErrorText(code: string): string {
  return clientErrorTexts.get(code) ?? refusalTexts(code)?.[1] ?? genericFailure.en;
}

function requestReference(failure: unknown, language: string): string {
  const requestId = failure instanceof CoreError ? failure.requestId : undefined;
  if (!requestId || !shownRequestId.test(requestId)) return "";
  return localize("（诊断编号：{value0}）", " (Reference: {value0})", language, {
    value0: requestId,
  });
}
