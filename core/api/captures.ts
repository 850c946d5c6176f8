import { z } from "zod";
import { createAccountScope } from "../kernel/accountScope";
import { CoreError } from "../kernel/CoreError";
import type { ApiCore } from "./ApiCore";
import { createClientMetricsReporter } from "./ClientMetrics";
import {
  type CaptureOperations,
  type NotificationRelaySessionPort,
  type PushDeviceOperations,
  type PushDeviceSessionPort,
  RELAY_OPERATIONS,
} from "./contract";
import { captureSessionRevocation, registerPushPort } from "./sessionRevocation";
import { request } from "./transport";

const METRICS_TIMEOUT_MS = 5000;

const RelayOperationSchema = z.enum(RELAY_OPERATIONS);
const MetricsReceiptSchema = z.object({ accepted: z.literal(true) }).strict();

export function captureOperations(
  core: ApiCore,
  pushDevices: PushDeviceOperations,
): CaptureOperations {
  return {
    captureSessionRevocation: (scope) => captureSessionRevocation(core, scope),
    captureNotificationRelaySession: () => captureRelaySession(core),
    capturePushDeviceSession: () => capturePushDeviceSession(core, pushDevices),
    captureClientMetricsReporter: metricsCapture(core),
  };
}

function captureRelaySession(core: ApiCore): NotificationRelaySessionPort {
  const session = core.requireSession();
  const { generation } = core;
  const { instanceId } = session.authority;
  if (instanceId === undefined || instanceId !== core.instanceId) {
    throw new CoreError("AUTH_REQUIRED", "请先确认服务器并登录。");
  }
  const isCurrent = () =>
    core.session === session && core.generation === generation && core.instanceId === instanceId;
  const assertCurrent = () => {
    if (!isCurrent()) throw new CoreError("STALE_SESSION", "此通知操作所属登录已结束。");
  };
  return Object.freeze<NotificationRelaySessionPort>({
    isExpired: () => !isCurrent() || session.rejected || session.expiresAt <= core.now(),
    post: async (operation, body, signal, started) => {
      assertCurrent();
      core.requireSession();
      const path = `/v1/push-relay/${RelayOperationSchema.parse(operation)}`;
      const reply = request(core, {
        method: "POST",
        path,
        body,
        schema: z.unknown(),
        signal,
        token: session.accessToken,
        expectedInstance: instanceId,
        started,
      });
      // Whatever the outcome, it is worth nothing once the sign-in has ended.
      return reply.finally(assertCurrent);
    },
  });
}

function capturePushDeviceSession(
  core: ApiCore,
  pushDevices: PushDeviceOperations,
): PushDeviceSessionPort {
  const { authority } = core.requireSession();
  const { generation } = core;
  const whileCurrent =
    <Input, Result>(operation: (input: Input, signal?: AbortSignal) => Promise<Result>) =>
    async (input: Input, signal?: AbortSignal): Promise<Result> => {
      core.assertGeneration(generation, "此通知设备操作所属登录已结束。");
      return operation(input, signal);
    };
  const port: PushDeviceSessionPort = {
    getPushDevice: whileCurrent(pushDevices.getPushDevice),
    registerPushDevice: whileCurrent(pushDevices.registerPushDevice),
    revokePushDevice: whileCurrent(pushDevices.revokePushDevice),
  };
  registerPushPort(port, authority);
  return port;
}

function metricsCapture(core: ApiCore): CaptureOperations["captureClientMetricsReporter"] {
  // One post at a time for the whole client, also across sign-ins.
  let isPosting = false;

  return (scopeKey) => {
    core.metricsReporter?.dispose();
    core.metricsReporter = undefined;
    const { session, generation, instanceId } = core;
    if (
      !core.collectsMetrics ||
      !session ||
      instanceId === undefined ||
      session.authority.instanceId !== instanceId ||
      accountScopeKey(core, instanceId, session.userId) !== scopeKey
    ) {
      return undefined;
    }

    core.metricsReporter = createClientMetricsReporter(async (samples, signal) => {
      const isCurrent =
        core.session === session &&
        core.generation === generation &&
        core.instanceId === instanceId &&
        session.expiresAt > core.now();
      if (signal.aborted || isPosting || !isCurrent) return;
      isPosting = true;
      let wasSent = false;
      const release = () => {
        isPosting = false;
      };
      try {
        await request(core, {
          method: "POST",
          path: "/v1/client-metrics",
          body: { samples },
          schema: MetricsReceiptSchema,
          signal,
          token: session.accessToken,
          timeoutMs: Math.min(core.timeoutMs, METRICS_TIMEOUT_MS),
          expectedInstance: instanceId,
          started: (ended) => {
            wasSent = true;
            void ended.then(release);
          },
        });
      } finally {
        if (!wasSent) release();
      }
    });
    return core.metricsReporter;
  };
}

function accountScopeKey(core: ApiCore, instanceId: string, userId: string): string {
  return createAccountScope({ serverOrigin: core.serverOrigin, instanceId, userId }, core.endpoints)
    .scopeKey;
}
