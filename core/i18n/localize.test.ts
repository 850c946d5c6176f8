import { describe, expect, it } from "vitest";
import { englishForOne } from "./englishForOne";
import { localeOf } from "./locale";
import { localize } from "./localize";
import { bilingual, renderLocalizedText, translateLabel } from "./localizedText";
import { translationSource } from "./translationSource";

const inEnglish = (en: string, language: string, values = {}) =>
  localize("中文", en, language, values);

describe("localize", () => {
  it.each([
    ["Photo", "zh-CN", "中文"],
    ["Photo", "en", "Photo"],
    ["photo", "de", "Foto"],
    ["Image", "fr", "Photo"],
    ["Saved.", "zh-TW", "已儲存"],
    ["Photo ", "es", "Foto "],
    ["· Photo", "ja", "· 写真"],
    ["\n Photo…\n", "ja", "\n 写真…\n"],
    [", muted", "de", ", Stummgeschaltet"],
    ["Block user?", "zh-TW", "封鎖使用者？"],
    ["No such text. ", "ja", "No such text. "],
    ["Photo", "system", "Photo"],
    ["constructor", "ja", "constructor"],
    [" : ", "ja", " : "],
    ["", "ja", ""],
  ])("shows %j in %s as %j", (english, language, shown) => {
    expect(inEnglish(english, language)).toBe(shown);
  });

  it("fills placeholders after the lookup, pairs in the same language", () => {
    const reason = bilingual("图片 {value0}", "Photo {value0}");
    expect(inEnglish(" (Reference: {value0})", "ja", { value0: "$&" })).toBe("（照会番号：$&）");
    expect(inEnglish("{value0} messages", "ru", { value0: 20 })).toBe("Сообщений: 20");
    expect(inEnglish("{value0}, {value1}, {toString}", "en", { value0: reason })).toBe(
      "Photo {value0}, {value1}, {toString}",
    );
    expect(localize("{value0}", "{value0}", "zh-CN", { value0: reason })).toBe("图片 {value0}");
  });

  it("says it in the singular for one, in English only", () => {
    const chats = "{value0}, {value1} chats, {value2}";
    const shown = (count: number, language: string) =>
      inEnglish(chats, language, { value0: "Work", value1: count, value2: "1 unread" });
    expect(shown(1, "en")).toBe("Work, 1 chat, 1 unread");
    expect(shown(21, "en")).toBe("Work, 21 chats, 1 unread");
    expect(shown(1, "zh-CN")).toBe("中文");
    const lost = Object.keys(englishForOne).filter((text) => inEnglish(text, "de") === text);
    expect(lost).toEqual([]);
  });

  it("keeps names and identifiers in one piece in a text from right to left", () => {
    const reference = { value0: "8f-1:a.2" };
    expect(inEnglish(" (Reference: {value0})", "ar", reference)).toContain("\u20688f-1:a.2\u2069");
    expect(localeOf("ar").isolate("17 pt")).toBe("\u200f\u206817 pt\u2069");
    expect(localeOf("de").isolate("17 pt")).toBe("17 pt");
  });

  it("takes time in line with the length of a text", () => {
    const started = performance.now();
    for (const mark of [".", " ", ". "]) inEnglish(`a${mark.repeat(100_000)}b`, "ja");
    // Otherwise it takes many seconds, and on a busy machine half of one is nothing.
    expect(performance.now() - started).toBeLessThan(2000);
  });
});

it("finds rows by their exact lower-cased key", () => {
  expect(translationSource.lookup("photo", "ja")).toBe("写真");
  expect(translationSource.lookup("photo", "id")).toBe("Foto");
  expect(translationSource.lookup("Photo", "ja")).toBeUndefined();
  expect(translationSource.lookup("(reference: {value0})", "fr")).toBeUndefined();
  expect(translationSource.lookup("photo", "zh-CN")).toBeUndefined();
});

it("translates Chinese captions, but no names", () => {
  expect(translateLabel("图片", "fr")).toBe("Photo");
  expect(translateLabel("图片", "fr", true)).toBe("图片");
  expect(translateLabel("图片。", "fr")).toBe("图片。");
  expect(translateLabel("栎聊", "ja")).toBe("Pelio Chat");
  expect(renderLocalizedText("账号名", "en")).toBe("Username");
  expect(renderLocalizedText(bilingual("图片", "Photo"), "de")).toBe("Foto");
});
