import { requestOpenImUser } from "../../../core/api/openImRest";
import type { ServiceAccess } from "../../../core/openim/groupService";
import type { AdapterCore } from "./AdapterCore";

export interface ServiceRequest {
  path: string;
  body: unknown;
  signal?: AbortSignal;
  maxResponseBytes?: number;
}

/** A call that goes straight to the messaging service, past the library, for the present login. */
export function requestService(core: AdapterCore, request: ServiceRequest): Promise<unknown> {
  return requestOpenImUser({
    ...request,
    ...serviceAccess(core),
    operationId: core.device.randomUuid(),
  });
}

export function serviceAccess(core: AdapterCore): ServiceAccess {
  const { generation } = core.requireSession();
  if (!core.admissionSession) throw new Error("会话已结束。");
  return {
    request: core.admissionSession,
    transport: core.device.fetch,
    assertCurrent: () => core.assertCurrent(generation),
  };
}
