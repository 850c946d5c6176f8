import { CoreError } from "../../../core/kernel/CoreError";
import { OpenImErrorCode } from "../../../core/openim/library/values";
import { isWireRecord } from "../../../core/openim/wireChecks";

const UNKNOWN_RESULTS: readonly number[] = [
  OpenImErrorCode.NetworkError,
  OpenImErrorCode.NetworkTimeout,
  OpenImErrorCode.SdkInternal,
];

/** Allows one attempt to send a message, and none after one whose outcome is unknown. */
export class NativeSendConfirmationGate {
  readonly #attempts = new Map<string, { uncertain: boolean }>();

  async run<Result>(key: string, send: () => Promise<Result>): Promise<Result> {
    if (this.#attempts.has(key)) throw unconfirmed();
    const attempt = { uncertain: false };
    this.#attempts.set(key, attempt);
    const isCurrent = () => this.#attempts.get(key) === attempt;
    try {
      return await send();
    } catch (failure) {
      if (!transportResultUnknown(failure)) throw failure;
      attempt.uncertain = isCurrent();
      throw unconfirmed();
    } finally {
      if (!attempt.uncertain && isCurrent()) this.#attempts.delete(key);
    }
  }

  /** The message was seen on the server: a later attempt is free. */
  confirm(key: string): void {
    this.#attempts.delete(key);
  }

  needsConfirmation(key: string): boolean {
    return this.#attempts.get(key)?.uncertain === true;
  }
}

/** The library could not tell whether the service received the message. */
export function transportResultUnknown(failure: unknown): boolean {
  const code = isWireRecord(failure) ? failure.code : undefined;
  return UNKNOWN_RESULTS.some((known) => code === known || code === String(known));
}

function unconfirmed(): CoreError {
  return new CoreError("REQUEST_TIMEOUT", "消息发送结果尚未确认，请等待通讯服务返回。");
}
