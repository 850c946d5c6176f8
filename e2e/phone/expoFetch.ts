/** What every object is that the native side hands out. */
export type SharedObject = new () => { emit(event: string, ...values: unknown[]): void };

interface RequestInit {
  readonly headers?: [string, string][];
  readonly method?: string;
  readonly redirect?: "follow" | "error" | "manual";
}

/** From then on nobody can give the request up. */
const END = "readyForJSFinalization";

/** The native half of Expo's `fetch`. */
export function expoFetch(SharedObject: SharedObject) {
  class NativeResponse extends SharedObject {
    answer: Response | undefined;
    get _rawHeaders() {
      return [...(this.answer?.headers ?? [])];
    }
    get status() {
      return this.answer?.status ?? -1;
    }
    get statusText() {
      return this.answer?.statusText ?? "";
    }
    get url() {
      return this.answer?.url ?? "";
    }
    /** True only of an answer that itself leads elsewhere, and nobody went there. */
    get redirected() {
      return false;
    }
    /** Tells of what comes while it comes. */
    async startStreaming() {
      const tell = async () => {
        for await (const part of this.answer?.body ?? []) this.emit("didReceiveResponseData", part);
        this.emit("didComplete");
      };
      tell()
        .catch(({ message }: Error) => this.emit("didFailWithError", message))
        .finally(() => this.emit(END));
      return null;
    }
    cancelStreaming() {}
    async arrayBuffer() {
      return this.answer?.arrayBuffer().finally(() => this.emit(END));
    }
    async text() {
      return this.answer?.text().finally(() => this.emit(END));
    }
  }

  class NativeRequest extends SharedObject {
    readonly #response: NativeResponse;
    readonly #controller = new AbortController();
    constructor(response: NativeResponse) {
      super();
      this.#response = response;
    }
    async start(url: string, init: RequestInit, body: Uint8Array | null) {
      const { signal } = this.#controller;
      this.#response.answer = await fetch(url, { ...init, body: body as BodyInit | null, signal });
    }
    cancel() {
      this.#controller.abort();
    }
  }

  return { NativeRequest, NativeResponse };
}
