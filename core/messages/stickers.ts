/*
 * Lists the built-in stickers and gives the schemas that validate references to them. The two id
 * tuples feed the rest: strict schemas tie a pack id to its own sticker ids, and the catalogue
 * adds a Chinese and an English title. Lookups by id search the catalogue, while mascot labels
 * come straight from the title table in the account's language.
 */
import { z } from "zod";
import { groupId, userId, uuid } from "../kernel/fields";
import type { AccountLanguage } from "../kernel/languages";
import { WOBO_TITLES } from "./stickerTitles";

export const BASIC_STICKER_IDS = ["velmar-smile", "velmar-heart", "velmar-star"] as const;
export const WOBO_STICKER_IDS = [
  "wobo-hi",
  "wobo-happy",
  "wobo-love",
  "wobo-ok",
  "wobo-surprised",
  "wobo-cry",
  "wobo-angry",
  "wobo-thanks",
  "wobo-thinking",
  "wobo-sleepy",
  "wobo-cheer",
  "wobo-shy",
] as const;

const woboIdentity = z
  .object({ packId: z.literal("velmar-wobo-v1"), stickerId: z.enum(WOBO_STICKER_IDS) })
  .strict();

/**
 * The pack id picks the branch, so a sticker id from the other pack fails: "velmar-wobo-v1" with
 * "velmar-heart" is rejected.
 */
export const PrivateStickerIdentitySchema = z.discriminatedUnion("packId", [
  z.object({ packId: z.literal("velmar-basic-v1"), stickerId: z.enum(BASIC_STICKER_IDS) }).strict(),
  woboIdentity,
]);
export type PrivateStickerIdentity = z.infer<typeof PrivateStickerIdentitySchema>;

/** Asks the server to make a GIF attachment from a mascot sticker, without an upload. */
export const RetainBuiltinStickerInputSchema = z.union([
  z.object({ clientUploadId: uuid, sticker: woboIdentity, recipientUserId: userId }).strict(),
  z.object({ clientUploadId: uuid, sticker: woboIdentity, groupId }).strict(),
]);
export type RetainBuiltinStickerInput = z.infer<typeof RetainBuiltinStickerInputSchema>;

export type BuiltinSticker = {
  readonly id: (typeof BASIC_STICKER_IDS)[number] | (typeof WOBO_STICKER_IDS)[number];
  readonly packId: PrivateStickerIdentity["packId"];
  readonly title: string;
  readonly enTitle: string;
};

/**
 * Wobo rows follow their id tuple. The basic rows are written by hand, so a new basic id needs its
 * own row here; the array's type doesn't demand it.
 */
export const BUILTIN_STICKERS: readonly BuiltinSticker[] = [
  ...WOBO_STICKER_IDS.map((id) => ({
    id,
    packId: "velmar-wobo-v1" as const,
    title: WOBO_TITLES[id]["zh-CN"],
    enTitle: WOBO_TITLES[id].en,
  })),
  { id: "velmar-smile", packId: "velmar-basic-v1", title: "微笑", enTitle: "Smile" },
  { id: "velmar-heart", packId: "velmar-basic-v1", title: "爱心", enTitle: "Heart" },
  { id: "velmar-star", packId: "velmar-basic-v1", title: "闪耀", enTitle: "Sparkle" },
];

/**
 * Searches without the pack id, so ids have to stay unique across both packs.
 */
export function findBuiltinSticker(id: string): BuiltinSticker | undefined {
  return BUILTIN_STICKERS.find((sticker) => sticker.id === id);
}

export type WoboTitleKey = keyof typeof WOBO_TITLES;

export function woboStickerLabel(key: WoboTitleKey, language: AccountLanguage): string {
  return WOBO_TITLES[key][language];
}
