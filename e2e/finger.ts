import type { CDPSession, Locator, Page } from "playwright-core";
import { settled } from "./settled";

/** One finger on the screen, for what a mouse can't show: holding, sliding and letting go. */
export class Finger {
  readonly #browser: CDPSession;
  #at = { x: 0, y: 0 };

  private constructor(browser: CDPSession) {
    this.#browser = browser;
  }

  static async on(page: Page): Promise<Finger> {
    return new Finger(await page.context().newCDPSession(page));
  }

  /** At a share of its width. */
  async press(target: Locator, share = 0.5): Promise<void> {
    await this.#find(target, share);
    await this.#touch("touchStart");
  }

  /** In one place and as quickly as people do, though all but the first tap wait until `next` has come up. */
  async tapQuickly(target: Locator, next: Locator, times = 2): Promise<void> {
    await this.#find(target, 0.5);
    const at = Date.now() / 1000;
    for (let tap = 0; tap < times; tap += 1) {
      await this.#touch("touchStart", at + tap * 0.2);
      await this.#touch("touchEnd", at + tap * 0.2 + 0.05);
      await next.waitFor();
    }
  }

  async slide(x: number, y: number): Promise<void> {
    for (let step = 0; step < 4; step += 1) {
      this.#at = { x: this.#at.x + x / 4, y: this.#at.y + y / 4 };
      await this.#touch("touchMove");
    }
  }

  async lift(): Promise<void> {
    await this.#touch("touchEnd");
  }

  async #find(target: Locator, share: number): Promise<void> {
    // The page may still slide in.
    const box = await settled(() => target.boundingBox());
    if (!box) throw new Error("There is nothing to press");
    this.#at = { x: box.x + box.width * share, y: box.y + box.height / 2 };
  }

  async #touch(type: "touchStart" | "touchMove" | "touchEnd", second?: number): Promise<void> {
    const touchPoints = type === "touchEnd" ? [] : [this.#at];
    await this.#browser.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp: second });
  }
}
