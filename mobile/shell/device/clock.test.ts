import { expect, it } from "vitest";
import { initialSyncDiagnosticText, recoveryDiagnosticText } from "./clock";

it.each([
  [undefined, "暂无计时", undefined],
  [{ status: "completed", durationMs: 0 }, "0 毫秒", undefined],
  [{ status: "completed", durationMs: 0.05 }, "小于 0.1 毫秒", undefined],
  [{ status: "completed", durationMs: 1234.56 }, "1,234.6 毫秒", undefined],
  [{ status: "completed", durationMs: -3 }, "耗时不可测", "设备计时读数异常。"],
  [
    { status: "unmeasurable", reason: "clock-unavailable" },
    "耗时不可测",
    "当前设备未提供可靠计时。",
  ],
] as const)("shows the timing %j", (timing, value, detail) => {
  for (const text of [initialSyncDiagnosticText, recoveryDiagnosticText]) {
    expect(text(timing, "zh-CN")).toEqual(detail ? { value, detail } : { value });
  }
});
