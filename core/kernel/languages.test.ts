import { expect, it } from "vitest";
import { resolveAccountLanguage } from "./languages";

it.each([
  [["zh_Hant_HK"], "zh-TW"],
  [["zh-Hans-HK"], "zh-TW"],
  [["zh-Hans-CN"], "zh-CN"],
  [["ZH-mo"], "zh-TW"],
  [["zh"], "zh-CN"],
  [["pt-BR"], "pt"],
  [["nl-NL", "fr-FR"], "en"],
  [["", "de-DE"], "de"],
  [["toString"], "en"],
  [[], "en"],
])("follows a device that speaks %j with %s", (locales, language) => {
  expect(resolveAccountLanguage("system", locales)).toBe(language);
});

it("keeps a chosen language", () => {
  expect(resolveAccountLanguage("ja", ["de-DE"])).toBe("ja");
});
