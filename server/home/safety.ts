import { randomUUID } from "node:crypto";
import { z } from "zod";
import {
  CreateSafetyReportSchema,
  DeletionProofSchema,
  type DeletionStatus,
  PublicRequestDeletionSchema,
  type PublicSafetyPolicy,
  RequestDeletionSchema,
  type SafetyPolicy,
  type SafetyReport,
  type SafetyTarget,
} from "../../core/api/safetyRecords";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { readableMessages } from "../im/conversations";
import { sha256 } from "../secrets";
import type { AccountRow } from "../store/records";
import { END } from "../store/sight";
import { accountByName, changeAccount } from "./accounts";
import { accountWithPassword } from "./passwords";
import { namedMessage, namedPlace, preview } from "./pins";
import {
  type AccountRequest,
  accountRoute,
  cutPage,
  type HomeRequest,
  itemsAfter,
  openRoute,
  type Route,
  readBody,
} from "./route";

const NO_POLICY: PublicSafetyPolicy = { revision: 0, publishedAt: 0, policy: null };
const REPORTS_PER_PAGE = 30;

export const safetyRoutes: Route[] = [
  openRoute("GET", "/v1/safety/policy", ({ hub }) => policyOf(hub)),
  accountRoute("GET", "/v1/safety/consent", ({ hub, account }) => consentOf(hub, account)),
  accountRoute("POST", "/v1/safety/consent", async (request) => {
    const { hub, account } = request;
    const { revision } = await readBody(request, z.object({ revision: z.number().int().min(0) }));
    if (revision !== policyOf(hub).revision) throw new HomeError(409, "SAFETY_CHANGED");
    return consentOf(hub, changeAccount(hub, account.userID, { acceptedRevision: revision }));
  }),
  accountRoute("POST", "/v1/safety/reports", async (request) => {
    const { hub, account } = request;
    const { requestId, ...report } = await readBody(request, CreateSafetyReportSchema);
    const known = hub.tables.report.get(account.userID, requestId.toLowerCase());
    if (known) return known.report;
    takeAllowance(hub, account, report.details);
    const now = hub.now();
    const stored: SafetyReport = {
      ...report,
      id: randomUUID(),
      evidence: evidenceOf(request, report.target),
      status: "open",
      revision: 0,
      createdAt: now,
      updatedAt: now,
      response: "",
    };
    hub.store.put("report", account.userID, requestId.toLowerCase(), { report: stored });
    return stored;
  }),
  accountRoute("GET", "/v1/safety/reports", ({ hub, account, query }) => {
    const reports = [...hub.tables.report.of(account.userID).values()]
      .map(({ report }) => report)
      .reverse();
    const left = itemsAfter(reports, query.get("cursor"), ({ id }) => id);
    return cutPage(left, REPORTS_PER_PAGE, ({ id }) => id);
  }),
  accountRoute("POST", "/v1/safety/deletion", async (request) => {
    const input = await readBody(request, RequestDeletionSchema);
    return requestDeletion(request, request.account, input);
  }),
  openRoute("POST", "/v1/safety/public-deletion", async (request) => {
    const input = await readBody(request, PublicRequestDeletionSchema);
    const account = accountByName(request.hub, input.username);
    return requestDeletion(request, account, input, input.username);
  }),
  openRoute("POST", "/v1/safety/deletion-status", async (request) => {
    const { id, secret } = await readBody(request, DeletionProofSchema);
    const deletion = request.hub.tables.deletion.get(id.toLowerCase());
    if (deletion?.secretHash !== sha256(secret)) throw new HomeError(404, "SAFETY_NOT_FOUND");
    return deletion.status;
  }),
];

function takeAllowance(hub: Hub, { userID }: AccountRow, text = ""): void {
  if (!hub.allowance.take(userID, "records", text.length)) throw new HomeError(429, "RATE_LIMITED");
}

/** Who said what: the message may be gone when somebody looks at the report. */
function evidenceOf(request: AccountRequest, target: SafetyTarget): string {
  if (target.kind !== "message") return "";
  const { hub, account } = request;
  const place = namedPlace(request, target.conversation);
  const message = namedMessage(hub, place, target.message);
  const { lastOrder = END, ...sight } = readableMessages(hub, account.userID, place);
  if (!message || !hub.store.messages.isSeen(sight, message.seq)) {
    throw new HomeError(404, "SAFETY_NOT_FOUND");
  }
  const { senderNickname, sendID, sendTime, arrivalTime = sendTime } = message;
  const sent = `${senderNickname.slice(0, 64)} (${sendID}), ${new Date(arrivalTime).toISOString()}`;
  // Whoever reports gets this back, and must not read what was written after they had left.
  return message.order > lastOrder ? `${sent}, changed since` : `${sent}: ${preview(message)}`;
}

/** Publishes new rules, which every account then has to accept. */
export function publishPolicy(hub: Hub, policy: SafetyPolicy): void {
  const revision = policyOf(hub).revision + 1;
  const published = { revision, publishedAt: hub.now(), policy };
  hub.store.put("instance", "", "", { ...hub.instance, policy: published });
  hub.save();
}

function policyOf(hub: Hub): PublicSafetyPolicy {
  return hub.instance.policy ?? NO_POLICY;
}

function consentOf(hub: Hub, { acceptedRevision }: AccountRow) {
  return { requiredRevision: policyOf(hub).revision, acceptedRevision };
}

/** The request is kept for the server's owner; the receipt's secret alone can follow it. */
async function requestDeletion(
  request: HomeRequest,
  claimed: AccountRow | undefined,
  { id, secret, password }: { id: string; secret: string; password: string },
  name?: string,
): Promise<DeletionStatus> {
  const { hub } = request;
  const account = await accountWithPassword(request, claimed, password, name);
  const secretHash = sha256(secret);
  const known = hub.tables.deletion.get(id.toLowerCase());
  if (known) {
    if (known.secretHash !== secretHash) throw new HomeError(409, "SAFETY_CHANGED");
    return known.status;
  }
  takeAllowance(hub, account);
  const now = hub.now();
  const status: DeletionStatus = {
    id,
    status: "requested",
    revision: 0,
    createdAt: now,
    updatedAt: now,
    response: "",
  };
  const row = { userID: account.userID, secretHash, status };
  hub.store.put("deletion", id.toLowerCase(), "", row);
  return status;
}
