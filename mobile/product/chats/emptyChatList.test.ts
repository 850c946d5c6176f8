import { expect, it } from "vitest";
import { emptyChatList } from "./emptyChatList";

it("says of folders that there are none only once they were read", () => {
  const pager = { loaded: true, cursor: undefined, error: "" };
  const locale = { choose: (_: string, en: string) => en };
  const titles = (knowsFolders: boolean) =>
    (["all", "folders", "attention"] as const).map((filter) => {
      const chats = {
        filter,
        knowsFolders,
        hasNoFavourites: knowsFolders && filter === "attention",
      };
      return emptyChatList(chats, pager, locale)?.title;
    });
  expect(titles(false)).toEqual(["还没有聊天", undefined, undefined]);
  expect(titles(true)).toEqual(["还没有聊天", "No Custom Folders", "No Favorite Chats"]);
});
