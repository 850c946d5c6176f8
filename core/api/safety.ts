import type { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import type { ApiCore } from "./ApiCore";
import type { SafetyOperations } from "./contract";
import { invalidResponse } from "./readResponse";
import {
  DeletionStatusSchema,
  PublicSafetyPolicySchema,
  SafetyConsentSchema,
  SafetyReportPageSchema,
  SafetyReportSchema,
} from "./safetyRecords";
import { request, type SessionCall } from "./transport";

/** The server judges what these operations send; only its answers are checked here. */
export function safetyOperations(core: ApiCore): SafetyOperations {
  const signedIn = <Schema extends z.ZodTypeAny>(call: SafetyCall<Schema>) =>
    safetyRequest(core, call, "signed-in");

  return {
    policy: (signal) =>
      safetyRequest(
        core,
        { method: "GET", path: "policy", schema: PublicSafetyPolicySchema, signal },
        "public-read",
      ),
    consent: (signal) =>
      signedIn({ method: "GET", path: "consent", schema: SafetyConsentSchema, signal }),
    accept: (revision) =>
      signedIn({
        method: "POST",
        path: "consent",
        body: { revision },
        schema: SafetyConsentSchema,
      }),
    report: (report) =>
      signedIn({
        method: "POST",
        path: "reports",
        body: report,
        schema: SafetyReportSchema,
      }),
    reports: (cursor, signal) =>
      signedIn({
        method: "GET",
        path: cursor === undefined ? "reports" : `reports?cursor=${encodeURIComponent(cursor)}`,
        schema: SafetyReportPageSchema,
        signal,
      }),
    requestDeletion: (deletion) =>
      signedIn({
        method: "POST",
        path: "deletion",
        body: deletion,
        schema: DeletionStatusSchema,
      }),
    publicDeletion: (deletion) =>
      safetyRequest(
        core,
        {
          method: "POST",
          path: "public-deletion",
          body: deletion,
          schema: DeletionStatusSchema,
        },
        "public",
      ),
    deletionStatus: async (proof, signal) => {
      const status = await safetyRequest(
        core,
        {
          method: "POST",
          path: "deletion-status",
          body: proof,
          schema: DeletionStatusSchema,
          signal,
        },
        "public-read",
      );
      if (status.id !== proof.id) throw invalidResponse();
      return status;
    },
  };
}

type SafetyCall<Schema extends z.ZodTypeAny> = Pick<
  SessionCall<Schema>,
  "method" | "path" | "body" | "schema" | "signal"
>;

/** A public read goes without a token and asks the confirmed instance even when nobody is signed in. */
type Access = "signed-in" | "public" | "public-read";

async function safetyRequest<Schema extends z.ZodTypeAny>(
  core: ApiCore,
  call: SafetyCall<Schema>,
  access: Access,
): Promise<z.infer<Schema>> {
  const token = access === "signed-in" ? core.requireSession().accessToken : undefined;
  const { generation } = core;
  const expectedInstance =
    core.session?.authority.instanceId ?? (access === "public-read" ? core.instanceId : undefined);
  const result = await request(core, {
    method: call.method,
    path: `/v1/safety/${call.path}`,
    body: call.body,
    schema: call.schema,
    signal: call.signal,
    token,
    expectedInstance,
  });
  if (
    core.generation !== generation ||
    (access === "public-read" &&
      expectedInstance !== undefined &&
      expectedInstance !== core.instanceId)
  ) {
    throw new CoreError("STALE_SESSION", "账号已变化，请重新操作。");
  }
  return result;
}
