import {
  MAX_PUSH_DEVICES_PER_ACCOUNT,
  PUSH_DEVICE_REGISTRATION_TTL_MS,
  type PushDeviceBinding,
  type PushDeviceIdentity,
  PushDeviceIdentitySchema,
  PushDeviceRegistrationSchema,
  type PushDeviceRevocation,
  PushDeviceRevocationSchema,
} from "../../core/api/pushRecords";
import { HomeError } from "../failures";
import { keepReceipt } from "../receipts";
import { sha256 } from "../secrets";
import { takeShare } from "./accounts";
import { type AccountRequest, accountRoute, type Route, readBody } from "./route";

interface Receipt {
  appliedRevision: number;
  changeHash: string;
}

/** Keeps which devices want notifications. Nothing is sent: that takes an outside push service. */
export const pushDeviceRoutes: Route[] = [
  accountRoute("POST", "/v1/push-devices/resolve", async (request) => {
    const identity = await readBody(request, PushDeviceIdentitySchema);
    const binding = bindingOf(request, identity);
    const callerSessionId = request.session.id;
    return { callerSessionId, ...(binding ? { binding } : undefined) };
  }),
  accountRoute("POST", "/v1/push-devices/register", async (request) => {
    const { token: _, ...input } = await readBody(request, PushDeviceRegistrationSchema);
    return change(request, input, "registered");
  }),
  accountRoute("POST", "/v1/push-devices/revoke", async (request) =>
    change(request, await readBody(request, PushDeviceRevocationSchema), "revoked"),
  ),
];

function change(
  request: AccountRequest,
  input: PushDeviceRevocation,
  state: PushDeviceBinding["state"],
) {
  const { hub, account, session } = request;
  const { requestId, expectedSessionId, expectedRevision, ...identity } = input;
  const callerSessionId = session.id;
  const { platform } = session;
  if (platform === "web") throw new HomeError(409, "PUSH_DEVICE_PLATFORM_MISMATCH");
  const current = bindingOf(request, identity);
  const key = `push ${requestId.toLowerCase()}`;
  const changeHash = sha256(JSON.stringify([state, input]));
  const earlier = hub.tables.receipt.get(account.userID, key)?.answer as Receipt | undefined;
  if (earlier && current) {
    if (earlier.changeHash !== changeHash) throw new HomeError(409, "PUSH_DEVICE_REQUEST_REUSED");
    const { appliedRevision } = earlier;
    return { callerSessionId, binding: current, appliedRevision, replayed: true };
  }
  const isCurrent =
    expectedSessionId.toLowerCase() === session.id && expectedRevision === (current?.revision ?? 0);
  if (!isCurrent || (state === "revoked" && !current)) {
    throw new HomeError(409, "PUSH_DEVICE_CONFLICT");
  }
  const isFull = () =>
    hub.tables.pushDevice.of(account.userID).size >= MAX_PUSH_DEVICES_PER_ACCOUNT;
  if (!current && isFull()) dropEndedDevices(request);
  if (!current && isFull()) {
    throw new HomeError(409, "PUSH_DEVICE_LIMIT_EXCEEDED");
  }
  takeShare(hub, account.userID);
  const appliedRevision = expectedRevision + 1;
  const binding: PushDeviceBinding = {
    ...identity,
    instanceId: hub.shownInstanceId,
    userId: account.id,
    sessionId: session.id,
    platform,
    revision: appliedRevision,
    state,
    verification: "unverified",
    delivery: "unavailable",
    expiresAtMs: hub.now() + PUSH_DEVICE_REGISTRATION_TTL_MS,
  };
  hub.store.put("pushDevice", account.userID, deviceKey(request, identity), { binding });
  const answer: Receipt = { appliedRevision, changeHash };
  keepReceipt(hub, account.userID, key, answer);
  return { callerSessionId, binding, appliedRevision, replayed: false };
}

/** Of devices that have signed out, or were not seen for long. */
function dropEndedDevices({ hub, account }: AccountRequest): void {
  for (const [key, { binding }] of [...hub.tables.pushDevice.of(account.userID)]) {
    const isLive = hub.tables.session.get(binding.sessionId) && binding.expiresAtMs > hub.now();
    if (!isLive) hub.store.drop("pushDevice", account.userID, key);
  }
}

function bindingOf(
  request: AccountRequest,
  identity: PushDeviceIdentity,
): PushDeviceBinding | undefined {
  const { hub, account } = request;
  return hub.tables.pushDevice.get(account.userID, deviceKey(request, identity))?.binding;
}

function deviceKey({ session }: AccountRequest, identity: PushDeviceIdentity): string {
  const { installationId, appId, provider, environment } = identity;
  return JSON.stringify([session.id, installationId.toLowerCase(), appId, provider, environment]);
}
