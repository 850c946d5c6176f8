import type { Page } from "playwright-core";

/**
 * What an iPhone's browser does otherwise than Chromium, as far as the app has to heed it. Call it before the app is
 * loaded.
 * - A player plays once it was told to within a second after a press, and loads nothing but its length before it plays.
 *   It plays no WebM, as before iOS 17.4.
 * - The keyboard of 300 points lies over the page, which moves up with a field at its foot until something scrolls it
 *   back. `innerHeight` is that of what can be seen.
 * - There are no notifications.
 */
export const addIphoneRules = (page: Page): Promise<unknown> =>
  page.addInitScript(() => {
    Reflect.deleteProperty(window, "Notification");

    let pressedAt = Number.NEGATIVE_INFINITY;
    for (const press of ["keydown", "pointerup", "touchend", "click"]) {
      addEventListener(press, () => (pressedAt = performance.now()), true);
    }
    const allowed = new WeakSet<HTMLMediaElement>();
    const told = new WeakSet<HTMLMediaElement>();
    const player = HTMLMediaElement.prototype;
    const { play, canPlayType } = player;
    player.canPlayType = function (this: HTMLMediaElement, type) {
      return type.includes("webm") ? "" : canPlayType.call(this, type);
    };
    player.play = function (this: HTMLMediaElement) {
      if (performance.now() - pressedAt < 1000) allowed.add(this);
      if (!allowed.has(this) && !this.muted) {
        return Promise.reject(new DOMException("Nobody has pressed", "NotAllowedError"));
      }
      if (this.src) told.add(this);
      return play.call(this);
    };
    const loaded = Object.getOwnPropertyDescriptor(player, "readyState")?.get;
    Object.defineProperty(player, "readyState", {
      get(this: HTMLMediaElement) {
        const state = loaded?.call(this);
        return told.has(this) ? state : Math.min(state, HTMLMediaElement.HAVE_METADATA);
      },
    });

    const view = window.visualViewport as VisualViewport;
    let covered = 0;
    let movedUp = 0;
    const height = { get: () => document.documentElement.clientHeight - covered };
    Object.defineProperty(view, "height", height);
    Object.defineProperty(window, "innerHeight", height);
    Object.defineProperty(view, "offsetTop", { get: () => movedUp });
    const move = (keyboard: number, up: number) => {
      covered = keyboard;
      movedUp = up;
      view.dispatchEvent(new Event("resize"));
      view.dispatchEvent(new Event("scroll"));
    };
    window.scrollTo = () => move(covered, 0);
    // The keyboard comes and goes a moment after the focus.
    const follow = () =>
      setTimeout(() => {
        const field = document.activeElement;
        if (!field?.matches("textarea, input")) {
          move(0, 0);
          return;
        }
        const hidden = field.getBoundingClientRect().bottom - (height.get() + covered - 300);
        move(300, Math.min(300, Math.max(0, hidden)));
      }, 250);
    addEventListener("focusin", follow);
    addEventListener("focusout", follow);
  });
