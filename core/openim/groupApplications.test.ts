/*
 * Checks how group application records are read and how their cursors are tied to one query. The
 * builders give a valid pending application, and each case overrides only the fields it is about.
 * The nested JSON matters: the binding is text inside the envelope, which is itself text in `ex`.
 */
import { describe, expect, it } from "vitest";
import { applicationPagination, parseGroupApplication } from "./groupApplications";

const requestId = "00000000-0000-4000-8000-00000000000a";
const clientOperationId = "00000000-0000-4000-8000-00000000000b";
const instanceId = "00000000-0000-4000-8000-000000000001";
/**
 * The actor and time here are what a record's `handleUserID` and `handledTime` must equal before
 * its answer text is shown.
 */
const response = { clientOperationId, decision: "accept", actorUserId: "boss", handledAtMs: 9 };
const binding = {
  schemaVersion: 1,
  kind: "velmar.group.join",
  instanceId,
  applicantUserId: "ann",
  clientOperationId,
};
const envelope = (change = {}) =>
  JSON.stringify({
    schemaVersion: 1,
    kind: "velmar.group.application",
    requestId,
    clientEx: JSON.stringify(binding),
    ...change,
  });
/**
 * Blank names make the ids appear instead, and the face address is one that must not become an
 * avatar.
 */
const raw = (change = {}) => ({
  groupID: "g",
  groupName: " ",
  userID: "ann",
  nickname: "",
  userFaceURL: "javascript:alert(1)",
  reqMsg: "May I?",
  reqTime: 5,
  handleResult: 0,
  ex: envelope(),
  ...change,
});
/**
 * Status and decision agree here, but the handler's id and time are absent, so this alone shows no
 * answer text.
 */
const handled = { handleResult: 1, ex: envelope({ response }), handledMsg: "Welcome" };

describe("an application", () => {
  it("carries the request that made it, and shows a person without a usable face", () => {
    expect(parseGroupApplication(raw(), "me")).toEqual({
      groupId: "g",
      groupName: "g",
      applicant: { userId: "ann", displayName: "ann" },
      requestedAtMs: 5,
      status: "pending",
      message: "May I?",
      requestId,
      joinBinding: binding,
    });
  });

  // Each change costs the application its envelope, yet the application itself still parses. In
  // the second case -1 means rejected while the response says "accept"; 1025 is one character over
  // the limit.
  it.each([
    ["no record", { ex: "hello" }],
    ["an answer that contradicts the status", { ...handled, handleResult: -1 }],
    ["a message that is cut", { reqMsg: "x".repeat(1025) }],
    ["a long answer", { ...handled, handledMsg: "x".repeat(1025) }],
  ])("is listed without its request for %s", (_, change) => {
    const application = parseGroupApplication(raw(change), "me");
    expect(application).not.toHaveProperty("requestId");
    expect(application).not.toHaveProperty("response");
    expect(application.message.length).toBeLessThanOrEqual(1024);
  });

  it("shows a plain answer of the one who gave it, never a program's record", () => {
    const by = { handleUserID: "boss", handledTime: 9 };
    const shown = (change: object) =>
      parseGroupApplication(raw({ ...handled, ...by, ...change }), "me").handledMessage;
    expect(shown({})).toBe("Welcome");
    // Time 8 differs from the 9 in the response, so the text is not taken as part of that answer.
    expect(shown({ handledTime: 8 })).toBeUndefined();
    const record = JSON.stringify({ kind: "velmar.group.application.response" });
    expect(shown({ handledMsg: record })).toBeUndefined();
  });

  it("must be the account's own when it asks for those", () => {
    expect(() => parseGroupApplication(raw(), "me", "outgoing")).toThrow("申请不属于当前账号");
    expect(() => parseGroupApplication(raw(), "me", "incoming", "h")).toThrow("申请不属于当前账号");
  });
});

it("pages go on only under the conditions they began with", () => {
  const request = { direction: "incoming", groupId: "g", status: "pending", limit: 1 } as const;
  // One item fills a page of limit 1, so a cursor with offset 1 is given.
  const { nextCursor } = applicationPagination(request, "scope").page([
    parseGroupApplication(raw(), "me"),
  ]);
  const next = applicationPagination({ ...request, cursor: nextCursor }, "scope");
  expect(next.params).toEqual({ offset: 1, count: 1, groupIDs: ["g"], handleResults: [0] });
  // The cursor carries limit 1, so asking with limit 2 is another question.
  const changed = { ...request, cursor: nextCursor, limit: 2 };
  expect(() => applicationPagination(changed, "scope")).toThrow("申请分页条件已变化");
  expect(() => applicationPagination({ ...request, cursor: nextCursor }, "x")).toThrow("已变化");
});
