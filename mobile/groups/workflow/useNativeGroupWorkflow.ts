import { useCallback, useEffect, useMemo } from "react";
import type { GroupOperationRequest } from "../../../core/social/groupAdmission";
import type { GroupDetails } from "../../../core/social/groupRecords";
import type {
  GroupManagementDraft,
  GroupOperationRecord,
} from "../../../core/social/workflows/GroupManagementDrafts";
import { useLocale } from "../../i18n/LocaleContext";
import { useProduct } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { useStore } from "../../ui/page/useStore";
import { GroupDetailsReader } from "./GroupDetailsReader";
import type { GroupSettingsKey } from "./groupSettingsSwitch";
import { type NativeGroupDrafts, useGroupWorkflowStore } from "./NativeGroupWorkflowProvider";

/** One group, as a screen sees it and acts on it. */
export interface NativeGroupWorkflowHandle extends NativeGroupDrafts {
  /** They stay while the group is read again. */
  readonly details: GroupDetails | undefined;
  /** Nothing has come of the group since. */
  readonly isCurrent: boolean;
  /** The group is being read for the first time. */
  readonly loading: boolean;
  readonly readError: string;
  readonly refresh: () => Promise<GroupDetails | undefined>;
  readonly draft: GroupManagementDraft;
  readonly operation: GroupOperationRecord | undefined;
  readonly operationError: string | undefined;
  readonly savingSettings: boolean;
  readonly savingSetting: (key: GroupSettingsKey) => boolean;
  readonly saveSetting: (
    key: GroupSettingsKey,
    value: boolean,
    groupCreatedAtMs: number,
    clientOperationId: string,
    label: string,
  ) => Promise<boolean>;
  readonly continueJoin: (clientOperationId: string) => Promise<boolean>;
  readonly busy: boolean;
  readonly blocked: boolean;
  /** True when the operation was confirmed. Refused until the details have been read afresh. */
  readonly run: (
    request: GroupOperationRequest,
    label: string,
    targetName?: string,
  ) => Promise<boolean>;
  readonly check: () => Promise<void>;
  readonly now: number;
}

/** With an empty group id nothing is read and no operation runs. */
export function useNativeGroupWorkflow(groupId: string): NativeGroupWorkflowHandle {
  const store = useGroupWorkflowStore();
  const { session, snapshot, active, ready } = useProduct();
  const { language } = useLocale();
  const { scope, generation, groupsRevision, recoveryRevision } = snapshot;

  const readKey = JSON.stringify([scope?.scopeKey ?? null, generation, groupId]);
  const identity = JSON.stringify([readKey, active, ready, groupsRevision, recoveryRevision]);
  const isReadable = active && ready && groupId !== "";
  // Details of another sign-in are never shown.
  const reader = useMemo(
    () => new GroupDetailsReader(session, groupId, () => store.current()),
    [session, store, groupId, readKey],
  );
  const read = useStore(reader);
  useEffect(() => {
    return reader.enter(identity, isReadable);
  }, [reader, identity, isReadable]);

  const refresh = useCallback(() => reader.refresh(identity), [reader, identity]);
  const run = useCallback(
    async (request: GroupOperationRequest, label: string, targetName?: string) => {
      if (!reader.isFresh(identity) || request.input.groupId !== groupId) return false;
      const isConfirmed = await store.run(request, label, targetName);
      void reader.refresh(identity);
      return isConfirmed;
    },
    [reader, identity, store, groupId],
  );
  const check = useCallback(async () => {
    if (!reader.isLatest(identity)) return;
    await store.check(groupId);
    void reader.refresh(identity);
  }, [reader, identity, store, groupId]);

  const draft = store.management.get(groupId);
  const { operation } = draft;
  const failure = operation && store.failure(operation);
  const readError =
    read.failure?.readFor === identity ? errorText(read.failure.cause, language) : "";
  return {
    details: read.details,
    isCurrent: read.readFor === identity,
    loading: isReadable && read.details === undefined && readError === "",
    readError,
    refresh,
    management: store.management,
    admission: store.admission,
    touch: store.touch,
    draft,
    operation,
    operationError: failure ? errorText(failure.cause, language) : operation?.error,
    savingSettings: store.savingSettings(groupId),
    savingSetting: (key) => store.savingSettings(groupId, key),
    saveSetting: (key, value, groupCreatedAtMs, clientOperationId, label) =>
      store.saveSetting(key, value, { groupId, groupCreatedAtMs, clientOperationId }, label),
    continueJoin: (clientOperationId) => store.continueJoin(groupId, clientOperationId),
    busy: store.busy(groupId),
    blocked: store.blocked(groupId),
    run,
    check,
    now: read.now,
  };
}
