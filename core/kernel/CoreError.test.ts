import { describe, expect, it } from "vitest";
import {
  CoreError,
  contentPublicationRefusal,
  GroupSendNotAllowedError,
  isContentPublicationRefusal,
  isGroupMemberPageChanged,
  isOpenImDuplicateKey,
  isRegistrationPreparationFailure,
  isRegistrationResultUnknown,
  notFriendRefusal,
  toCoreError,
  toldRefusal,
} from "./CoreError";

const filtered = { code: "HTTP_ERROR", status: 403, serverCode: "CONTENT_FILTERED" };

describe("toCoreError", () => {
  it("keeps a core failure whatever code is asked", () => {
    const failure = new GroupSendNotAllowedError();
    expect(toCoreError(failure, "CLEANUP_FAILED")).toBe(failure);
  });

  it("keeps nothing of a foreign failure", () => {
    const failure = toCoreError(Object.assign(new Error("secret"), { code: "EPIPE" }));
    expect(failure).toMatchObject({
      code: "IM_FAILURE",
      message: "暂时无法确认通讯操作结果，请先核对后再重试。",
      serverCode: undefined,
    });
    expect(toCoreError(undefined, "CLEANUP_FAILED").message).toBe("会话清理失败，请重试退出。");
  });

  it("recognises a refusal of the service also where a clean-up failed", () => {
    const refusal = { errCode: 17001, errMsg: "CONTENT_FILTERED" };
    expect(toCoreError(refusal, "CLEANUP_FAILED")).toMatchObject(filtered);
  });
});

describe("refusals of the messaging service", () => {
  it.each([
    [{ code: "17001", message: "17001 CONTENT_FILTERED cf:12:ab_C-9" }, "cf:12:ab_C-9"],
    [{ errCode: 17001, errMsg: "CONTENT_FILTERED", errDlt: "cf:7:x" }, "cf:7:x"],
    [{ errCode: 17001, errMsg: "CONTENT_FILTERED", errDlt: "cf:07:x" }, undefined],
  ])("takes the case id of %j", (value, requestId) => {
    expect(contentPublicationRefusal(value)).toMatchObject({ ...filtered, requestId });
    expect(isContentPublicationRefusal(value)).toBe(true);
  });

  it.each([
    { errCode: 17001, errMsg: "CONTENT_FILTERED later" },
    { errCode: 17002, errMsg: "17002 CONTENT_FILTER_UNAVAILABLE" },
    { errMsg: "", code: 17001, message: "CONTENT_FILTERED" },
    [17001],
    17001,
    "17001 CONTENT_FILTERED",
    null,
  ])("does not take %j for a content refusal", (value) => {
    expect(contentPublicationRefusal(value)).toBeUndefined();
    expect(isContentPublicationRefusal(value)).toBe(false);
  });

  it("tells who is no friend", () => {
    expect(notFriendRefusal({ errCode: 1304 })?.serverCode).toBe("NOT_FRIEND");
    expect(notFriendRefusal({ errCode: 17003, errMsg: " 17003 NOT_FRIEND " })?.status).toBe(403);
    expect(notFriendRefusal({ code: 17003, message: "NOT_FRIEND NOT_FRIEND" })).toBeDefined();
    expect(notFriendRefusal({ errCode: 17003, errMsg: "NOT FRIEND" })).toBeUndefined();
  });

  it("tells what was refused by the codes of the home server", () => {
    const code = (failure: unknown) => toldRefusal(failure)?.serverCode;
    expect(code({ code: 1003, message: "DISPLAY_NAME_TAKEN" })).toBe("DISPLAY_NAME_TAKEN");
    expect(code({ errCode: 17005, errMsg: "RATE_LIMITED" })).toBe("RATE_LIMITED");
    expect(code({ code: 1003, message: "DuplicateKeyError" })).toBeUndefined();
    // What it could not answer may have happened.
    const answer = (status: number, serverCode: string) =>
      code(new CoreError("HTTP_ERROR", "", { status, serverCode }));
    expect(answer(403, "PERMANENT_MUTE_DISABLED")).toBe("PERMANENT_MUTE_DISABLED");
    expect(answer(504, "IM_TIMEOUT")).toBeUndefined();
  });

  it("reads a duplicate key in the shape that the record has", () => {
    expect(isOpenImDuplicateKey({ errCode: 1003, errMsg: "DuplicateKeyError" })).toBe(true);
    expect(isOpenImDuplicateKey({ code: "1003", message: "DuplicateKeyError" })).toBe(true);
    expect(isOpenImDuplicateKey({ errCode: 1003, code: 1003, message: "DuplicateKeyError" })).toBe(
      false,
    );
  });
});

describe("outcomes of a registration", () => {
  it("tells an account still being made from an unknown outcome", () => {
    const preparing = new CoreError("HTTP_ERROR", "", { status: 504, serverCode: "IM_TIMEOUT" });
    expect(isRegistrationPreparationFailure(preparing)).toBe(true);
    expect(isRegistrationResultUnknown(preparing)).toBe(false);
    expect(isRegistrationResultUnknown(new CoreError("REQUEST_TIMEOUT", ""))).toBe(true);
    expect(isRegistrationResultUnknown({ code: "REQUEST_TIMEOUT" })).toBe(false);
  });
});

it("recognises a changed member page by its code alone", () => {
  expect(isGroupMemberPageChanged({ code: "GROUP_MEMBER_PAGE_CHANGED" })).toBe(true);
  expect(isGroupMemberPageChanged("GROUP_MEMBER_PAGE_CHANGED")).toBe(false);
});
