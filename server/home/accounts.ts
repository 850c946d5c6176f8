import { randomBytes, randomInt, randomUUID } from "node:crypto";
import { DEFAULT_ACCOUNT_PREFERENCES } from "../../core/api/accountRecords";
import { DEFAULT_USERNAME_RULE, type User } from "../../core/kernel/signInRecords";
import { HomeError } from "../failures";
import { folded, isMisleading, looksOf } from "../foldedName";
import type { Hub } from "../Hub";
import type { AccountRow, Stored } from "../store/records";

export function userRecord({ id, username, displayName, userID, avatarVersion }: AccountRow): User {
  return {
    id,
    username,
    displayName,
    openImUserId: userID,
    ...(avatarVersion ? { avatarVersion } : undefined),
  };
}

/** People sign in with either name, so one name leads to one account. */
export function accountByName(hub: Hub, name: string): Stored<AccountRow> | undefined {
  const { account } = hub.tables;
  const username = name.replace(/^@/, "").toLowerCase();
  const alike = account.marked(`name ${folded(name)}`);
  return (
    account.marked(`username ${username}`)[0] ??
    // Older servers took names that differ in their blanks only.
    alike.find(({ displayName }) => spelled(displayName) === spelled(name)) ??
    alike[0]
  );
}

function spelled(name: string): string {
  return name.normalize("NFKC").toLowerCase();
}

export function assertNameFree(hub: Hub, displayName: string, own?: string): void {
  if (isMisleading(displayName)) throw new HomeError(400, "VALIDATION_ERROR");
  if (isNameTaken(hub, displayName, own)) throw new HomeError(409, "DISPLAY_NAME_TAKEN");
}

/** Whether somebody else goes by this name, or by one that looks like it. */
export function isNameTaken({ tables: { account } }: Hub, name: string, own?: string): boolean {
  return looksOf(name)
    .flatMap((look) => [
      ...account.marked(`name ${look}`),
      // Usernames are shown with an "@" before them.
      ...account.marked(`shown ${look.replace(/^@/, "")}`),
    ])
    .some(({ userID }) => userID !== own);
}

export function assertUsernameFree(hub: Hub, username: string): void {
  if (!isUsernameFree(hub, username)) throw new HomeError(409, "USERNAME_TAKEN");
}

function isUsernameFree(hub: Hub, username: string): boolean {
  return !isNameTaken(hub, username) && !isNameTaken(hub, `@${username}`);
}

export function changeAccount(hub: Hub, userID: string, change: Partial<AccountRow>): AccountRow {
  const row = hub.account(userID);
  if (!row) throw new HomeError(404, "USER_NOT_FOUND");
  const changed = { ...row, ...change };
  hub.store.put("account", userID, "", changed);
  return changed;
}

/** For what an account has the server keep, or tell others. */
export function takeShare(hub: Hub, userID: string, bytes = 0): void {
  if (!hub.allowance.take(userID, "texts", bytes)) throw new HomeError(429, "RATE_LIMITED");
}

export function createAccount(
  hub: Hub,
  input: Pick<AccountRow, "displayName" | "password" | "acceptedRevision" | "requestId"> & {
    username?: string;
  },
): AccountRow {
  const userID = randomBytes(32).toString("hex");
  const account: AccountRow = {
    ...input,
    id: randomUUID(),
    userID,
    username: input.username ?? freeUsername(hub),
    createdAt: hub.now(),
    preferences: DEFAULT_ACCOUNT_PREFERENCES,
  };
  hub.store.put("account", userID, "", account);
  return account;
}

function freeUsername(hub: Hub): string {
  const { prefix, minimum, maximum } = DEFAULT_USERNAME_RULE;
  for (let attempt = 0; attempt < 100; attempt += 1) {
    const username = `${prefix}${randomInt(minimum, maximum + 1)}`;
    if (isUsernameFree(hub, username)) return username;
  }
  throw new HomeError(503, "USERNAME_RANGE_EXHAUSTED");
}
