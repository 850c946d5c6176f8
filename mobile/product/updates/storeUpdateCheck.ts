/** What a person is told: a newer version, that there is none, or that the store did not answer. */
export type UpdateOutcome = { readonly version: string } | "current" | "unavailable";
export type PresentUpdate = (outcome: UpdateOutcome) => void;

/** The version that was offered last. */
export interface UpdateOffer {
  readonly version: string;
  readonly at: number;
}

export interface OfferHistory {
  /** Whatever was stored. */
  readonly read: () => Promise<unknown>;
  readonly save: (offer: UpdateOffer) => Promise<void>;
}

export interface StoreUpdateCheck {
  /** By hand the outcome is always told; by itself only a newer version, once a day. */
  readonly check: (mode: "automatic" | "manual", present: PresentUpdate) => Promise<void>;
}

const HOUR_MS = 3_600_000;
const DAY_MS = 86_400_000;

/** Asks the store for a newer version, one question at a time for everybody who wants to know. */
export function createStoreUpdateCheck(
  fetchVersion: () => Promise<string | undefined>,
  isInFront: () => boolean,
  history: OfferHistory,
): StoreUpdateCheck {
  let running: Promise<void> | undefined;
  let askedByHand: PresentUpdate | undefined;
  let lastOffer: unknown;
  let nextAutomaticAt = 0;

  const offer = async (version: string, present: PresentUpdate) => {
    // A record that can't be read counts as none: the version is offered once more.
    lastOffer ??= await history.read().catch(() => undefined);
    const now = Date.now();
    if (!isInFront() || (!askedByHand && !shouldOfferUpdate(version, lastOffer, now))) return;
    const made = { version, at: now };
    lastOffer = made;
    (askedByHand ?? present)({ version });
    // Without it the version is only offered again after a restart.
    await history.save(made).catch(() => undefined);
  };

  const ask = async (present: PresentUpdate) => {
    let version: string | undefined;
    try {
      version = await fetchVersion();
    } catch {
      if (isInFront()) askedByHand?.("unavailable");
      return;
    }
    if (!isInFront()) return;
    nextAutomaticAt = Date.now() + HOUR_MS;
    if (version === undefined) askedByHand?.("current");
    else await offer(version, present);
  };

  return {
    check(mode, present) {
      if (mode === "automatic" && Date.now() < nextAutomaticAt) {
        return running ?? Promise.resolve();
      }
      if (mode === "manual") askedByHand = present;
      running ??= ask(present).finally(() => {
        running = undefined;
        askedByHand = undefined;
      });
      return running;
    },
  };
}

export function shouldOfferUpdate(version: string, stored: unknown, now: number): boolean {
  if (typeof stored !== "object" || stored === null) return true;
  const offer = stored as Partial<Record<keyof UpdateOffer, unknown>>;
  if (offer.version !== version || typeof offer.at !== "number") return true;
  const age = now - offer.at;
  return age < 0 || age >= DAY_MS;
}
