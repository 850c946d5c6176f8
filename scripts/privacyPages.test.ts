import { expect, it } from "vitest";
import { LANGUAGES } from "../core/kernel/languages";
import { privacyPage } from "./privacyPages";

const textsOf = (language: string) =>
  [...privacyPage(language).matchAll(/<(?:h1|h2|p)>(.+?)</g)].map(([, text]) => text);

it("writes the whole notice in every language", () => {
  const english = textsOf("en");
  expect(english).toHaveLength(8);
  for (const { id } of LANGUAGES) {
    if (id !== "en") expect(textsOf(id).filter((text) => english.includes(text))).toEqual([]);
  }
});
