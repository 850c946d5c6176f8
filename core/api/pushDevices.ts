/*
 * Resolves, registers and revokes the push device of an installation for the current sign-in, and
 * refuses answers that do not fit the request. The three operations share pushRequest, which
 * validates the input, takes a slot, sends through sessionRequest and then checks the binding
 * before the receipt. They also share one PushSlots, so a revoke cannot overtake a register of the
 * same device that is still under way.
 */
import type { z } from "zod";
import { jsonKey } from "../../lib/jsonKey";
import { CoreError } from "../kernel/CoreError";
import type { ApiCore, SessionAuthority, SignInSession } from "./ApiCore";
import type { PushDeviceOperations } from "./contract";
import {
  MAX_PUSH_DEVICES_PER_SESSION,
  type PushDeviceBinding,
  type PushDeviceIdentity,
  PushDeviceIdentitySchema,
  type PushDeviceMutationResult,
  PushDeviceMutationResultSchema,
  PushDeviceRegistrationSchema,
  type PushDeviceRevocation,
  PushDeviceRevocationSchema,
  PushDeviceStateSchema,
} from "./pushRecords";
import { sessionRequest } from "./transport";

const STALE = "会话已切换，已丢弃通知设备登记结果。";

export function pushDeviceOperations(core: ApiCore): PushDeviceOperations {
  const slots = new PushSlots();

  const pushRequest = async <Input extends PushDeviceIdentity, Result extends z.ZodTypeAny>(
    action: "resolve" | "register" | "revoke",
    inputSchema: z.ZodType<Input>,
    schema: Result,
    rawInput: Input,
    signal: AbortSignal | undefined,
    check: (result: z.infer<Result>, input: Input) => void,
  ): Promise<z.infer<Result>> => {
    const { authority } = core.requireSession();
    const input = inputSchema.parse(rawInput);
    // Taken after the session and the input have passed and outside the try, so a throw from
    // either leaves no slot held.
    const slot = slots.take(authority, input);
    let wasSent = false;
    try {
      return await sessionRequest(
        core,
        STALE,
        () => ({
          method: "POST",
          path: `/v1/push-devices/${action}`,
          body: input,
          schema,
          signal,
          // From here on the slot follows `ended` and not the caller's promise: a call may already
          // have failed for its caller while its request still occupies the device.
          started: (ended) => {
            wasSent = true;
            void ended.then(slot.release);
          },
        }),
        (result, session) => {
          assertPushBinding(core, session, input, result.binding);
          check(result, input);
        },
      );
    } finally {
      // A request that did not start has no `ended` to free the slot. For one that did, releasing
      // here could let the next request out too early.
      if (!wasSent) slot.release();
    }
  };

  return {
    // An identity carries no expected session or revision, so there is no receipt to compare.
    getPushDevice: (input, signal) =>
      pushRequest(
        "resolve",
        PushDeviceIdentitySchema,
        PushDeviceStateSchema,
        input,
        signal,
        () => undefined,
      ),
    registerPushDevice: (input, signal) =>
      pushRequest(
        "register",
        PushDeviceRegistrationSchema,
        PushDeviceMutationResultSchema,
        input,
        signal,
        receiptCheck("registered", "登记"),
      ),
    revokePushDevice: (input, signal) =>
      pushRequest(
        "revoke",
        PushDeviceRevocationSchema,
        PushDeviceMutationResultSchema,
        input,
        signal,
        receiptCheck("revoked", "解绑"),
      ),
  };
}

/**
 * With expectedRevision 4 the receipt must say appliedRevision 5. A replayed receipt may show
 * another state, because the binding can have moved on since: a repeated registration may meet a
 * device revoked at revision 6.
 */
function receiptCheck(state: PushDeviceBinding["state"], action: "登记" | "解绑") {
  return (receipt: PushDeviceMutationResult, input: PushDeviceRevocation): void => {
    if (receipt.callerSessionId !== input.expectedSessionId) {
      throw new CoreError("INVALID_RESPONSE", `通知设备${action}回执属于其他登录。`);
    }
    if (
      receipt.appliedRevision !== input.expectedRevision + 1 ||
      !(receipt.replayed || receipt.binding.state === state)
    ) {
      throw new CoreError("INVALID_RESPONSE", `通知设备${action}回执与操作不符。`);
    }
  };
}

function assertPushBinding(
  core: ApiCore,
  session: SignInSession,
  input: PushDeviceIdentity,
  binding: PushDeviceBinding | undefined,
): void {
  // A resolve may find no device, which is a valid answer.
  if (!binding) return;
  if (
    binding.userId !== session.userId ||
    binding.platform !== core.platformName ||
    binding.installationId !== input.installationId ||
    binding.appId !== input.appId ||
    binding.provider !== input.provider ||
    binding.environment !== input.environment
  ) {
    throw new CoreError("INVALID_RESPONSE", "通知设备登记不属于当前登录与安装。");
  }
}

/** Keeps a second request for a device from leaving before the first has physically ended. */
class PushSlots {
  readonly #taken = new WeakMap<SessionAuthority, Map<string, object>>();

  /**
   * Slots hang on the authority object in a WeakMap, so another sign-in starts with none taken and
   * the old entries go with their key.
   */
  take(authority: SessionAuthority, identity: PushDeviceIdentity): { release: () => void } {
    const taken = this.#taken.get(authority) ?? new Map<string, object>();
    this.#taken.set(authority, taken);
    // Lower case makes two spellings of one installation id share a slot.
    const key = jsonKey(
      identity.installationId.toLowerCase(),
      identity.appId,
      identity.provider,
      identity.environment,
    );
    // A busy device and a full sign-in fail alike, before anything is sent: with 8 devices held, a
    // ninth is refused.
    if (taken.has(key) || taken.size >= MAX_PUSH_DEVICES_PER_SESSION) {
      throw new CoreError("REQUEST_TIMEOUT", "上次通知设备操作尚未结束，请稍后核对。");
    }
    // The marker ties a release to its own take, so a repeated release cannot free a slot that a
    // later request holds under the same key.
    const marker = {};
    taken.set(key, marker);
    return {
      release: () => {
        if (taken.get(key) === marker) taken.delete(key);
      },
    };
  }
}
