import { toldRefusal } from "../../../core/kernel/CoreError";
import type { OpenImLibrary } from "../../../core/openim/library/library";
import { refusedOutcome } from "../../../core/openim/wireChecks";
import type { AdapterCore } from "./AdapterCore";

/** "change": what it did is read back later, so it has no deadline here. */
export type CallKind = "read" | "change";

type LibraryCall<Result> = (sdk: OpenImLibrary) => Promise<Result>;

/** Runs one call about contacts. */
export function contactRequest<Result>(
  core: AdapterCore,
  kind: CallKind,
  call: LibraryCall<Result>,
): Promise<Result> {
  return libraryRequest(core, kind, call, "联系人操作失败，请重试。");
}

/** Runs one call about groups. */
export function groupRequest<Result>(
  core: AdapterCore,
  kind: CallKind,
  call: LibraryCall<Result>,
): Promise<Result> {
  return libraryRequest(core, kind, call, "群组操作未完成，请刷新群组资料后重试。");
}

/** A failure says `failureText`, unless people are to be told why the server refused. */
async function libraryRequest<Result>(
  core: AdapterCore,
  kind: CallKind,
  call: LibraryCall<Result>,
  failureText: string,
): Promise<Result> {
  const { sdk, generation } = core.requireSession();
  try {
    const start = () => call(sdk);
    const result = await (kind === "change" ? core.nativeMutation(start) : core.nativeCall(start));
    core.assertCurrent(generation);
    const refusal = toldRefusal(result);
    if (refusal) throw refusal;
    if (refusedOutcome(result)) throw new Error(failureText);
    return result;
  } catch (failure) {
    core.assertCurrent(generation);
    throw toldRefusal(failure) ?? new Error(failureText);
  }
}
