import { randomUUID } from "node:crypto";
import { mkdir, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { vi } from "vitest";
import { installAnimations } from "./animations";
import { expoFetch, type SharedObject } from "./expoFetch";
import { expoModules } from "./expoModules";
import { nativeModules } from "./nativeSources";
import { PhoneEngine } from "./phoneEngine";
import { reactModules } from "./reactModules";
import { ViewTree } from "./ViewTree";

interface ExpoGlobal {
  readonly SharedObject: SharedObject;
  readonly EventEmitter: new () => object;
  readonly modules: Record<string, object>;
}

const PATIENCE = { timeout: 15_000 };
const nothing = () => undefined;

/** The app's Android script, over a stand-in for all that is native. */
export class TestPhone {
  /** What the app has reported as an error. */
  readonly faults: string[] = [];
  /** Files in the folder that the person chose, by their address. */
  readonly saved = new Map<string, Buffer>();
  /** The files that other apps were handed. */
  readonly shared: string[] = [];
  readonly #views = new ViewTree();
  readonly #engine = new PhoneEngine();
  readonly #callable = new Map<string, () => unknown>();
  readonly #folder: string;

  private constructor(folder: string) {
    this.#folder = folder;
  }

  static async start(script: string): Promise<TestPhone> {
    const folder = await mkdtemp(join(tmpdir(), "pelio-phone-"));
    await Promise.all(["files", "cache"].map((name) => mkdir(join(folder, name))));
    const phone = new TestPhone(folder);
    phone.#install();
    phone.#engine.run(script, "android.js");
    const registry = phone.#module<{ runApplication(name: string, start: object): void }>(
      "AppRegistry",
    );
    registry.runApplication("main", { rootTag: 1, initialProps: {}, fabric: true });
    return phone;
  }

  async end(): Promise<void> {
    await rm(this.#folder, { recursive: true, force: true });
  }

  /** All that can be read on the page in front. */
  get texts(): string[] {
    return this.#views.texts;
  }

  /** Waits for what is to be pressed, and presses it as a screen reader does. */
  press(name: string | RegExp): Promise<void> {
    return vi.waitFor(() => this.#views.press(name), PATIENCE);
  }

  type(field: string, text: string): Promise<void> {
    return vi.waitFor(() => this.#views.type(field, text), PATIENCE);
  }

  /** The app goes to the back while the person does something elsewhere. */
  readonly leaveFor = async (errandMs = 100): Promise<void> => {
    this.#emit("appStateDidChange", { app_state: "background" });
    await new Promise((resolve) => setTimeout(resolve, errandMs));
    this.#emit("appStateDidChange", { app_state: "active" });
  };

  readonly #emit = (event: string, value: unknown): void => {
    this.#module<{ emit(event: string, value: unknown): void }>("RCTDeviceEventEmitter").emit(
      event,
      value,
    );
  };

  /** A part of React Native that the native side calls. */
  #module<Module>(name: string): Module {
    const load = this.#callable.get(name);
    if (!load) throw new Error(`The app has no ${name}`);
    return load() as Module;
  }

  #install(): void {
    const { globals } = this.#engine;
    const react = reactModules(this.#emit, (message) => this.faults.push(message));
    Object.assign(globals, {
      RN$Bridgeless: true,
      RN$LegacyInterop_UIManager_getConstants: () => ({}),
      RN$LegacyInterop_UIManager_getConstantsForViewManager: () => ({}),
      RN$registerCallableModule: (name: string, load: () => unknown) =>
        this.#callable.set(name, load),
      nativeModuleProxy: {},
      nativeFabricUIManager: this.#views.manager,
      __turboModuleProxy: (name: string) =>
        react[name] &&
        new Proxy(this.#engine.lend(react[name]), {
          get: (module, member) => Reflect.get(module, member) ?? nothing,
        }),
    });
    installAnimations(this.#engine);
    this.#engine.run(EXPO_GLOBAL);
    const expo = globals["expo"] as ExpoGlobal;
    this.#installExpo(Object.assign(expo, { uuidv4: randomUUID }));
  }

  /** A function that a package's native side lacks is missing here too; those that nobody wrote do nothing. */
  #installExpo(expo: ExpoGlobal): void {
    const outside = { saved: this.saved, shared: this.shared, visit: this.leaveFor };
    const written: Record<string, object> = expoModules(this.#folder, outside);
    for (const [name, { functions, classes }] of nativeModules()) {
      expo.modules[name] = Object.assign(
        new expo.EventEmitter(),
        Object.fromEntries(functions.map((it) => [it, nothing])),
        Object.fromEntries(classes.map((it) => [it, class extends expo.SharedObject {}])),
        this.#engine.lend(written[name] ?? {}),
      );
    }
    Object.assign(expo.modules["ExpoFetchModule"] ?? {}, expoFetch(expo.SharedObject));
  }
}

const EXPO_GLOBAL = `{
  class EventEmitter {
    #listeners = new Map();
    addListener(event, listener) {
      const listeners = this.#listeners.get(event) ?? new Set();
      this.#listeners.set(event, listeners.add(listener));
      return { remove: () => void listeners.delete(listener) };
    }
    removeListeners() {}
    emit(event, ...values) {
      for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(...values);
    }
  }
  class SharedObject extends EventEmitter {
    release() {}
  }
  globalThis.expo = {
    modules: {},
    EventEmitter,
    SharedObject,
    NativeModule: EventEmitter,
    SharedRef: SharedObject,
    getViewConfig: () => ({ validAttributes: {}, directEventTypes: {} }),
  };
}`;
