import type { SessionLease } from "../kernel/SessionScope";
import type { SessionCore } from "./state/SessionCore";

/** Contacts may have changed: screens read them again. */
export function invalidateContacts(core: SessionCore, lease: SessionLease): void {
  core.scope.assertCurrent(lease);
  core.publish({ contactsRevision: core.current.contactsRevision + 1 });
}
