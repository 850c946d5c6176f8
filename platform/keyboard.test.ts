import { expect, test, vi } from "vitest";

const phone = vi.hoisted(() => ({
  bar: undefined as number | undefined,
  keyboard: { height: 300, screenY: 500 },
}));
vi.mock("react-native", () => ({
  Dimensions: { get: () => ({ height: 848 }) },
  Keyboard: { isVisible: () => true, metrics: () => phone.keyboard },
}));
vi.mock("react-native-safe-area-context", () => ({
  get initialWindowMetrics() {
    return phone.bar === undefined ? null : { insets: { bottom: phone.bar } };
  },
}));

test("the keyboard covers the system's bar too, also when the app did not know of it", async () => {
  const { keyboard } = await import("./keyboard");
  expect(keyboard.height()).toBe(348);
  phone.bar = 48;
  expect(keyboard.height()).toBe(348);
  // The app has the lower half of the screen.
  phone.keyboard.screenY = 1348;
  expect(keyboard.height()).toBe(348);
});
