import { describe, expect, it } from "vitest";
import { seededRandom } from "../../../lib/seededRandom";
import { mergePagesBy, PageIndex } from "../../kernel/PageIndex";
import { createPagedContactSearch, indexContacts, prepareContactSearch } from "./contactIndex";
import { contactInitial } from "./contactOrder";
import type { Contact } from "./contacts";

const contact = (userId: string, displayName = userId): Contact => ({ userId, displayName });
const titleOf = ({ remark, displayName }: Contact) =>
  displayName === "hidden" ? undefined : remark || displayName;

it.each([
  ["  bob", "B"],
  ["Émile", "E"],
  ["ａｂ", "A"],
  ["１２３", "#"],
  ["张三", "Z"],
  ["李四", "L"],
  ["安娜", "A"],
  ["王五", "W"],
  ["陈", "C"],
  ["佐藤", "Z"],
  ["さくら", "#"],
  ["😀", "#"],
  ["", "#"],
])("files %j under %s", (title, initial) => {
  expect(contactInitial(title)).toBe(initial);
});

it("files every common Chinese character where the collation itself begins a letter", () => {
  const pinyin = new Intl.Collator("zh-Hans-u-co-pinyin", { sensitivity: "base" });
  const letters = [..."ABCDEFGHJKLMNOPQRSTWXYZ"];
  // It puts U+FDD0 and a letter before the first character that is read with it, which not every device may know.
  const initialOf = (character: string) =>
    letters.findLast((letter) => pinyin.compare(`\uFDD0${letter}`, character) <= 0);
  const common = Array.from({ length: 0x9fff - 0x4e00 + 1 }, (_, place) =>
    String.fromCharCode(0x4e00 + place),
  );
  const misfiled = common.filter((character) => contactInitial(character) !== initialOf(character));
  expect(misfiled).toEqual([]);
});

it("begins a section with each letter", () => {
  const contacts = ["Bob", "alice", "#1", "Carl"].map((name) => contact(name));
  const { rows, starts } = indexContacts(contacts, titleOf, "", "en");
  expect(rows.map(({ title }) => title)).toEqual(["alice", "Bob", "Carl", "#1"]);
  expect([...starts]).toEqual([
    ["A", 0],
    ["B", 1],
    ["C", 2],
    ["#", 3],
  ]);
  const found = indexContacts(contacts, titleOf, " AL ", "en");
  expect(found.rows.map(({ title }) => title)).toEqual(["alice"]);
  const twins = [
    contact("2", "anna"),
    contact("1", "Anna"),
    contact("3", "Anna 10"),
    contact("4", "Anna 9"),
  ];
  const ordered = prepareContactSearch(twins, titleOf, "en").ordered.rows;
  expect(ordered.map((row) => row.contact.userId)).toEqual(["1", "2", "4", "3"]);
});

describe("a list that grows page by page", () => {
  const names = [
    "安娜",
    "Anna",
    "bob",
    "Bob",
    "张三",
    "李四",
    "hidden",
    "9",
    "Émile",
    "zoe",
    "王五",
  ];
  it.each(Array.from({ length: 10 }, (_, seed) => seed))("is the plain sorted one (%i)", (seed) => {
    const random = seededRandom(seed);
    const locale = random(2) ? "zh-CN" : "en";
    const merge = mergePagesBy<Contact>(({ userId }) => userId);
    const index = new PageIndex<Contact>();
    const search = createPagedContactSearch(titleOf, locale);
    let contacts: readonly Contact[] = [];
    for (let step = 0; step < 60; step += 1) {
      const page = Array.from({ length: random(6) }, () =>
        contact(`u${random(4) ? step * 10 + random(10) : random(50)}`, names[random(names.length)]),
      );
      contacts = random(20) === 0 ? page : merge(contacts, page, index);
      const plain = indexContacts(contacts, titleOf, "", locale);
      const { ordered, select } = search(contacts);
      expect(ordered).toEqual(plain);
      for (const query of ["a", "an", " ", "b", "张", "hid"]) {
        const expected = indexContacts(contacts, titleOf, query, locale);
        expect(select(query)).toEqual(query === " " ? undefined : expected);
      }
    }
  });

  it("stays the same while nothing new is shown", () => {
    const merge = mergePagesBy<Contact>(({ userId }) => userId);
    const index = new PageIndex<Contact>();
    const search = createPagedContactSearch(titleOf, "en");
    const first = merge([], [contact("ann"), contact("bob")], index);
    const found = search(first);
    const second = merge(first, [contact("x", "hidden")], index);
    expect(search(second)).toBe(found);
    expect(found.select("n")).toBe(found.select("nn"));
    expect(found.select("")).toBeUndefined();
  });
});
