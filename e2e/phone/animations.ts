import type { PhoneEngine } from "./phoneEngine";

/**
 * Animations run on a thread of their own, on which nothing happens here: a shared value is a plain one, and an
 * animation is at its end at once.
 */
export function installAnimations(engine: PhoneEngine): void {
  engine.run(`{
    // What would go to that thread is wrapped, layer by layer.
    const plain = (given) => {
      if (given?.__serializableRef) return given.plain;
      if (Array.isArray(given)) return given.map(plain);
      if (typeof given !== "object" || given === null) return given;
      return Object.fromEntries(Object.entries(given).map(([name, value]) => [name, plain(value)]));
    };
    const wrap = (given) => ({ __serializableRef: true, plain: plain(given) });
    const thread = {
      createShareable: (_runtime, initial) => initial,
      getSettledUpdates: () => [],
    };
    const other = new Proxy(thread, {
      get: (known, name) => known[name] ?? (name.startsWith("createSerializable") ? wrap : () => {}),
    });
    globalThis.__workletsModuleProxy = other;
    globalThis.__reanimatedModuleProxy = other;
    globalThis.UpdatePropsManager = { update() {} };

    class SharedValue {
      #value;
      _isReanimatedSharedValue = true;
      /** What the native side makes, nobody takes apart. */
      REANIMATED_MAGIC_KEY = true;
      constructor(value) {
        this.#value = value;
      }
      get value() {
        return this.#value;
      }
      set value(given) {
        const animation = given?.__isAnimationDefinition ? given() : undefined;
        this.#value = animation ? (animation.toValue ?? animation.current) : given;
        animation?.callback?.(true);
      }
      get = () => this.value;
      set = (given) => {
        this.value = typeof given === "function" && !given.__isAnimationDefinition ? given(this.value) : given;
      };
      modify = (change) => {
        this.value = change(this.value);
      };
    }
    // The app's own script would set it.
    Object.defineProperty(globalThis, "__shareableGuestUnpacker", {
      get: () => (_runtime, initial) => new SharedValue(initial.plain),
      set: () => {},
    });

    // What the app calls on that thread has to be made for it: a phone would end the app there.
    Object.defineProperty(Function.prototype, "__initData", {
      set(value) {
        Object.defineProperty(this, "__initData", { value, writable: true, enumerable: true });
        const isForeign = (used) => typeof used === "function" && !used.__workletHash;
        // Packages ask first where they run.
        const isCalled = (name) =>
          !/^function \\w*reactNative/.test(value.code) &&
          new RegExp("[^.\\\\w$]" + name + "\\\\(").test(value.code);
        for (const [name, used] of Object.entries(this.__closure)) {
          const options = isForeign(used?.easing) && name + ".easing";
          const foreign = options || (isForeign(used) && isCalled(name) && name);
          if (foreign) throw new Error(foreign + " runs with an animation and is no worklet");
        }
      },
    });
  }`);
}
