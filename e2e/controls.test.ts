import type { Page } from "playwright-core";
import { describe, expect, it } from "vitest";
import { seriousFaults } from "./accessibility";
import { screenshot } from "./app";
import { withGallery } from "./gallery";
import { settled } from "./settled";

const gallery = withGallery();

const looks = [
  { theme: "light", language: "zh-CN", width: 390, height: 844 },
  { theme: "dark", language: "en", width: 390, height: 844 },
  { theme: "light", language: "ar", width: 1280, height: 800 },
] as const;
const pages = ["rows", "form", "icons", "tabs", "chat", "notice", "failure", "prompt"];

it.each(looks)("shows no faults in $theme, $language, $width wide", async (look) => {
  const wallpaper = look.theme === "dark" ? "cosmos-odyssey" : "botanical-garden";
  const { page, errors } = await gallery.open("", { ...look, wallpaper });
  for (const name of pages) {
    await page.evaluate(`location.hash = "${name}"`);
    // Notices and questions come with a short animation.
    await page.waitForTimeout(800);
    await screenshot(page, `controls ${name} ${look.theme} ${look.language} ${look.width}`);
    const width = await page.evaluate("document.documentElement.scrollWidth");
    const faults = [...errors, ...(await seriousFaults(page))];
    expect({ name, width, faults }).toEqual({ name, width: look.width, faults: [] });
  }
});

/** A finger that moves up and down on the page. */
async function finger(page: Page, x: number): Promise<(type: string, y?: number) => Promise<void>> {
  const touches = await page.context().newCDPSession(page);
  return async (type, y) => {
    const touchPoints = y === undefined ? [] : [{ x, y }];
    await touches.send("Input.dispatchTouchEvent", { type, touchPoints } as never);
  };
}

describe("a row", () => {
  it("shows two lines of what somebody wrote, also on a narrow phone", async () => {
    for (const width of [360, 390]) {
      const { page } = await gallery.open("rows", { language: "en", width });
      const text = page.getByText(/^The bus leaves at seven/);
      const size = await text.evaluate((node) => getComputedStyle(node).fontSize);
      expect([width, (await text.boundingBox())?.height, size]).toEqual([width, 40, "14px"]);
    }
  });
});

describe("a switch", () => {
  it("turns by a tap, a drag and the space bar, and stays while it is busy", async () => {
    const { page } = await gallery.open("rows", { language: "en" });
    const sound = page.getByRole("switch", { name: "声音" });
    const isOn = () => sound.getAttribute("aria-checked");
    await sound.click();
    await expect.poll(isOn).toBe("false");

    const box = (await sound.boundingBox()) ?? { x: 0, y: 0 };
    const drag = async (from: number, to: number) => {
      await page.mouse.move(box.x + from, box.y + 22);
      await page.mouse.down();
      await page.mouse.move(box.x + to, box.y + 22, { steps: 12 });
      await page.waitForTimeout(150);
      await page.mouse.up();
    };
    await drag(16, 40);
    await expect.poll(isOn).toBe("true");
    await drag(40, 32);
    await page.waitForTimeout(100);
    expect(await isOn()).toBe("true");

    await sound.focus();
    await page.keyboard.press("Space");
    await expect.poll(isOn).toBe("false");

    const busy = page.getByRole("switch", { name: "锁定的开关" });
    await busy.click({ force: true });
    await page.waitForTimeout(100);
    expect(await busy.getAttribute("aria-checked")).toBe("true");
  });

  it("turns under a finger that rests on it for a while", async () => {
    const { page } = await gallery.open("rows", { language: "en" });
    const sound = page.getByRole("switch", { name: "声音" });
    const box = (await settled(() => sound.boundingBox())) ?? { x: 0, y: 0 };
    const touch = await finger(page, box.x + 20);
    await touch("touchStart", box.y + 22);
    await page.waitForTimeout(700);
    await touch("touchEnd");
    await expect.poll(() => sound.getAttribute("aria-checked")).toBe("false");
  });

  it("lets the page scroll under a finger that begins on it", async () => {
    const { page } = await gallery.open("rows", { language: "en", height: 500 });
    const sound = page.getByRole("switch", { name: "声音" });
    const place = async () => (await sound.boundingBox())?.y ?? 0;
    const before = await place();
    const touch = await finger(page, ((await sound.boundingBox())?.x ?? 0) + 20);
    await touch("touchStart", before + 22);
    for (let way = 10; way <= 120; way += 10) await touch("touchMove", before + 22 - way);
    await touch("touchEnd");
    await expect.poll(place).toBeLessThan(before - 50);
    expect(await sound.getAttribute("aria-checked")).toBe("true");
  });
});

describe("the dimming slider", () => {
  it("follows a press and the arrow keys, not the enter key", async () => {
    const { page } = await gallery.open("chat", { language: "en" });
    const slider = page.getByRole("slider");
    const percent = () => slider.getAttribute("aria-valuenow");
    const box = (await slider.boundingBox()) ?? { x: 0, y: 0, width: 0 };
    await page.mouse.click(box.x + box.width - 12, box.y + 24);
    await expect.poll(percent).toBe("100");
    await slider.focus();
    await page.keyboard.press("ArrowLeft");
    await page.keyboard.press("ArrowLeft");
    await expect.poll(percent).toBe("90");
    await page.keyboard.press("Enter");
    await page.waitForTimeout(100);
    expect(await percent()).toBe("90");
  });
});

describe("a question", () => {
  it("takes the focus and goes away with the escape key", async () => {
    const { page } = await gallery.open("prompt", { language: "en" });
    const dialog = page.getByRole("dialog", { name: "Sign out" });
    await dialog.waitFor();
    await expect.poll(() => page.evaluate("document.activeElement.textContent")).toBe("Cancel");
    await page.keyboard.press("Escape");
    await dialog.waitFor({ state: "detached" });
  });

  it("goes away by a press beside its card, in a wide window too", async () => {
    const { page } = await gallery.open("prompt", { language: "en", width: 1280, height: 800 });
    const dialog = page.getByRole("dialog", { name: "Sign out" });
    await dialog.waitFor();
    const closes = async () => {
      // At first it takes the press for one that was meant for something else.
      await page.mouse.click(200, 400);
      return (await dialog.count()) === 0;
    };
    await expect.poll(closes).toBe(true);
  });
});

describe("a notice", () => {
  it("shows the error first, then what waited behind it", async () => {
    const { page } = await gallery.open("failure", { language: "zh-CN" });
    const error = page.getByRole("alert");
    await error.waitFor();
    expect(await page.getByText("已保存").count()).toBe(0);
    await error.waitFor({ state: "detached", timeout: 4000 });
    await page.getByText("已保存").waitFor();
    await page.getByRole("button", { name: "轻触收起提示" }).click();
    await page.getByText("已保存").waitFor({ state: "detached" });
  });
});

describe("a list with a search", () => {
  it("narrows while typing and comes back where it was scrolled to", async () => {
    const { page } = await gallery.open("tabs", { language: "en" });
    const names = page.getByText("Omar Haddad", { exact: true });
    await names.first().waitFor();
    await page.mouse.move(200, 400);
    const place = () =>
      names.evaluateAll((rows) => rows.map((row) => row.getBoundingClientRect().y));
    const top = await place();
    await page.mouse.wheel(0, 600);
    await expect.poll(place).not.toEqual(top);
    const before = await settled(place);
    const field = page.getByRole("searchbox");
    await field.fill("nobody");
    await page.getByText("没有匹配的聊天").waitFor();
    await field.fill("omar");
    await page.getByText("没有匹配的聊天").waitFor({ state: "hidden" });
    expect(await page.getByText("Anna Berg").filter({ visible: true }).count()).toBe(0);
    await field.fill("");
    await expect
      .poll(() => page.getByText("Anna Berg").filter({ visible: true }).count())
      .not.toBe(0);
    expect(await place()).toEqual(before);
  });
});

describe("a list that can be refreshed", () => {
  it("refreshes by a pull at its top, not lower down, and by a button for keyboards", async () => {
    const { page } = await gallery.open("tabs", { language: "en" });
    const touch = await finger(page, 200);
    const pull = async () => {
      await touch("touchStart", 300);
      for (let y = 320; y <= 520; y += 20) await touch("touchMove", y);
      await touch("touchEnd");
    };
    const spinner = page.getByRole("progressbar", { name: "Reload" });
    await pull();
    await spinner.waitFor();
    await spinner.waitFor({ state: "detached" });

    await page.mouse.move(200, 400);
    await page.mouse.wheel(0, 600);
    await page.waitForTimeout(300);
    await pull();
    expect(await spinner.count()).toBe(0);

    await page.getByRole("button", { name: "Reload" }).focus();
    await page.keyboard.press("Enter");
    await spinner.waitFor();
  });

  it("offers the button to a wheel at its top, and takes it away again", async () => {
    const { page } = await gallery.open("tabs", { language: "en" });
    await page.mouse.move(200, 400);
    await page.mouse.wheel(0, -100);
    const button = page.getByRole("button", { name: "Reload" });
    await button.click();
    const takesClicks = () => button.evaluate((node) => getComputedStyle(node).pointerEvents);
    await expect.poll(takesClicks, { timeout: 5000 }).toBe("none");
  });
});
