import { z } from "zod";
import {
  type InstanceCapabilities,
  type InstanceDescriptor,
  parseInstanceDescriptor,
} from "../kernel/instance";
import { MAX_CHAT_FOLDERS } from "../kernel/limits";
import type { ApiCore } from "./ApiCore";
import type { ApiResponse } from "./http";
import { request } from "./transport";

export interface InstanceReading {
  readonly instance: InstanceDescriptor;
  readonly nicknameLogin: boolean;
}

export async function discover(core: ApiCore, signal?: AbortSignal): Promise<InstanceDescriptor> {
  const reading = await readInstance(core, signal);
  confirmInstance(core, reading);
  return reading.instance;
}

export function confirmInstance(core: ApiCore, { instance, nicknameLogin }: InstanceReading): void {
  core.instanceId = instance.instanceId;
  core.nicknameLogin = nicknameLogin;
  core.collectsMetrics = instance.capabilities?.clientMetricsProtocol === 1;
}

export async function readInstance(
  core: ApiCore,
  signal?: AbortSignal,
  expectedInstance?: string,
): Promise<InstanceReading> {
  let nicknameLogin = false;
  let announced: InstanceCapabilities = {};
  const body = await request(core, {
    method: "GET",
    path: "/v1/instance",
    schema: z.unknown(),
    signal,
    expectedInstance,
    onHeaders: (headers) => {
      nicknameLogin = headers.get("X-Velmar-Nickname-Login") === "1";
      announced = announcedCapabilities(headers);
    },
  });
  const instance = parseInstanceDescriptor(body, core.endpoints);
  if (Object.keys(announced).length === 0) return { instance, nicknameLogin };
  const capabilities = { ...instance.capabilities, ...announced };
  return { instance: { ...instance, capabilities }, nicknameLogin };
}

/** Servers announce these two in headers; what they say there replaces the body's value. */
function announcedCapabilities(headers: ApiResponse["headers"]): InstanceCapabilities {
  const folders = headers.get("X-Velmar-Max-Chat-Folders") ?? "";
  const permanentMute = headers.get("X-Velmar-Allow-Permanent-Member-Mute");
  return {
    ...(/^[1-9][0-9]{0,2}$/.test(folders) &&
      Number(folders) <= MAX_CHAT_FOLDERS && { maxChatFolders: Number(folders) }),
    ...((permanentMute === "0" || permanentMute === "1") && {
      allowPermanentMemberMute: permanentMute === "1",
    }),
  };
}
