import { useEffect, useMemo, useRef } from "react";
import type { GroupHistoryPolicy } from "../../../core/social/groupHistoryRecords";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { GroupHistoryEditor } from "../../../core/social/workflows/GroupHistoryEditor";
import { useHeld } from "../../contacts/kit/useHeld";
import { useProduct } from "../../ui/page/productContext";
import { useStore } from "../../ui/page/useStore";

/**
 * What new members of the group may read. The setting is read again after every event of a group; a choice that was
 * not saved yet stays all the same, until the person leaves the page or asks for the setting again.
 */
export function useHistorySetting({ id, createdAtMs }: GroupDetails, active: boolean) {
  const { api, snapshot, active: isPageActive } = useProduct();
  const { generation } = snapshot;
  // Another sign-in, or a group made anew, has another setting.
  const editor = useMemo(
    () => new GroupHistoryEditor(api, id, createdAtMs),
    [api, id, createdAtMs, generation],
  );
  const state = useStore(editor);
  const unsaved = useRef<GroupHistoryPolicy>(undefined);

  useEffect(() => {
    if (!active) return undefined;
    void editor.load().then(() => {
      const { problem, draft } = editor.snapshot;
      const choice = unsaved.current;
      unsaved.current = undefined;
      if (choice && draft && !problem) editor.edit(choice);
    });
    return () => {
      const { draft, busy } = editor.snapshot;
      if (draft && !busy && editor.canSave) unsaved.current = draft;
      editor.stop();
    };
  }, [editor, active]);
  // Of this visit only.
  useEffect(() => {
    return () => {
      unsaved.current = undefined;
    };
  }, [editor, isPageActive]);

  const draft = useHeld(state.draft, JSON.stringify([id, createdAtMs, generation]));
  const retry = () => {
    unsaved.current = undefined;
    return editor.load();
  };
  return {
    editor,
    state,
    draft,
    disabled: !active || state.busy || state.problem !== undefined || !state.draft,
    retry,
  };
}
