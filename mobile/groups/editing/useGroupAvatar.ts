import { useEffect, useState } from "react";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { GroupAvatarWorkflow } from "../../../core/social/workflows/GroupAvatarWorkflow";
import type { GroupAvatarEditorState } from "../../../core/social/workflows/groupAvatarState";
import { digest } from "../../../platform/digest";
import { removeFile, writeMedia } from "../../../platform/fileBytes";
import { groupKey } from "../../ui/AccountAvatarCache";
import { usePrivateAvatar } from "../../ui/AvatarProvider";
import { useProduct } from "../../ui/page/productContext";
import { useStore } from "../../ui/page/useStore";
import { useNativeGroupDrafts } from "../workflow/NativeGroupWorkflowProvider";

const IDLE: GroupAvatarEditorState = { phase: "idle", busy: false };

/** How far the change of a group's photo is; without one it is idle. */
export function useGroupAvatarState(
  workflow: GroupAvatarWorkflow | undefined,
): GroupAvatarEditorState {
  return useStore(workflow, () => workflow?.editorSnapshot ?? IDLE);
}

/** The change outlives its page: it is kept with the drafts of the group, one for each generation of it. */
export function useGroupAvatarWorkflow(
  groupId: string,
  details: GroupDetails | undefined,
): GroupAvatarWorkflow | undefined {
  const { api, session, ready } = useProduct();
  const { management, touch } = useNativeGroupDrafts();
  const draft = management.get(groupId);
  const kept = draft.avatar;
  const createdAtMs = details?.createdAtMs;
  useEffect(() => {
    if (!ready || createdAtMs === undefined) return;
    if (kept && generations.get(kept) === createdAtMs) return;
    kept?.dispose();
    const made = new GroupAvatarWorkflow(api, session, groupId, createdAtMs, digest.randomUuid);
    generations.set(made, createdAtMs);
    draft.avatar = made;
    touch();
  }, [api, session, ready, groupId, createdAtMs, kept, draft, touch]);
  return kept && generations.get(kept) === createdAtMs ? kept : undefined;
}

/** Of the group that a change was made for. */
const generations = new WeakMap<GroupAvatarWorkflow, number>();

const ENDINGS: Readonly<Record<string, string>> = { "image/png": "png", "image/webp": "webp" };

/** Whether the group's own photo shows the confirmed change already: it comes a moment later. */
export function useIsChangeShown(
  groupId: string,
  { phase }: GroupAvatarEditorState,
  mayRead: boolean,
): boolean {
  const photo = usePrivateAvatar(groupKey(groupId), mayRead)?.version;
  const [before, setBefore] = useState(photo);
  const isConfirmed = phase === "confirmed";
  if (!isConfirmed && photo !== before) setBefore(photo);
  return isConfirmed && photo !== before;
}

/** The chosen picture as a file to draw, until the group's own photo shows it. */
export function useAvatarPreview(
  workflow: GroupAvatarWorkflow | undefined,
  selectionId: string | undefined,
  isChangeShown: boolean,
): string | undefined {
  const [preview, setPreview] = useState<{ selectionId: string; uri: string }>();
  useEffect(() => {
    const image = workflow?.selectedSource();
    if (!image || selectionId === undefined || isChangeShown) return undefined;
    const ending = ENDINGS[image.contentType] ?? "jpg";
    const name = `velmar-avatar-preview-${digest.randomUuid()}.${ending}`;
    const written = writeMedia(name, image.bytes, image.contentType);
    let isShown = true;
    written.then(
      (uri) => {
        if (isShown) setPreview({ selectionId, uri });
      },
      // The group's present photo stays in its place.
      () => undefined,
    );
    return () => {
      isShown = false;
      setPreview(undefined);
      void written.then(removeFile).catch(() => undefined);
    };
  }, [workflow, selectionId, isChangeShown]);
  return preview?.selectionId === selectionId ? preview?.uri : undefined;
}
