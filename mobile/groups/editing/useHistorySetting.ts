import { useEffect, useMemo, useRef } from "react";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { GroupHistoryEditor } from "../../../core/social/workflows/GroupHistoryEditor";
import { useProduct } from "../../ui/page/productContext";
import { useStore } from "../../ui/page/useStore";

/**
 * What new members of the group may read. It is read on each visit of the page, and no event of a group changes it:
 * what the person chooses or types stays until it is saved, or the page is left.
 */
export function useHistorySetting({ id, createdAtMs }: GroupDetails) {
  const { api, snapshot, active, ready } = useProduct();
  const { generation } = snapshot;
  // Another sign-in, or a group made anew, has another setting.
  const editor = useMemo(
    () => new GroupHistoryEditor(api, id, createdAtMs),
    [api, id, createdAtMs, generation],
  );
  const state = useStore(editor);
  const read = useRef<GroupHistoryEditor>(undefined);
  useEffect(() => {
    if (!active) return;
    return () => {
      editor.stop();
      read.current = undefined;
    };
  }, [editor, active]);
  useEffect(() => {
    if (!active || !ready) return;
    // The connection was away: only what could not be read is read again.
    if (read.current === editor && editor.snapshot.problem !== "read") return;
    read.current = editor;
    void editor.load();
  }, [editor, active, ready]);
  return { editor, state, disabled: !ready || state.busy || state.problem !== undefined };
}
