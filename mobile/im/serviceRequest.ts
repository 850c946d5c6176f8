import { requestOpenImUser } from "../../core";
import type { AdapterCore } from "./AdapterCore";

export interface ServiceRequest {
  path: string;
  body: unknown;
  signal?: AbortSignal;
  maxResponseBytes?: number;
  operationId?: string;
}

/** A call that goes straight to the messaging service, past the library, for the present login. */
export function requestService(core: AdapterCore, request: ServiceRequest): Promise<unknown> {
  const { generation } = core.requireSession();
  if (!core.admissionSession) throw new Error("尚未连接当前账号。");
  return requestOpenImUser({
    ...request,
    request: core.admissionSession,
    transport: core.device.fetch,
    assertCurrent: () => core.assertCurrent(generation),
    operationId: request.operationId ?? core.device.randomUuid(),
  });
}
