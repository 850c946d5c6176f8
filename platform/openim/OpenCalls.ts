import { OpenIMApiError } from "../../core/openim/library/library";
import { OpenImErrorCode } from "../../core/openim/library/values";
import {
  OPENIM_CHANGES,
  type OpenImClientFrame,
  type OpenImServerFrame,
} from "../../core/openim/library/wire";

/** Below the 12 s after which the app would give up its whole session. */
const READ_TIMEOUT_MS = 8000;

export type CallFrame = Extract<OpenImClientFrame, { type: "call" }>;
export type AnswerFrame = Extract<OpenImServerFrame, { type: "result" | "failure" }>;

interface OpenCall {
  frame: CallFrame;
  resolve(value: unknown): void;
  reject(error: OpenIMApiError): void;
  timer: ReturnType<typeof setTimeout> | undefined;
}

/** Calls that wait for their answer. Changes wait for as long as it takes, reads do not. */
export class OpenCalls {
  readonly #calls = new Map<string, OpenCall>();

  add(frame: CallFrame): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const call: OpenCall = { frame, resolve, reject, timer: undefined };
      this.#calls.set(frame.id, call);
      if (OPENIM_CHANGES.has(frame.name)) return;
      call.timer = setTimeout(
        () => this.#fail(call, OpenImErrorCode.ReadTimeout, "Read timed out"),
        READ_TIMEOUT_MS,
      );
    });
  }

  /** In the order in which they were made. */
  frames(): CallFrame[] {
    return [...this.#calls.values()].map(({ frame }) => frame);
  }

  answer(answer: AnswerFrame): void {
    const call = this.#calls.get(answer.id);
    if (!call) return;
    if (answer.type === "failure") this.#fail(call, answer.code, answer.message);
    else this.#settled(call).resolve(answer.value);
  }

  /** Ends one with an unknown outcome, so that it never goes out again. */
  cancel(operationID: string): void {
    for (const call of [...this.#calls.values()]) {
      if (call.frame.operationID !== operationID) continue;
      this.#fail(call, OpenImErrorCode.NetworkError, "Cancelled");
    }
  }

  /** Ends them all with an unknown outcome. */
  abandon(): void {
    for (const call of [...this.#calls.values()]) {
      this.#fail(call, OpenImErrorCode.NetworkError, "Logged out");
    }
  }

  #fail(call: OpenCall, code: number, message: string): void {
    this.#settled(call).reject(new OpenIMApiError(code, message, call.frame.operationID));
  }

  #settled(call: OpenCall): OpenCall {
    clearTimeout(call.timer);
    this.#calls.delete(call.frame.id);
    return call;
  }
}
