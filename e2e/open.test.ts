import { expect, test } from "vitest";
import { withApp } from "./app";

const app = withApp();

test("the app opens without an error", async () => {
  const { page, errors } = await app.openPhone();
  await page.getByText("Pelio Chat").first().waitFor();
  expect(errors).toEqual([]);
});
