import type { GroupOperationRequest } from "../../../core/social/groupAdmission";
import type { GroupDetails } from "../../../core/social/groupRecords";
import type {
  GroupManagementDraft,
  GroupOperationRecord,
} from "../../../core/social/workflows/GroupManagementDrafts";
import { useLocale } from "../../i18n/LocaleContext";
import { useProduct } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { useKeptGroup } from "../../ui/page/useKeptGroup";
import type { GroupSettingsKey } from "./groupSettingsSwitch";
import { type NativeGroupDrafts, useGroupWorkflowStore } from "./NativeGroupWorkflowProvider";
import { useMuteClock } from "./useMuteClock";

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
  /** The server has refused it, and `operationError` says why. */
  readonly operationRefused: boolean;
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
  /** True when the operation was confirmed. */
  readonly run: (
    request: GroupOperationRequest,
    label: string,
    targetName?: string,
  ) => Promise<boolean>;
  readonly check: () => Promise<void>;
}

/** With an empty group id nothing is read. */
export function useNativeGroupWorkflow(groupId: string): NativeGroupWorkflowHandle {
  const store = useGroupWorkflowStore();
  const product = useProduct();
  const { active, ready } = product;
  const { language } = useLocale();
  const isReadable = active && ready && groupId !== "";
  const group = useKeptGroup(product, { groupId, isReadable });
  const { value: details, failure: readFailure, reading } = group;

  const refresh = async () => (isReadable ? reading.refresh() : undefined);
  const run = async (request: GroupOperationRequest, label: string, targetName?: string) => {
    const isConfirmed = await store.run(request, label, targetName);
    void refresh();
    return isConfirmed;
  };
  const check = async () => {
    if (!isReadable) return;
    await store.check(groupId);
    void reading.refresh();
  };
  // Who was muted for a while is free again then.
  useMuteClock(isReadable ? details?.selfMember?.muteUntilMs : undefined, () => void refresh());

  const draft = store.management.get(groupId);
  const { operation } = draft;
  const failure = operation && store.failure(operation);
  const readError = isReadable && readFailure ? errorText(readFailure.cause, language) : "";
  return {
    details,
    isCurrent: group.isCurrent,
    loading: isReadable && details === undefined && readError === "",
    readError,
    refresh,
    management: store.management,
    admission: store.admission,
    touch: store.touch,
    draft,
    operation,
    operationError: failure ? errorText(failure.cause, language) : operation?.error,
    operationRefused: operation !== undefined && store.isRefused(operation),
    savingSettings: store.savingSettings(groupId),
    savingSetting: (key) => store.savingSettings(groupId, key),
    saveSetting: (key, value, groupCreatedAtMs, clientOperationId, label) =>
      store.saveSetting(key, value, { groupId, groupCreatedAtMs, clientOperationId }, label),
    continueJoin: (clientOperationId) => store.continueJoin(groupId, clientOperationId),
    busy: store.busy(groupId),
    blocked: store.blocked(groupId),
    run,
    check,
  };
}
