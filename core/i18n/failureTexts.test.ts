import { describe, expect, it } from "vitest";
import { CoreError, type CoreErrorDetails, GroupSendNotAllowedError } from "../kernel/CoreError";
import { productErrorMessage } from "./failureTexts";

const refusal = (details: CoreErrorDetails, message = "服务器说明") =>
  new CoreError("HTTP_ERROR", message, details);

const generic = [
  "操作未完成，请检查输入和连接后重试。",
  "Unable to complete the action. Check your input and connection, then try again.",
];
const tooLarge = [
  "文件超过此服务器的单次上传大小限制，请选择较小的文件。",
  "This file exceeds the server's upload size limit. Choose a smaller file.",
];
const failed = "The server could not complete the request. Please try again.";

describe("the text of a failure", () => {
  it.each([
    ["a foreign value", "boom", generic],
    ["a foreign error", new Error("ECONNRESET"), generic],
    [
      "a known message",
      new Error("群邀请已失效。"),
      ["群邀请已失效。", "This group invitation is no longer valid."],
    ],
    [
      "a file too large for its kind",
      new CoreError("INVALID_MESSAGE", "文件大小须在 20 MiB 以内。"),
      ["文件大小须在 20 MiB 以内。", "Files must be no larger than 20 MiB."],
    ],
    ["a size that is no limit", new Error("文件大小须在 7 MiB 以内。"), generic],
    [
      "a client code",
      new CoreError("STALE_SESSION", "会话已切换。"),
      ["会话已切换。", "Your session has changed. Open the page again to continue."],
    ],
    ["413 without a code", refusal({ status: 413 }), tooLarge],
    ["413 with an unknown code", refusal({ status: 413, serverCode: "ODD" }), tooLarge],
    [
      "413 with a known code",
      refusal({ status: 413, serverCode: "RATE_LIMITED" }),
      ["服务器说明", "Too many requests. Please try again shortly."],
    ],
    ["an unknown code", refusal({ status: 400, serverCode: "toString" }), ["服务器说明", failed]],
    [
      "a refusal with a known message and a code",
      refusal({ status: 400, serverCode: "ODD" }, "群邀请已失效。"),
      ["群邀请已失效。", failed],
    ],
    [
      "a refusal with a known message and an empty code",
      refusal({ status: 400, serverCode: "" }, "群邀请已失效。"),
      ["群邀请已失效。", "This group invitation is no longer valid."],
    ],
    [
      "a group that lets nobody write",
      new GroupSendNotAllowedError(),
      [
        "当前无法在此群发送消息。请查看群资料。",
        "You cannot send messages in this group right now. Check Group Info.",
      ],
    ],
  ])("%s", (_name, failure, [chinese, english]) => {
    expect(productErrorMessage(failure)).toBe(chinese);
    expect(productErrorMessage(failure, "en")).toBe(english);
  });

  it("differs while an account is being registered", () => {
    const pending = refusal({ status: 409, serverCode: "REGISTRATION_PENDING" });
    const timeout = refusal({ status: 504, serverCode: "IM_TIMEOUT" });
    const register = (failure: unknown) => productErrorMessage(failure, "en", "registration");
    expect(register(pending)).toBe("Your account is being prepared. Keep this form and retry.");
    expect(register(timeout)).toBe("Chat took too long to respond.");
    expect(register(refusal({ status: 503, serverCode: "IM_TIMEOUT" }))).toBe(
      "Chat took too long to respond. Please try signing in again shortly.",
    );
  });

  it("ends with the server's request id if it is a plain one", () => {
    const shown = (requestId: string) => productErrorMessage(refusal({ requestId }), "en");
    expect(shown("req-1:a.b_c")).toBe(`${failed} (Reference: req-1:a.b_c)`);
    expect(shown("x".repeat(128))).toContain("(Reference: ");
    for (const id of ["", "x".repeat(129), "a b", "a/b", "a\n"]) expect(shown(id)).toBe(failed);
  });
});
