import { randomUUID } from "node:crypto";
import { installAnimations } from "./animations";
import { BackgroundService } from "./BackgroundService";
import type { SharedObject } from "./expoFetch";
import { complete } from "./nativeCalls";
import { nativeModules } from "./nativeSources";
import type { PhoneClock } from "./PhoneClock";
import { PhoneLine } from "./PhoneLine";
import type { PhoneNotifications, Tap } from "./PhoneNotifications";
import { phoneRequests } from "./PhoneRequests";
import { PhoneEngine } from "./phoneEngine";
import { PhoneTimers } from "./phoneTimers";
import { reactModules } from "./reactModules";
import { ViewTree } from "./ViewTree";

interface ExpoModule {
  emit(event: string, value: unknown): void;
}

interface ExpoGlobal {
  readonly SharedObject: SharedObject;
  readonly EventEmitter: new () => ExpoModule;
  readonly modules: Record<string, ExpoModule>;
}

interface AppRegistry {
  runApplication(name: string, start: object): void;
  startHeadlessTask(id: number, name: string, data: object): void;
}

/** What outlives the app. */
export interface Surroundings {
  readonly clock: PhoneClock;
  readonly notifications: PhoneNotifications;
  readonly modules: Readonly<Record<string, object>>;
  /** Those of its modules that bring classes. */
  readonly classes: (parent: SharedObject) => Readonly<Record<string, object>>;
  /** Hears of the errors that the app would show. */
  readonly report: (message: string) => void;
}

const nothing = () => undefined;

/** The app's Android script from its start to its end, over a stand-in for all that is native. */
export class RunningApp {
  readonly views = new ViewTree();
  readonly service: BackgroundService;
  readonly #line: PhoneLine;
  readonly #timers: PhoneTimers;
  readonly #engine: PhoneEngine;
  readonly #callable = new Map<string, () => unknown>();
  readonly #tasks = new Set<number>();
  #lastTask = 0;
  #isInFront = true;
  #isOver = false;

  /** `tap`: the one that started it. */
  constructor(script: string, surroundings: Surroundings, tap: Tap | undefined) {
    const { clock } = surroundings;
    this.#line = new PhoneLine((event, value) => this.#emit(event, value), clock);
    this.#timers = new PhoneTimers(clock, () => this.#isInFront || this.#tasks.size > 0);
    this.#engine = new PhoneEngine(this.#timers.globals, () => clock.time);
    this.service = new BackgroundService({
      clock,
      startTask: (name) => this.#startTask(name),
      mayNotify: surroundings.notifications.permission.isGranted,
      emit: (event, value) => this.#emit(event, value),
    });
    this.#installReact(surroundings);
    installAnimations(this.#engine);
    this.#installExpo(surroundings, tap);
    this.#engine.run(script, "android.js");
    const start = { rootTag: 1, initialProps: {}, fabric: true };
    this.#module<AppRegistry>("AppRegistry").runApplication("main", start);
  }

  turn(isInFront: boolean): void {
    this.#isInFront = isInFront;
    this.#emit("appStateDidChange", { app_state: isInFront ? "active" : "background" });
    if (!isInFront) this.service.lookAfter();
  }

  animate(wanted: boolean): void {
    this.#emit("reduceMotionDidChange", !wanted);
  }

  changeNetwork(): void {
    this.service.tellOfNetwork(false);
    this.#line.break();
    this.service.tellOfNetwork(true);
  }

  silenceLine(): void {
    this.#line.silence();
  }

  holdLine(): () => void {
    return this.#line.hold();
  }

  end(): void {
    this.#isOver = true;
    this.service.end();
    this.#engine.stop();
    this.#timers.stop();
    this.#line.break();
  }

  #emit(event: string, value: unknown): void {
    if (this.#isOver) return;
    this.#module<ExpoModule>("RCTDeviceEventEmitter").emit(event, value);
  }

  /** A part of React Native that the native side calls. */
  #module<Module>(name: string): Module {
    const load = this.#callable.get(name);
    if (!load) throw new Error(`The app has no ${name}`);
    return load() as Module;
  }

  #startTask(name: string): () => void {
    this.#lastTask += 1;
    const task = this.#lastTask;
    this.#tasks.add(task);
    this.#module<AppRegistry>("AppRegistry").startHeadlessTask(task, name, {});
    return () => void this.#tasks.delete(task);
  }

  #installReact({ notifications, report }: Surroundings): void {
    const react: Record<string, object> = {
      ...reactModules(report),
      HeadlessJsTaskSupport: { notifyTaskFinished: (task: number) => this.#tasks.delete(task) },
      PermissionsAndroid: {
        shouldShowRequestPermissionRationale: async () => notifications.permission.isRefused(),
      },
      Networking: phoneRequests((event, value) => this.#emit(event, value)),
      WebSocketModule: this.#line.module,
    };
    Object.assign(this.#engine.globals, {
      RN$Bridgeless: true,
      RN$LegacyInterop_UIManager_getConstants: () => ({}),
      RN$LegacyInterop_UIManager_getConstantsForViewManager: () => ({}),
      RN$registerCallableModule: (name: string, load: () => unknown) =>
        this.#callable.set(name, load),
      nativeModuleProxy: {},
      nativeFabricUIManager: this.views.manager,
      __turboModuleProxy: (name: string) =>
        react[name] &&
        new Proxy(react[name], {
          get: (module, member) => this.#engine.lend(Reflect.get(module, member) ?? nothing),
        }),
    });
  }

  /** A function that a package's native side lacks is missing here too; those that nobody wrote do nothing. */
  #installExpo({ notifications, modules, classes, report }: Surroundings, tap?: Tap): void {
    this.#engine.run(EXPO_GLOBAL);
    const expo = this.#engine.globals["expo"] as ExpoGlobal;
    Object.assign(expo, { uuidv4: randomUUID });
    const app = {
      isInFront: () => this.#isInFront,
      turn: (isInFront: boolean) => this.turn(isInFront),
      tell: (module: string, event: string, value: object) =>
        expo.modules[module]?.emit(event, value),
    };
    const written: Record<string, object> = {
      ...modules,
      ...classes(expo.SharedObject),
      ...notifications.modules(app, tap),
      VelmarBackgroundOnline: this.service.module,
    };
    for (const [name, module] of nativeModules()) {
      const isThere = ([member, value]: [string, unknown]) =>
        typeof value !== "function" || module.functions.has(member) || module.classes.has(member);
      const members = Object.entries(written[name] ?? {}).filter(isThere);
      expo.modules[name] = Object.assign(
        new expo.EventEmitter(),
        { __expo_module_name__: name },
        Object.fromEntries(members),
      );
      const tell = (fault: string) => report(`${name}.${fault}`);
      complete(expo.modules[name], module, expo.SharedObject, this.#engine.lend, tell);
    }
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
    removeListener(event, listener) {
      this.#listeners.get(event)?.delete(listener);
    }
    removeAllListeners(event) {
      this.#listeners.delete(event);
    }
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
