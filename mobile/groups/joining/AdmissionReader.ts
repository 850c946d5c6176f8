import { Subscribable } from "../../../lib/subscribable";

export interface AdmissionReading<Value> {
  /** Stays while it is read again, but not for another sign-in or another thing. */
  readonly held?:
    | { readonly key: string; readonly stamp: string; readonly value: Value }
    | undefined;
  readonly failure?: { readonly stamp: string; readonly cause: unknown } | undefined;
  readonly reading?: string | undefined;
}

export interface AdmissionReadRequest<Value> {
  /** Names what is read. */
  readonly key: string;
  /** Names the circumstances under which it counts. */
  readonly stamp: string;
  readonly isWanted: () => boolean;
  readonly read: () => Promise<Value>;
  readonly onValue?: ((value: Value) => void) | undefined;
}

/** Reads one thing for a page. Only the last read that was begun can count. */
export class AdmissionReader<Value> {
  readonly #state = new Subscribable<AdmissionReading<Value>>({});
  readonly getSnapshot = this.#state.getSnapshot;
  readonly subscribe = this.#state.subscribe;
  #count = 0;

  /** What is still being read counts no more. */
  disown(): void {
    this.#count += 1;
    if (this.getSnapshot().reading !== undefined) this.#change({ reading: undefined });
  }

  async read(request: AdmissionReadRequest<Value>): Promise<{ value: Value } | undefined> {
    const { key, stamp, isWanted, onValue } = request;
    if (!isWanted()) return undefined;
    this.#count += 1;
    const own = this.#count;
    const counts = () => own === this.#count && isWanted();
    this.#change({ reading: stamp, failure: undefined });
    try {
      const value = await request.read();
      if (!counts()) return undefined;
      onValue?.(value);
      this.#change({ held: { key, stamp, value }, reading: undefined });
      return { value };
    } catch (cause) {
      if (counts()) this.#change({ failure: { stamp, cause }, reading: undefined });
      return undefined;
    }
  }

  #change(change: Partial<AdmissionReading<Value>>): void {
    this.#state.publish({ ...this.getSnapshot(), ...change });
  }
}
