import { OpenImErrorCode } from "../../core/openim/library/values";
import { ServiceError } from "../failures";
import { looksOf } from "../foldedName";
import type { Hub } from "../Hub";
import { isNameTaken } from "../home/accounts";

/** Nobody speaks in a group under a name that leads to somebody else, there or anywhere on the server. */
export function assertNicknameFree(hub: Hub, groupID: string, own: string, name: string): void {
  if (isNameTaken(hub, name, own) || isNicknameTaken(hub, groupID, own, name)) {
    throw new ServiceError(OpenImErrorCode.DuplicateKey, "DISPLAY_NAME_TAKEN");
  }
}

/**
 * What a group calls somebody who has chosen no name there. "" stands for the account's name; where another member
 * has chosen that one, it is the username.
 */
export function givenNickname(hub: Hub, groupID: string, own: string): string {
  const { displayName = "", username } = hub.account(own) ?? {};
  return isNicknameTaken(hub, groupID, own, displayName) ? `@${username}` : "";
}

function isNicknameTaken({ tables }: Hub, groupID: string, own: string, name: string): boolean {
  const alike = new Set(looksOf(name).flatMap((look) => tables.member.marked(look)));
  if (alike.size === 0) return false;
  return [...tables.member.of(groupID)].some(
    ([id, member]) => id !== own && member.leftSeq === undefined && alike.has(member),
  );
}
