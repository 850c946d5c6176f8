interface Observed {
  readonly ownerId: string;
  readonly scopeKey: string;
  readonly generation: number;
  revision: number;
  /** A deletion whose notifications are not all confirmed gone. */
  pending: number | undefined;
}

/** Remembers that messages were deleted until their notifications are gone. */
export class NativeNotificationDeletionCleanup {
  #current: Observed | undefined;

  capture(ownerId: string, scopeKey: string, generation: number, revision: number) {
    let current = this.#current;
    if (
      current?.ownerId !== ownerId ||
      current.scopeKey !== scopeKey ||
      current.generation !== generation
    ) {
      current = { ownerId, scopeKey, generation, revision: 0, pending: undefined };
      this.#current = current;
    }
    if (revision > 0 && revision !== current.revision) current.pending = revision;
    current.revision = revision;

    const captured = current;
    const { pending } = current;
    return {
      deletionChanged: pending !== undefined,
      /** A deletion that came meanwhile stays. */
      confirm: () => {
        if (captured.pending === pending) captured.pending = undefined;
      },
    };
  }
}
