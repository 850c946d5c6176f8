import type { Page } from "playwright-core";

/** Gives a page a keyboard of 300 points over its foot, which comes and goes with the focus of a field. */
export async function addKeyboard(page: Page): Promise<void> {
  await page.evaluate(`{
    const view = visualViewport;
    let height = innerHeight;
    Object.defineProperty(view, "height", { get: () => height });
    const show = (covered) => ({ target }) => {
      if (!target.matches("textarea, input")) return;
      height = innerHeight - covered;
      view.dispatchEvent(new Event("resize"));
    };
    addEventListener("focusin", show(300));
    addEventListener("focusout", show(0));
  }`);
}
