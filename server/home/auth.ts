import { z } from "zod";
import {
  type AuthSession,
  GeneratedRegisterInputSchema,
  LoginInputSchema,
  RegisterInputSchema,
} from "../../core/kernel/signInRecords";
import { HomeError } from "../failures";
import { networkOf } from "../network";
import { hashPassword, isPassword } from "../secrets";
import type { AccountRow, SessionRow } from "../store/records";
import {
  accountByName,
  assertNameFree,
  assertUsernameFree,
  createAccount,
  userRecord,
} from "./accounts";
import { accountWithPassword, inTurn } from "./passwords";
import { accountRoute, type HomeRequest, openRoute, type Route, readBody } from "./route";
import { accessToken, imToken, openSession, prolongSession, revokeSession } from "./sessions";

const registration = z.union([GeneratedRegisterInputSchema, RegisterInputSchema]);

export const authRoutes: Route[] = [
  openRoute("POST", "/v1/auth/register", async (request) => {
    const input = await readBody(request, registration);
    return signIn(request, await register(request, input));
  }),
  openRoute("POST", "/v1/auth/login", async (request) => {
    const { username, password } = await readBody(request, LoginInputSchema);
    const claimed = accountByName(request.hub, username);
    return signIn(request, await accountWithPassword(request, claimed, password, username));
  }),
  accountRoute("GET", "/v1/auth/me", ({ hub, account, session, query }) => {
    const user = userRecord(account);
    if (query.get("session") !== "1") return user;
    // Earlier versions of the app give up a sign-in whose end is another one than they know.
    const { platform, expiresAt } = query.has("prolong") ? prolongSession(hub, session) : session;
    // A page that was loaded again begins with it.
    hub.leftSignIns.comeBack(session.id);
    return { platform, expiresAt, user };
  }),
  accountRoute("POST", "/v1/auth/im-token", ({ hub, session }) => ({
    token: imToken(hub, session),
    userId: session.userID,
  })),
  accountRoute("POST", "/v1/auth/logout", ({ hub, session, query }) => {
    if (query.get("unless") === "used") hub.leftSignIns.leave(session.id);
    else revokeSession(hub, session, "expired");
    return undefined;
  }),
];

async function register(
  request: HomeRequest,
  input: z.infer<typeof registration>,
): Promise<AccountRow> {
  const { hub } = request;
  const requestId = "requestId" in input ? input.requestId.toLowerCase() : undefined;
  const earlier = () => hub.tables.account.marked(`request ${requestId}`)[0];
  if (requestId && earlier()) return repeated(request, earlier(), input);
  const network = networkOf(request.address);
  const assertRoom = () => {
    if (!hub.allowance.has(network, "accounts")) throw new HomeError(429, "RATE_LIMITED");
  };
  assertRoom();
  const password = await inTurn(request, () => hashPassword(input.password));
  // The same request may have come twice and gone ahead during the wait.
  if (requestId && earlier()) return repeated(request, earlier(), input);
  assertRoom();
  assertNameFree(hub, input.displayName);
  const username = "username" in input ? input.username : undefined;
  if (username) assertUsernameFree(hub, username);
  const account = createAccount(hub, {
    displayName: input.displayName,
    password,
    // Rules that are not published yet can't have been accepted.
    acceptedRevision: Math.min(input.policyRevision ?? 0, hub.instance.policy?.revision ?? 0),
    ...(requestId ? { requestId } : undefined),
    ...(username ? { username } : undefined),
  });
  // Only those that were really made count.
  hub.save();
  hub.allowance.take(network, "accounts", 0);
  if (!hub.allowance.has(network, "accounts")) {
    const whose = `the network of ${request.address}`;
    console.error(`No more new accounts from ${whose} for up to a day: there were too many.`);
  }
  return account;
}

/** A registration sent again leads to the account that it made. */
async function repeated(
  request: HomeRequest,
  account: AccountRow | undefined,
  input: { displayName: string; password: string },
): Promise<AccountRow> {
  const isSame =
    account?.displayName === input.displayName &&
    (await inTurn(request, () => isPassword(input.password, account.password)));
  const isCurrent = account && request.hub.account(account.userID)?.password === account.password;
  if (!isSame || !isCurrent) throw new HomeError(409, "REGISTRATION_CHANGED");
  return account;
}

function signIn({ hub, headers }: HomeRequest, account: AccountRow): AuthSession {
  const given = headers.get("x-velmar-platform");
  const platform: SessionRow["platform"] = given === "android" || given === "ios" ? given : "web";
  // Only browsers tell which page asks.
  const session = openSession(hub, account.userID, platform, headers.has("origin"));
  return {
    accessToken: accessToken(hub, session),
    expiresAt: session.expiresAt,
    user: userRecord(account),
    im: { token: imToken(hub, session), userId: account.userID },
  };
}
