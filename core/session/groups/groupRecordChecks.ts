/*
 * Parses values against a schema and turns a mismatch into a CoreError whose code names the side
 * it came from: INVALID_GROUP for a caller's input, INVALID_RESPONSE for an answer.
 */
import type { z } from "zod";
import { CoreError } from "../../kernel/CoreError";

type Schema<Output> = z.ZodType<Output, z.ZodTypeDef, unknown>;

export function groupInput<Output>(schema: Schema<Output>, value: unknown): Output {
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  throw new CoreError("INVALID_GROUP", "群组操作的输入不正确，请检查后重试。");
}

export function groupResponse<Output>(schema: Schema<Output>, value: unknown): Output {
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  throw new CoreError("INVALID_RESPONSE", "群组信息格式不正确，请重新加载。");
}
