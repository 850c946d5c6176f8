import { localize } from "../../../core/i18n/localize";
import { translate } from "../../../core/i18n/localizedText";
import type { AccountLanguage } from "../../../core/kernel/languages";
import type {
  ConnectionTiming,
  UnmeasurableReason,
} from "../../../core/session/state/connectionTiming";

/** Milliseconds that never go back; undefined where the device offers no such clock. */
export function mobileMonotonicClock(): (() => number) | undefined {
  try {
    const source = globalThis.performance;
    return typeof source?.now === "function" ? () => source.now() : undefined;
  } catch {
    // Readings that are refused say that a clock is there but broken.
    return () => Number.NaN;
  }
}

/** Both texts are in the language of the interface. */
export interface DiagnosticText {
  readonly value: string;
  readonly detail?: string;
}

const REASONS: Readonly<Record<UnmeasurableReason, string>> = {
  "clock-unavailable": "当前设备未提供可靠计时。",
  "clock-invalid": "设备计时读数异常。",
  "ambiguous-events": "无法确认首次同步阶段的事件顺序。",
  "sync-failed": "首次同步阶段未成功结束。",
  "connection-interrupted": "首次同步阶段被连接中断。",
};

export const initialSyncDiagnosticText = (
  timing: ConnectionTiming | undefined,
  language: AccountLanguage,
): DiagnosticText =>
  timingText(timing, language, { waiting: "等待阶段开始", measuring: "等待阶段结束" });

export const recoveryDiagnosticText = (
  timing: ConnectionTiming | undefined,
  language: AccountLanguage,
): DiagnosticText =>
  timingText(timing, language, {
    waiting: "本次登录尚未发生恢复。",
    measuring: "正在等待连接与同步恢复可用。",
  });

function timingText(
  timing: ConnectionTiming | undefined,
  language: AccountLanguage,
  running: Readonly<Record<"waiting" | "measuring", string>>,
): DiagnosticText {
  const unmeasurable = (reason: UnmeasurableReason) => ({
    value: translate("耗时不可测", language),
    detail: translate(REASONS[reason], language),
  });
  if (!timing) return { value: translate("暂无计时", language) };
  if (timing.status === "unmeasurable") return unmeasurable(timing.reason);
  if (timing.status !== "completed") return { value: translate(running[timing.status], language) };

  const { durationMs } = timing;
  if (!Number.isFinite(durationMs) || durationMs < 0) return unmeasurable("clock-invalid");
  if (durationMs > 0 && durationMs < 0.1) {
    return { value: localize("小于 0.1 毫秒", "Less than 0.1 ms", language) };
  }
  const value0 = new Intl.NumberFormat(language, { maximumFractionDigits: 1 }).format(durationMs);
  return { value: localize("{value0} 毫秒", "{value0} ms", language, { value0 }) };
}
