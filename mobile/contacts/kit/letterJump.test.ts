import { describe, expect, it } from "vitest";
import { createPagedContactSearch } from "../../../core/social/contacts/contactIndex";
import type { Contact } from "../../../core/social/contacts/contacts";
import { type LetterJumpList, type LetterJumpStep, letterJumpStep } from "./letterJump";

const PAGE = 30;

/** Friends in the order of the server, which knows nothing of letters. */
const friends = Array.from({ length: 10_000 }, (_, index): Contact => {
  const letter = String.fromCharCode(65 + ((index * 7) % 25));
  return { userId: `user-${index}`, displayName: `${letter} ${index}` };
});
friends[9_100] = { userId: "zoe", displayName: "Zoë" };

/** Follows a pressed letter through the pages of the list, as the screen does. */
function follow(letter: string, count: number) {
  const indexOf = createPagedContactSearch(({ displayName }) => displayName, "en");
  const asked: string[] = [];
  let items: Contact[] = friends.slice(0, PAGE);
  let step: LetterJumpStep;
  do {
    step = letterJumpStep(
      { letter, query: "", scope: "friends" },
      {
        query: "",
        scope: "friends",
        enabled: true,
        failed: false,
        busy: false,
        starts: indexOf(items).ordered.starts,
        cursor: items.length < count ? String(items.length) : undefined,
        requested: asked.at(-1),
      },
    );
    if (step.kind === "load") {
      asked.push(step.cursor);
      items = [...items, ...friends.slice(items.length, items.length + PAGE)];
    }
  } while (step.kind === "load");
  return { step, asked, rows: indexOf(items).ordered.rows };
}

describe("a jump to a letter", () => {
  it("reads on among 10,000 friends until one has the letter, and no further", () => {
    const { step, asked, rows } = follow("Z", 10_000);
    expect(asked).toHaveLength(Math.floor(9_100 / PAGE));
    expect(step.kind === "scroll" && rows[step.position]?.contact.userId).toBe("zoe");
  });

  it("ends after the last page when nobody has it", () => {
    const { step, asked } = follow("#", 300);
    expect(step.kind).toBe("end");
    expect(asked).toHaveLength(9);
  });
});

describe("a jump on its way", () => {
  const way: LetterJumpList = {
    query: "an",
    scope: "friends",
    enabled: true,
    failed: false,
    busy: false,
    starts: new Map([["A", 0]]),
    cursor: "30",
    requested: undefined,
  };
  const cases: [string, Partial<LetterJumpList>, LetterJumpStep["kind"]][] = [
    ["asks for the next page", {}, "load"],
    ["waits while a page is read", { busy: true }, "wait"],
    ["ends when the same page comes again", { requested: "30" }, "end"],
    ["ends when the search changed", { query: "ann" }, "end"],
    ["ends when the list is another", { scope: "others" }, "end"],
    ["ends when a page that it asked for can't be read", { failed: true, requested: "15" }, "end"],
    ["tries again what could not be read before", { failed: true }, "load"],
    [
      "finds what is there, whatever failed",
      { failed: true, starts: new Map([["B", 1]]) },
      "scroll",
    ],
    ["ends when the page is left", { enabled: false }, "end"],
  ];
  it.each(cases)("%s", (_, change, kind) => {
    const jump = { letter: "B", query: "an", scope: "friends" };
    expect(letterJumpStep(jump, { ...way, ...change }).kind).toBe(kind);
  });
});
