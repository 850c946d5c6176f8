import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, choose, openChat, send } from "./chatSteps";
import { enterServer, fillRegistration, signIn, signOut, untilSignedIn } from "./steps";

const app = withApp();

async function signedIn({ name }: Correspondent): Promise<Page> {
  const phone = await app.openPhone();
  await enterServer(phone);
  await signIn(phone, name);
  await untilSignedIn(phone);
  return phone.page;
}

/** What has the focus, as a screen reader finds it. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const { tagName, ariaLabel, textContent } = document.activeElement as Element;
    return `${tagName} ${ariaLabel ?? textContent}`;
  });

test("an open chat says what others write, each message once, and nothing of other pages", async () => {
  const [ada, bob] = (await Promise.all(
    ["Ada", "Bob"].map((name) => Correspondent.register(app.server.origin, name)),
  )) as [Correspondent, Correspondent];
  await bob.befriend(ada);
  await bob.write(ada, "Before she came");
  const page = await signedIn(ada);
  await page.evaluate(() => {
    const said: string[] = [];
    Object.assign(window, { said });
    new MutationObserver((changes) => {
      for (const { target, addedNodes } of changes) {
        if ((target as Element).ariaLive === "polite" && target.parentNode === document.body) {
          for (const { textContent } of addedNodes) said.push(textContent ?? "");
        }
      }
    }).observe(document.body, { childList: true, subtree: true });
  });
  await openChat(page, "Bob");
  await bubble(page, "Before she came").waitFor();
  await send(page, "Good morning");
  await bubble(page, "Good morning").waitFor();
  await bob.write(ada, "The boat is dry");
  await expect.poll(() => page.evaluate("said")).toEqual(["Bob: The boat is dry"]);

  await page.getByRole("button", { name: "Chat Info" }).click();
  // Once a page has come to rest it has the focus.
  await expect.poll(() => focused(page)).toMatch(/^H/);
  await bob.write(ada, "While she looks elsewhere");
  await page.getByRole("button", { name: "Back" }).last().click();
  await expect.poll(() => focused(page)).toBe("BUTTON Chat Info");
  for (let count = 1; count <= 5; count += 1) await bob.write(ada, `Stroke ${count}`);
  await expect.poll(() => page.evaluate("said.at(-1)")).toBe("Bob: Stroke 5");
  expect(await page.evaluate("said")).not.toContain("Bob: While she looks elsewhere");
  await bob.leave();
  await ada.leave();
});

test("before and after the sign-in, too, each page has the focus at its title", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await expect.poll(() => focused(page)).toBe("H1 Sign in");
  await page.getByRole("button", { name: "Create an account on this server" }).click();
  await expect.poll(() => focused(page)).toBe("H1 Create account");
  await fillRegistration(phone, "Eve");
  await page.getByRole("button", { name: "Register and sign in" }).click();
  await untilSignedIn(phone);
  await signOut(phone);
  await expect.poll(() => focused(page)).toBe("H1 Pelio Chat");
});

test("a new page has the focus at its title, and the one before has it where it was", async () => {
  const [cleo, dan] = (await Promise.all(
    ["Cleo", "Dan"].map((name) => Correspondent.register(app.server.origin, name)),
  )) as [Correspondent, Correspondent];
  await dan.befriend(cleo);
  await dan.write(cleo, "Hello");
  const page = await signedIn(cleo);
  await page.getByRole("tab", { name: /^Contacts/ }).click();
  const groups = page.getByRole("button", { name: "Groups", exact: true });
  await groups.focus();
  await page.keyboard.press("Enter");
  await expect.poll(() => focused(page)).toBe("H1 Groups");
  await page.keyboard.press("Escape");
  await expect.poll(() => groups.evaluate((node) => node === document.activeElement)).toBe(true);

  await page.getByRole("tab", { name: /^Chats/ }).click();
  await openChat(page, "Dan");
  await expect.poll(() => focused(page)).toMatch(/^H1 Dan/);
  // The row that was chosen has gone, and the question has come in its place.
  await choose(page, "Hello", "Delete");
  await expect.poll(() => focused(page)).toBe("BUTTON Cancel");
  await dan.leave();
  await cleo.leave();
});
