import type { AccountScope } from "../../kernel/accountScope";
import type { SessionController } from "../../session/SessionController";

export interface SessionBinding {
  /** Absent while nobody is signed in. */
  readonly scope: AccountScope | undefined;
  /** True as long as the same account is in the same sign-in. */
  readonly isCurrent: () => boolean;
}

/** Remembers the sign-in that an action began in, so that it ends with it. */
export function bindSession(session: Pick<SessionController, "snapshot">): SessionBinding {
  const { scope, generation } = session.snapshot;
  return {
    scope,
    isCurrent: () => {
      const { snapshot } = session;
      return snapshot.generation === generation && snapshot.scope?.scopeKey === scope?.scopeKey;
    },
  };
}
