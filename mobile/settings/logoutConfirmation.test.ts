import { expect, it, vi } from "vitest";
import { createLogoutConfirmation, type LogoutConfirmation } from "./logoutConfirmation";

type Step = keyof LogoutConfirmation | "change";

it.each<[string, Step[], number]>([
  ["logs out after both answers", ["advance", "confirm"], 1],
  ["logs out once", ["advance", "confirm", "confirm", "cancel", "advance", "confirm"], 1],
  ["needs the first answer", ["confirm"], 0],
  ["stays when the first question is cancelled", ["cancel", "advance", "confirm"], 0],
  ["stays when the second one is", ["advance", "cancel", "confirm"], 0],
  ["stays when the login changed before the first answer", ["change", "advance", "confirm"], 0],
  ["stays when it changed before the second one", ["advance", "change", "confirm"], 0],
])("%s", (_, steps, times) => {
  let isCurrent = true;
  const logout = vi.fn();
  const request = createLogoutConfirmation(() => isCurrent, logout);
  for (const step of steps) {
    if (step === "change") isCurrent = false;
    else request[step]();
  }
  expect(logout).toHaveBeenCalledTimes(times);
});
