import vm from "node:vm";

export type Call = (this: unknown, ...given: unknown[]) => unknown;
export type Lend = (call: Call) => Call;

/** Runs scripts with what the engine of a phone offers, and with nothing of Node. */
export class PhoneEngine {
  readonly globals: Record<string, unknown>;
  readonly #translate: Lend;
  #isOver = false;

  /** `timers` are the functions for them, and `time` what the phone's clock shows. */
  constructor(timers: object, time: () => number) {
    const methods = ["assert", "debug", "error", "info", "log", "warn"];
    this.globals = {
      // React Native hears of errors by itself.
      console: Object.fromEntries(methods.map((name) => [name, () => undefined])),
      ...timers,
      setImmediate,
      clearImmediate,
      queueMicrotask,
      nativePerformanceNow: () => performance.now(),
      // By this the app knows that promises are the engine's own.
      HermesInternal: { hasPromise: () => true },
      // Bytes go to and fro.
      ArrayBuffer,
      Uint8Array,
      TextEncoder,
      btoa,
    };
    this.globals["global"] = this.globals;
    vm.createContext(this.globals);
    this.run(REMOVE_WHAT_PHONES_LACK);
    (this.run(SET_CLOCK) as (time: () => number) => void)(time);
    this.#translate = this.run(TRANSLATE) as Lend;
  }

  run(source: string, name = "phone"): unknown {
    return vm.runInContext(source, this.globals, { filename: name });
  }

  /** Scripts can't be ended: from now on nothing answers them. */
  stop(): void {
    this.#isOver = true;
  }

  /** Makes a function of this side one that the scripts can call: what it throws is an error to them too. */
  readonly lend: Lend = (call) => {
    const isOver = () => this.#isOver;
    return this.#translate(function (...given) {
      return isOver() ? new Promise(() => undefined) : call.apply(this, given);
    });
  };
}

const TRANSLATE = `(call) => {
  const translated = (failure) => Object.assign(new Error(failure?.message), { code: failure?.code });
  return function (...given) {
    try {
      const answer = call.apply(this, given);
      if (typeof answer?.then !== "function") return answer;
      return new Promise((resolve, reject) =>
        answer.then(resolve, (failure) => reject(translated(failure))),
      );
    } catch (failure) {
      throw translated(failure);
    }
  };
}`;

const SET_CLOCK = `(time) => {
  Date.now = time;
  const construct = (date, given, newTarget) =>
    Reflect.construct(date, given.length > 0 ? given : [time()], newTarget);
  globalThis.Date = new Proxy(Date, { construct });
}`;

/** The lint rule phoneEngine.grit keeps them out of the app's own code; this does so for the packages in it. */
const REMOVE_WHAT_PHONES_LACK = `{
  const remove = (owner, ...names) => names.forEach((name) => delete owner[name]);
  remove(Array.prototype, "toSorted", "toReversed", "toSpliced");
  remove(Array, "fromAsync");
  remove(Object, "groupBy");
  remove(Map, "groupBy");
  const iterator = Object.getPrototypeOf(Object.getPrototypeOf([].values()));
  remove(iterator, "drop", "every", "filter", "find", "flatMap", "forEach", "map", "reduce", "some", "take", "toArray");
  const known = ["Collator", "DateTimeFormat", "NumberFormat"];
  remove(Intl, ...Object.getOwnPropertyNames(Intl).filter((name) => !known.includes(name)));
}`;
