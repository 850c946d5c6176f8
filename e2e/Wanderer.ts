import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "playwright-core";
import type { Phone } from "./app";

/** Something on the screen that a person can press, hold or write into. */
interface Thing {
  readonly kind: "press" | "hold" | "write";
  readonly name: string;
  readonly x: number;
  readonly y: number;
}

const TEXTS = [
  "hello",
  "  ",
  "Grüße 👍🏽 مرحبا 你好",
  "a".repeat(300),
  "https://example.org/x?y=1",
  "42",
];
/** What ends the walk, or takes away what there is to see, comes last. */
const FINAL = /log ?out|sign ?out|delete|clear|remove|leave|dismiss|block|reject|change server/i;
const PAUSE_MS = 120;
/** A step takes a second or two; a page that is busy for this long has frozen. */
const LONGEST_STEP_MS = 25_000;
/** So many steps back lead out of every page. */
const MOST_BACKS = 12;
const PICTURE = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);

/** A person without a plan: presses and fills whatever is there, and comes back from everywhere. */
export class Wanderer {
  readonly #phone: Phone;
  readonly #random: () => number;
  readonly #tried = new Set<string>();
  readonly #steps: string[] = [];
  #backs = 0;

  constructor(phone: Phone, seed: number) {
    this.#phone = phone;
    this.#random = randomFrom(seed);
    const { page } = phone;
    page.on("filechooser", (chooser) => {
      const file = { name: "dot.png", mimeType: "image/png", buffer: PICTURE };
      // The page may be gone again.
      chooser.setFiles(file).catch(() => {});
    });
    page.context().on("page", (other) => other.close().catch(() => {}));
  }

  /** The places that were seen. */
  readonly places = new Set<string>();

  /** Fails with the way that led to a fault. */
  async walk(milliseconds: number): Promise<void> {
    const start = Date.now();
    const passed = () => (Date.now() - start) / milliseconds;
    while (passed() < 1) {
      try {
        await Promise.race([this.#step(passed() > 0.8), silence()]);
      } catch (failure) {
        throw new Error(`${failure}\nThe way there:\n${this.#steps.slice(-25).join("\n")}`);
      }
    }
  }

  async #step(isLate: boolean): Promise<void> {
    const { page } = this.#phone;
    const { place, atRoot, things } = await this.#look();
    this.places.add(place);
    if (atRoot) this.#backs = 0;
    const keyOf = ({ kind, name }: Thing) => `${place} ${kind} ${name}`;
    const fresh = things.filter(
      (thing) => !this.#tried.has(keyOf(thing)) && (isLate || !FINAL.test(thing.name)),
    );
    const thing = fresh[Math.floor(this.#random() * fresh.length)];
    if (thing) {
      this.#tried.add(keyOf(thing));
      this.#steps.push(`${place}: ${thing.kind} "${thing.name}"`);
      await this.#use(thing);
    } else if (atRoot) {
      // All was tried from here: the ways on lead through what was pressed before.
      const again = things.filter(({ name }) => !FINAL.test(name));
      const next = again[Math.floor(this.#random() * again.length)];
      if (next) await this.#use(next);
      this.#steps.push(`${place}: again "${next?.name}"`);
    } else {
      this.#backs += 1;
      if (this.#backs > MOST_BACKS) throw new Error(`"${place}" can't be left.`);
      this.#steps.push(`${place}: back`);
      await page.keyboard.press("Escape");
      await page.waitForTimeout(250);
    }
    await page.waitForTimeout(PAUSE_MS);
    this.#checkErrors();
  }

  async #use({ kind, x, y }: Thing): Promise<void> {
    const { mouse, keyboard } = this.#phone.page;
    if (kind === "hold") {
      await mouse.move(x, y);
      await mouse.down();
      await this.#phone.page.waitForTimeout(600);
      await mouse.up();
      return;
    }
    await mouse.click(x, y);
    if (kind === "write") {
      await keyboard.insertText(TEXTS[Math.floor(this.#random() * TEXTS.length)] ?? "");
    }
  }

  #checkErrors(): void {
    const errors = this.#phone.errors.filter((text) => !text.startsWith("Failed to load resource"));
    if (errors.length > 0) throw new Error(`The page reports: ${errors.join("\n")}`);
  }

  /** Waits for a page that is still coming in; one that stays empty is a fault. */
  async #look(): Promise<Surroundings> {
    for (let tries = 0; tries < 40; tries += 1) {
      const seen = await lookAround(this.#phone.page);
      if (seen.things.length > 0) return seen;
      this.#checkErrors();
      await this.#phone.page.waitForTimeout(100);
    }
    throw new Error("The screen stays empty.");
  }
}

async function silence(): Promise<never> {
  await wait(LONGEST_STEP_MS, undefined, { ref: false });
  throw new Error("The page does not answer.");
}

interface Surroundings {
  /** Names the page, or the dialog over it. */
  readonly place: string;
  /** No page lies over the first one: its tabs are there, or nobody is signed in. */
  readonly atRoot: boolean;
  readonly things: Thing[];
}

function lookAround(page: Page): Promise<Surroundings> {
  return page.evaluate(() => {
    const isSeen = (element: Element) => {
      const { left, top, width, height } = element.getBoundingClientRect();
      const [x, y] = [left + width / 2, top + height / 2];
      if (width < 2 || height < 2) return undefined;
      const front = document.elementFromPoint(x, y);
      const isFront = front !== null && (element.contains(front) || front.contains(element));
      return isFront ? { x, y } : undefined;
    };
    const nameOf = (element: Element) =>
      (element.getAttribute("aria-label") || element.textContent || "")
        .replace(/\s+/g, " ")
        .replace(/\d+/g, "#")
        .slice(0, 60);
    const seen = (selector: string) =>
      [...document.querySelectorAll(selector)].flatMap((element) => {
        const at = isSeen(element);
        return at ? [{ element, name: nameOf(element), ...at }] : [];
      });
    const isOff = (element: Element) =>
      element.getAttribute("aria-disabled") === "true" || (element as HTMLInputElement).disabled;

    const pressed =
      "button, a[href], [role=button], [role=tab], [role=switch], [role=checkbox], [role=radio], " +
      "[role=menuitem], [role=link], [role=slider]";
    const things = [
      ...seen(pressed).map((thing) => ({ ...thing, kind: "press" as const })),
      ...seen("[role=group]").map((thing) => ({ ...thing, kind: "hold" as const })),
      ...seen("input:not([type=file]), textarea").map((thing) => ({
        ...thing,
        kind: "write" as const,
      })),
    ]
      .filter(({ element }) => !isOff(element))
      .map(({ kind, name, x, y }) => ({ kind, name, x, y }));
    const title = [...seen("[role=dialog]"), ...seen("[role=heading], h1, h2")][0];
    const isSignedIn = document.querySelectorAll("[role=tablist] [role=tab]").length > 2;
    const atRoot = !isSignedIn || seen("[role=tab]").length > 2;
    return { place: title?.name.slice(0, 30) ?? "", atRoot, things };
  });
}

/** The same numbers for the same seed. */
function randomFrom(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296;
  };
}
