import { randomBytes, randomInt, randomUUID } from "node:crypto";
import { DEFAULT_ACCOUNT_PREFERENCES, DEFAULT_USERNAME_RULE, type User } from "../../core/index";
import { HomeError } from "../failures";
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

export function findAccount(
  hub: Hub,
  isWanted: (account: AccountRow) => boolean,
): Stored<AccountRow> | undefined {
  for (const [, , account] of hub.tables.account.entries()) {
    if (isWanted(account)) return account;
  }
  return undefined;
}

/** People sign in with either name, so one name leads to one account. */
export function accountByName(hub: Hub, name: string): Stored<AccountRow> | undefined {
  const username = name.replace(/^@/, "").toLowerCase();
  return (
    findAccount(hub, (account) => account.username === username) ??
    findAccount(hub, (account) => sameName(account.displayName, name))
  );
}

export function assertNameFree(hub: Hub, displayName: string, own?: string): void {
  const holder = findAccount(
    hub,
    (account) =>
      account.userID !== own &&
      (sameName(account.displayName, displayName) || sameName(account.username, displayName)),
  );
  if (holder) throw new HomeError(409, "DISPLAY_NAME_TAKEN");
}

function sameName(a: string, b: string): boolean {
  return a.normalize("NFKC").toLowerCase() === b.normalize("NFKC").toLowerCase();
}

export function changeAccount(hub: Hub, userID: string, change: Partial<AccountRow>): AccountRow {
  const row = hub.account(userID);
  if (!row) throw new HomeError(404, "USER_NOT_FOUND");
  const { order: _, ...account } = row;
  const changed = { ...account, ...change };
  hub.store.put("account", userID, "", changed);
  return changed;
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
    if (!accountByName(hub, username)) return username;
  }
  throw new HomeError(503, "USERNAME_RANGE_EXHAUSTED");
}
