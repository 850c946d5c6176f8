import { describe, expect, it } from "vitest";
import { groupAvatarFaceUrl, parseGroupAvatarFaceUrl, sameGroupAvatar } from "./groupPhotoPointer";

const pointer = {
  instanceId: "11111111-1111-1111-1111-111111111111",
  mediaId: "22222222-2222-2222-2222-222222222222",
  groupCreatedAtMs: 1_800_000_000_000,
};

describe("the photo pointer of a group", () => {
  it("travels in the face URL of its own group", () => {
    const url = groupAvatarFaceUrl(pointer);
    expect(url).toHaveLength(110);
    expect(parseGroupAvatarFaceUrl(url, pointer.groupCreatedAtMs)).toEqual(pointer);
    expect(parseGroupAvatarFaceUrl(url, pointer.groupCreatedAtMs + 1)).toBeUndefined();
    expect(groupAvatarFaceUrl(null)).toBe("");
    expect(() => groupAvatarFaceUrl({ ...pointer, groupCreatedAtMs: 0 })).toThrow();
  });

  const { instanceId, mediaId } = pointer;
  const prefix = "velmar-group-avatar:v1:";
  it.each([
    "",
    "https://a.b/c",
    `${prefix}${instanceId}:01800000000000:${mediaId}`,
    `${prefix}${instanceId}:18e11:${mediaId}`,
    `${prefix}${instanceId}:1800000000000:${mediaId}:x`,
    `${prefix}${instanceId}:1800000000000:${mediaId.slice(1)}`,
  ])("is not read from %j", (url) => {
    expect(parseGroupAvatarFaceUrl(url, 1_800_000_000_000)).toBeUndefined();
  });

  it("compares by all three values", () => {
    expect(sameGroupAvatar(null, undefined)).toBe(true);
    expect(sameGroupAvatar(pointer, null)).toBe(false);
    expect(sameGroupAvatar(pointer, { ...pointer })).toBe(true);
    expect(sameGroupAvatar(pointer, { ...pointer, mediaId: instanceId })).toBe(false);
  });
});
