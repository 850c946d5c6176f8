/*
 * Checks the base64 encoder against btoa, and the icon addresses for clean attributes and distinct
 * results.
 */
import { describe, expect, it } from "vitest";
import { encodeSvg } from "./encodeSvg";
import { iconSource } from "./iconSources";

const markupOf = (source: string) => atob(source.slice(source.indexOf(",") + 1));

it.each(["", "a", "ab", "abc", "<svg/>\u00ff~"])("encodes %j as standard base64", (text) => {
  expect(encodeSvg(text)).toBe(btoa(text));
});

describe("icon pictures", () => {
  it("keeps a colour inside its attribute", () => {
    const markup = markupOf(iconSource("check", 22, '#fff"><script>', false));
    expect(markup).toContain('fill="#fffscript"');
    expect(markup.match(/</g)).toHaveLength(3);
  });

  it("has another picture for the filled form, the size and the colour", () => {
    const pictures = [
      iconSource("bell", 22, "#000", false),
      iconSource("bell", 22, "#000", true),
      iconSource("bell", 24, "#000", false),
      iconSource("bell", 22, "#111", false),
    ];
    // Four different addresses show that no two of these requests share a cache entry.
    expect(new Set(pictures).size).toBe(4);
  });
});
