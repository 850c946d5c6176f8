import { expect, it } from "vitest";
import { contactQrPayload, parseContactQr } from "./contactQr";

const instanceId = "11111111-1111-1111-1111-11111111111a";
const input = {
  instanceId,
  server: "https://chat.example:4600",
  userId: "22222222-2222-2222-2222-22222222222A",
  username: "anna_1",
};
const text = contactQrPayload(input);
const record = JSON.parse(text);

it("reads what it has written, on its own server only", () => {
  expect(text).toMatch(/^\{"type":"velmar-contact","version":1,"instanceId":/);
  expect(parseContactQr(text, instanceId)).toEqual({ ok: true, contact: record });
  const reversed = Object.fromEntries(Object.entries(record).reverse());
  expect(parseContactQr(JSON.stringify(reversed), instanceId).ok).toBe(true);
  const reason = "other-instance";
  expect(parseContactQr(text, input.userId)).toEqual({ ok: false, reason });
});

it.each([
  { extra: 1 },
  { username: undefined },
  { username: "ab" },
  { username: "a-b-c" },
  { version: "1" },
  { userId: "1" },
  { server: "https://chat.example/" },
  { server: "https://chat.example:443" },
  { server: "https://Chat.example" },
  { server: "https://a:b@chat.example" },
  { server: "ftp://chat.example" },
  { server: "no address" },
])("refuses a code with %j", (change) => {
  const changed = JSON.stringify({ ...record, ...change });
  expect(parseContactQr(changed, instanceId)).toEqual({ ok: false, reason: "invalid" });
  const { type: _type, version, ...fields } = { ...record, ...change };
  if (version === 1) expect(() => contactQrPayload(fields)).toThrow("二维码资料无效。");
});

it.each(["", "null", "[]", '"x"', " ".repeat(2049 - text.length) + text])(
  "refuses %j",
  (scanned) => {
    expect(parseContactQr(scanned, instanceId).ok).toBe(false);
  },
);
