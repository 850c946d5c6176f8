import type { Page } from "playwright-core";
import { expect } from "vitest";

/** What the browser shows. */
export async function shown(page: Page): Promise<string[]> {
  return page.evaluate(async () => {
    const worker = await navigator.serviceWorker.getRegistration("/");
    // The app takes this lock too: listed while it is being shown, a notification may be lost.
    const list = () => worker?.getNotifications() ?? [];
    const notifications: Notification[] = await navigator.locks.request("notifications", list);
    return notifications.map(({ title, body }) => `${title}: ${body}`);
  });
}

export const untilShown = (page: Page, texts: string[]) =>
  expect
    .poll(async () => (await shown(page)).sort(), { timeout: 15_000 })
    .toEqual([...texts].sort());

/** Another tab in front of the app, or the app in front again. */
export async function turnTo(page: Page, state: "hidden" | "visible"): Promise<void> {
  await page.evaluate((value) => {
    Object.defineProperty(document, "visibilityState", { value, configurable: true });
    document.dispatchEvent(new Event("visibilitychange"));
  }, state);
}

/** A press on the notification, as the browser would report it. */
export async function tap(page: Page, text: string): Promise<void> {
  const [worker] = page.context().serviceWorkers();
  await worker?.evaluate(async (body) => {
    const scope = self as unknown as ServiceWorkerGlobalScopeLike;
    const shown = await scope.registration.getNotifications();
    const notification = shown.find((one) => one.body === body);
    scope.dispatchEvent(new scope.NotificationEvent("notificationclick", { notification }));
  }, text);
}

interface ServiceWorkerGlobalScopeLike extends EventTarget {
  readonly registration: ServiceWorkerRegistration;
  readonly NotificationEvent: new (type: string, init: object) => Event;
}
