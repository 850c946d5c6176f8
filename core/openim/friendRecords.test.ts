/*
 * Checks how raw friend and friend request records become contacts, and how offset cursors are
 * accepted and moved on. The functions are called directly on plain objects, without the library
 * or a service. The error cases match message text, so rewording a message in the parsers breaks
 * them.
 */
import { expect, it } from "vitest";
import {
  contactPage,
  contactPagination,
  parseFriend,
  parseFriendApplication,
} from "./friendRecords";

/**
 * The nickname is blank, not missing, so the name falls back to the id; the empty remark must
 * leave no key behind.
 */
const friend = { ownerUserID: "me", userID: "ann", nickname: " ", faceURL: "", remark: "" };

it("shows a friend without a name by the id, and without a face that leads nowhere", () => {
  expect(parseFriend(friend, "me")).toEqual({ userId: "ann", displayName: "ann" });
  expect(parseFriend({ ...friend, faceURL: "ftp://x" }, "me")).not.toHaveProperty("avatarUrl");
  const faceURL = "https://chat.example/ann.jpg";
  expect(parseFriend({ ...friend, faceURL }, "me")).toMatchObject({ avatarUrl: faceURL });
  expect(() => parseFriend(friend, "you")).toThrow("联系人不属于当前账号。");
});

it("reads a request only from its own side", () => {
  const raw = {
    ...{ fromUserID: "ann", fromNickname: "Ann", fromFaceURL: "" },
    ...{ toUserID: "me", toNickname: "Me", toFaceURL: "" },
    ...{ handleResult: 0, createTime: 5, reqMsg: "" },
  };
  const application = parseFriendApplication(raw, "me", "incoming");
  expect(application).toMatchObject({ status: "pending", createdAtMs: 5 });
  expect(application).not.toHaveProperty("message");
  expect(() => parseFriendApplication(raw, "me", "outgoing")).toThrow("请求方向");
  expect(() => parseFriendApplication({ ...raw, handleResult: 2 }, "me", "incoming")).toThrow(
    "好友申请状态无效。",
  );
});

it("pages by offset, and goes on after a full page", () => {
  // Offset 12 plus two items gives "14"; a single item is fewer than the two asked for, so that
  // page is the last.
  const page = contactPagination({ cursor: "12", limit: 2 });
  expect(contactPage(["a", "b"], page, String)).toEqual({ items: ["a", "b"], nextCursor: "14" });
  expect(contactPage(["a"], page, String)).toEqual({ items: ["a"] });
  expect(() => contactPage(null, page, String)).toThrow("联系人分页结果无效。");
});

// The last value has only digits but is one above the largest offset; the others fail the digit
// pattern.
it.each(["-1", "1.5", "x", "", "2147483648"])("refuses the cursor %j", (cursor) => {
  expect(() => contactPagination({ cursor, limit: 10 })).toThrow("联系人分页参数无效。");
});

it("refuses a request page that begins inside another one", () => {
  expect(() => contactPagination({ cursor: "12", limit: 10 }, true)).toThrow(
    "联系人分页参数无效。",
  );
});
