import { beforeEach, expect, it, vi } from "vitest";
import { CoreError, toCoreError } from "../../core/kernel/CoreError";
import type { CreateGroupInput } from "../../core/social/createGroupInput";
import type { GroupSummary } from "../../core/social/groupRecords";
import type { GroupCreationReceipt } from "../ui/page/contracts";
import { type GroupCreationRequest, resolveNativeGroupCreation } from "./creationReceipt";

const input: CreateGroupInput = {
  clientRequestId: "0b0f7b7e-3f62-4d52-9f1c-3f6a2b1c9d10",
  name: "Boat club",
  memberUserIds: ["ben", "cat"],
  numberFormat: "short",
};
const group = { id: "velmar_1", name: "Boat club" } as GroupSummary;

let receipt: GroupCreationReceipt | undefined;
let answer: () => Promise<GroupSummary>;
const session = {
  snapshot: { generation: 3 },
  createGroup: vi.fn(() => answer()),
  reconcileGroupCreation: vi.fn(() => answer()),
};
const resolve = (request: GroupCreationRequest) =>
  resolveNativeGroupCreation(session as never, request, (next) => {
    receipt = typeof next === "function" ? next(receipt) : next;
  });

beforeEach(() => {
  receipt = undefined;
  answer = async () => group;
  vi.clearAllMocks();
});

it("knows of the creation before it is sent, and of the group afterwards", async () => {
  answer = async () => {
    expect(receipt).toEqual({ generation: 3, input });
    return group;
  };
  expect(await resolve({ submit: input })).toBe(group);
  expect(receipt?.created).toBe(group);
});

it("keeps a creation without an answer, and checks it in place of sending it again", async () => {
  answer = () => Promise.reject(new CoreError("REQUEST_TIMEOUT", "请求超时。"));
  await expect(resolve({ submit: input })).rejects.toThrow();
  if (!receipt) throw new Error("The receipt is lost.");

  answer = async () => group;
  await resolve({ check: receipt });
  expect(session.createGroup).toHaveBeenCalledTimes(1);
  expect(session.reconcileGroupCreation).toHaveBeenCalledWith(input);

  await resolve({ check: receipt });
  expect(session.reconcileGroupCreation).toHaveBeenCalledTimes(1);
});

it("makes a group whose creation never arrived when it is checked", async () => {
  session.reconcileGroupCreation.mockRejectedValueOnce(
    new CoreError("INVALID_GROUP", "尚未确认。"),
  );
  receipt = { generation: 3, input };
  expect(await resolve({ check: receipt })).toBe(group);
  expect(session.createGroup).toHaveBeenCalledWith(input);
  expect(receipt.created).toBe(group);
});

it("lets the name be changed when the server refuses it", async () => {
  const refusal = new CoreError("HTTP_ERROR", "内容未通过。", {
    serverCode: "CONTENT_FILTERED",
    status: 403,
  });
  answer = () => Promise.reject(refusal);
  await expect(resolve({ submit: input })).rejects.toBe(refusal);
  expect(receipt).toBeUndefined();
});

it("keeps an open creation when the server refuses to be asked about it", async () => {
  const refusal = new CoreError("HTTP_ERROR", "操作过于频繁。", {
    serverCode: "RATE_LIMITED",
    status: 429,
  });
  answer = () => Promise.reject(refusal);
  const open = { generation: 3, input };
  receipt = open;
  await expect(resolve({ check: open })).rejects.toBe(refusal);
  expect(receipt).toBe(open);
  await expect(resolve({ submit: input })).rejects.toBe(refusal);
  expect(receipt).toBeUndefined();
});

it("lets go of a creation that never arrived and is refused when it is sent again", async () => {
  const missing = new CoreError("INVALID_GROUP", "尚未确认。");
  session.reconcileGroupCreation.mockRejectedValueOnce(missing);
  answer = () => Promise.reject(toCoreError({ code: 1002, message: "BLOCKED_BY_PEER" }));
  receipt = { generation: 3, input };
  await expect(resolve({ check: receipt })).rejects.toThrow("无法与对方进行此操作。");
  expect(receipt).toBeUndefined();
});

it("leaves a newer receipt alone when an older creation ends", async () => {
  const newer = { generation: 3, input: { ...input, clientRequestId: "another" } };
  answer = async () => {
    receipt = newer;
    return group;
  };
  await resolve({ submit: input });
  expect(receipt).toBe(newer);
});

it("refuses a receipt of another login", async () => {
  await expect(resolve({ check: { generation: 2, input } })).rejects.toThrow("登录状态已变化。");
  expect(session.reconcileGroupCreation).not.toHaveBeenCalled();
});
