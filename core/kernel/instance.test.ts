import { describe, expect, it } from "vitest";
import {
  isLocalNetworkHost,
  parseInstanceDescriptor,
  parseServerAddressInput,
  parseServerOrigin,
  supportsGroupMedia,
} from "./instance";

const MALFORMED = "服务器地址格式不正确。";
const local = { allowInsecureHttp: true };

describe("server addresses", () => {
  it.each([
    ["Chat.Example", "https://chat.example"],
    [" chat.example:443/ ", "https://chat.example"],
    ["HTTPS://chat.example:8443", "https://chat.example:8443"],
    ["http://192.168.1.4:4600", "http://192.168.1.4:4600"],
    ["http://[fd00::1]:4600/", "http://[fd00::1]:4600"],
  ])("reads %s as %s", (typed, origin) => {
    expect(parseServerAddressInput(typed, local)).toBe(origin);
  });

  it.each([
    ["", MALFORMED],
    ["https://", MALFORMED],
    ["chat.example//", MALFORMED],
    ["chat.example/path", MALFORMED],
    ["chat example", MALFORMED],
    ["me@chat.example", MALFORMED],
    ["chat.example\\x", MALFORMED],
    ["http://chat.example", "服务器必须使用安全连接；本机或局域网测试需显式允许。"],
  ])("refuses %j", (typed, message) => {
    expect(() => parseServerAddressInput(typed, local)).toThrowError(message);
  });

  it("takes plain http only where it is allowed", () => {
    expect(() => parseServerOrigin("http://localhost:4600")).toThrowError(
      expect.objectContaining({ code: "INSECURE_ENDPOINT" }),
    );
  });

  it("names what an origin must not hold", () => {
    expect(() => parseServerOrigin("https://chat.example/a")).toThrowError(
      "请输入服务器 origin，不包含路径。",
    );
    for (const address of ["https://chat.example/?", "https://u:p@chat.example"]) {
      expect(() => parseServerOrigin(address)).toThrowError(
        "服务器地址不能包含凭据、查询参数或片段。",
      );
    }
  });

  it("knows the hosts of a private network", () => {
    const hosts = [
      "localhost",
      "a.localhost",
      "raspberrypi.local",
      "127.9.9.9",
      "172.31.0.1",
      "169.254.1.1",
      "[fe80::1]",
    ];
    expect(hosts.filter((host) => !isLocalNetworkHost(host))).toEqual([]);
    const others = ["172.32.0.1", "11.0.0.1", "10.example", "fd.example", "[::2]", "10.0.0.999"];
    expect(others.filter(isLocalNetworkHost)).toEqual([]);
  });
});

const descriptor = {
  schemaVersion: 1,
  instanceId: "11111111-1111-1111-1111-111111111111",
  name: " 小镇 ",
  registration: "open",
  clientCompatibility: { minProtocolVersion: 1 },
  im: { apiUrl: "https://im.example/api", wsUrl: "wss://im.example/ws" },
};

describe("parseInstanceDescriptor", () => {
  it("gives a clean copy", () => {
    const instance = parseInstanceDescriptor({
      ...descriptor,
      capabilities: { groupMediaProtocol: 1 },
    });
    expect(instance.name).toBe("小镇");
    expect(supportsGroupMedia(instance)).toBe(true);
    expect(supportsGroupMedia(parseInstanceDescriptor(descriptor))).toBe(false);
  });

  it("asks for an update where a later descriptor demands a newer client", () => {
    const later = { ...descriptor, schemaVersion: 2, extra: true };
    expect(() =>
      parseInstanceDescriptor({ ...later, clientCompatibility: { minProtocolVersion: 2 } }),
    ).toThrowError(expect.objectContaining({ code: "INCOMPATIBLE_INSTANCE" }));
    expect(() => parseInstanceDescriptor(later)).toThrowError(
      expect.objectContaining({ code: "INVALID_RESPONSE" }),
    );
  });

  it.each([
    { capabilities: {} },
    { capabilities: { teleportProtocol: 1 } },
    { capabilities: { groupMediaProtocol: 2 } },
    { capabilities: { maxChatFolders: 101 } },
    { dataAttributions: ["dbip", "dbip"] },
    { name: "  " },
    { instanceId: "11111111111111111111111111111111" },
    { motd: "hello" },
  ])("refuses %j", (change) => {
    expect(() => parseInstanceDescriptor({ ...descriptor, ...change })).toThrowError(
      "服务器公开信息格式不正确。",
    );
  });

  it("refuses a plain messaging address on a public host", () => {
    const im = { ...descriptor.im, wsUrl: "ws://im.example/ws" };
    expect(() => parseInstanceDescriptor({ ...descriptor, im }, local)).toThrowError(
      expect.objectContaining({ code: "INSECURE_ENDPOINT" }),
    );
  });
});
