import { z } from "zod";
import { BrowserApplicationTargetSchema } from "../api/presenceRecords";
import { countNumber } from "../kernel/fields";

/** What a pushed notification of a friend or group request stands for. */
export const RemoteApplicationNotificationSchema = z
  .object({
    schemaVersion: z.literal(1),
    kind: z.literal("velmar-application"),
    scopeKey: z.string(),
    generation: countNumber,
    target: BrowserApplicationTargetSchema,
  })
  .strict();
