const screen = { width: 1170, height: 2532, scale: 3, fontScale: 1, densityDpi: 480 };
/** Nothing is laid out: whatever the app measures is a row of the screen. */
const ROW = [0, 0, 390, 60] as const;
/** What the bars of the system cover. */
const EDGES = {
  insets: { top: 24, right: 0, bottom: 48, left: 0 },
  frame: { x: 0, y: 0, width: 390, height: 844 },
};

/**
 * React Native's modules, as far as the app waits for an answer of theirs; all their other functions do nothing.
 * `report` hears of the errors that the app would show.
 */
export function reactModules(report: (message: string) => void): Record<string, object> {
  return {
    AccessibilityInfo: {
      isReduceMotionEnabled: (answer: (on: boolean) => void) => answer(true),
      isTouchExplorationEnabled: (answer: (on: boolean) => void) => answer(false),
    },
    AppState: {
      getConstants: () => ({ initialAppState: "active" }),
      getCurrentAppState: (answer: (state: object) => void) => answer({ app_state: "active" }),
    },
    Appearance: { getColorScheme: () => "light" },
    BlobModule: {},
    DeviceEventManager: {},
    DeviceInfo: {
      getConstants: () => ({
        Dimensions: { windowPhysicalPixels: screen, screenPhysicalPixels: screen },
        isEdgeToEdge: true,
      }),
    },
    ExceptionsManager: {
      reportException: ({ message }: { message: string }) => report(message),
    },
    FileReaderModule: {},
    I18nManager: { getConstants: () => ({ isRTL: false }) },
    ImageLoader: {},
    IntentAndroid: { openSettings: async () => true, sendIntent: async () => null },
    KeyboardObserver: {},
    ModalManager: {},
    NativeAnimatedModule: {},
    NativeDOMCxx: {
      linkRootNode: (tag: number, handle: object) => ({ tag, handle, props: {}, children: [] }),
      getBoundingClientRect: () => ROW,
      measure: (_: unknown, answer: (...sizes: number[]) => void) => answer(...ROW, 0, 0),
      measureInWindow: (_: unknown, answer: (...sizes: number[]) => void) => answer(...ROW),
      measureLayout: (...given: [unknown, unknown, unknown, (...sizes: number[]) => void]) =>
        given[3](...ROW),
    },
    NativeIdleCallbacksCxx: {
      requestIdleCallback: (work: (deadline: object) => void) =>
        setTimeout(() => work({ didTimeout: false, timeRemaining: () => 10 }), 0),
    },
    NativeMicrotasksCxx: { queueMicrotask },
    NativePerformanceCxx: { now: () => performance.now() },
    NativeReactNativeFeatureFlagsCxx: {},
    PlatformConstants: {
      getConstants: () => ({
        reactNativeVersion: { major: 0, minor: 86, patch: 3 },
        Version: 35,
        Manufacturer: "Any",
        Brand: "Any",
      }),
    },
    RNCSafeAreaContext: { getConstants: () => ({ initialWindowMetrics: EDGES }) },
    RNGestureHandlerModule: {},
    ReanimatedModule: {},
    SourceCode: { getConstants: () => ({ scriptURL: "assets://index.android.bundle" }) },
    StatusBarManager: { getConstants: () => ({ HEIGHT: 24 }) },
    Vibration: {},
    WorkletsModule: {},
  };
}
