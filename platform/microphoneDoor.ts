export interface MicrophoneDoor {
  /** Never asks. */
  readonly isAllowed: () => Promise<boolean>;
  /** Asks; false when it is refused. */
  readonly request: () => Promise<boolean>;
}
