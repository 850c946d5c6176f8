import { afterEach, describe, expect, it, vi } from "vitest";
import { CoreError } from "../kernel/CoreError";
import { type OpenImRestResponse, requestOpenImUser } from "./openImRest";

const UNCONFIRMED = "操作结果尚未确认，请恢复连接后重新检查。";
const MUTE = "/group/velmar_mute_member_permanently";
const URL_BASE = "https://im.example/api";

afterEach(() => {
  vi.useRealTimers();
});

function call(
  answer: () => OpenImRestResponse | Promise<OpenImRestResponse>,
  change: { path?: string; apiUrl?: string; assertCurrent?: () => void; signal?: AbortSignal } = {},
) {
  const transport = vi.fn(async () => answer());
  const { path = "/msg/delete_msgs", apiUrl = `${URL_BASE}/`, ...rest } = change;
  const outcome = requestOpenImUser({
    request: {
      endpoints: { apiUrl, wsUrl: "wss://im.example/ws" },
      im: { token: "im-token", userId: "u" },
      signal: new AbortController().signal,
    },
    path,
    body: { a: 1 },
    transport,
    assertCurrent: () => undefined,
    operationId: "op-1",
    ...rest,
  });
  return { outcome, transport };
}

const answerOf =
  (body: unknown, status = 200) =>
  () =>
    Response.json(body, { status });

describe("requestOpenImUser", () => {
  it("sends the token and gives the whole answer", async () => {
    const body = { errCode: 0, errMsg: "", data: null };
    const { outcome, transport } = call(answerOf(body));
    expect(await outcome).toEqual(body);
    expect(transport).toHaveBeenCalledWith(
      `${URL_BASE}/msg/delete_msgs`,
      expect.objectContaining({
        method: "POST",
        redirect: "error",
        credentials: "omit",
        cache: "no-store",
        body: '{"a":1}',
        headers: {
          "Content-Type": "application/json; charset=utf-8",
          token: "im-token",
          operationID: "op-1",
        },
      }),
    );
  });

  it.each(["https://im.example/?a=1", "https://me@im.example", "ws://im.example", "im"])(
    "sends nothing to the address %s",
    async (apiUrl) => {
      const { outcome, transport } = call(answerOf({}), { apiUrl });
      await expect(outcome).rejects.toThrowError("消息服务地址无效。");
      expect(transport).not.toHaveBeenCalled();
    },
  );

  const redirected = { status: 200, redirected: true, text: async () => '{"errCode":0}' };
  it.each([
    ["a refusal", answerOf({ errCode: 1001 })],
    ["a code as text", answerOf({ errCode: "0" })],
    ["a list", answerOf([])],
    ["an error status", answerOf({ errCode: 0 }, 404)],
    ["a page", () => new Response("<p>")],
    ["broken UTF-8", () => new Response(new Uint8Array([34, 255, 34]))],
    ["a redirected answer", () => redirected],
    ["another address", () => ({ ...redirected, redirected: false, url: "https://im.example/x" })],
    [
      "a lost connection",
      () => {
        throw new TypeError("failed");
      },
    ],
  ])("tells %s as unconfirmed", async (_, answer) => {
    const failure = await call(answer).outcome.catch((caught) => caught);
    expect(failure).not.toBeInstanceOf(CoreError);
    expect(failure.message).toBe(UNCONFIRMED);
  });

  it("bounds the answer, streamed or not", async () => {
    const text = (length: number) => `{"errCode":0,"data":"${"x".repeat(length - 23)}"}`;
    for (const isStream of [true, false]) {
      const answer = (length: number) => () => {
        const body = text(length);
        return isStream ? new Response(body) : { status: 200, text: async () => body };
      };
      expect(text(65_536)).toHaveLength(65_536);
      await expect(call(answer(65_536)).outcome).resolves.toMatchObject({ errCode: 0 });
      await expect(call(answer(65_537)).outcome).rejects.toThrowError(UNCONFIRMED);
    }
  });

  it("explains why a permanent mute is refused", async () => {
    const failure = async (answer: () => Response) =>
      call(answer, { path: MUTE }).outcome.catch((caught) => caught);
    expect(await failure(answerOf("", 404))).toMatchObject({
      status: 404,
      serverCode: "PERMANENT_MUTE_UNAVAILABLE",
      message: "此服务器尚不支持永久禁言。",
    });
    expect(await failure(answerOf({ errCode: 17004 }))).toMatchObject({
      status: 403,
      serverCode: "PERMANENT_MUTE_DISABLED",
    });
    expect((await failure(answerOf({ errCode: 1001 }))).message).toBe(UNCONFIRMED);
  });

  it("gives up after twelve seconds and ends the transfer", async () => {
    vi.useFakeTimers();
    const { outcome, transport } = call(() => new Promise(() => undefined));
    const failure = outcome.catch((caught) => caught.message);
    await vi.advanceTimersByTimeAsync(12_000);
    expect(await failure).toBe(UNCONFIRMED);
    expect(transport.mock.calls[0]).toMatchObject([{}, { signal: { aborted: true } }]);
  });

  it("reports the end of the session as such", async () => {
    const ended = new CoreError("STALE_SESSION", "");
    let isCurrent = true;
    const { outcome } = call(
      () => {
        isCurrent = false;
        return Response.json({ errCode: 0 });
      },
      {
        assertCurrent: () => {
          if (!isCurrent) throw ended;
        },
      },
    );
    await expect(outcome).rejects.toBe(ended);
  });
});
