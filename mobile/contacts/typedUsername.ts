import { z } from "zod";
import { UsernameSchema } from "../../core/kernel/signInRecords";

export const USERNAME_RULE = "3–32 位字母、数字或下划线";

/** People also write a username the way it is shown, with an "@". */
export const TypedUsernameSchema = z
  .string()
  .transform((text) => text.trim().replace(/^@/, ""))
  .pipe(UsernameSchema);
