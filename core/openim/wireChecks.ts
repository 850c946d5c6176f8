/** Checks for records that come from the messaging library or the service, before a field is used. */

export type WireRecord = Readonly<Record<string, unknown>>;

export function isWireRecord(value: unknown): value is WireRecord {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export function wireRecord(value: unknown, failure = "通讯数据格式不正确。"): WireRecord {
  if (!isWireRecord(value)) throw new Error(failure);
  return value;
}

export function wireText(value: unknown, field: string, longest = Infinity): string {
  if (typeof value !== "string" || value === "" || value.length > longest) {
    throw new Error(`通讯数据缺少 ${field}。`);
  }
  return value;
}

export function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}

export function wireCount(value: unknown, field: string): number {
  if (!isCount(value)) throw new Error(`通讯数据的 ${field} 无效。`);
  return value;
}

/** Some calls resolve with a record whose `errCode` tells that they failed. */
export function refusedOutcome(result: unknown): boolean {
  return isWireRecord(result) && "errCode" in result && result.errCode !== 0;
}

export function validateLimit(limit: unknown): asserts limit is number {
  if (!Number.isInteger(limit) || (limit as number) < 1 || (limit as number) > 100) {
    throw new Error("每页条数必须为 1–100。");
  }
}
