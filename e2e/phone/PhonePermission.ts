/** Whether the person lets the app use something: this outlives the app. */
export class PhonePermission {
  #state: "never asked" | "granted" | "refused" | "refused for good" = "never asked";
  #question: ((allow: boolean) => void) | undefined;

  readonly isGranted = (): boolean => this.#state === "granted";
  /** Android says so only as long as it would ask again. */
  readonly isRefused = (): boolean => this.#state === "refused";

  answer(allow: boolean): void {
    if (!this.#question) throw new Error("The phone asks nothing.");
    this.#question(allow);
  }

  /** What an app calls, under the `name` that a package has for it. */
  calls(name: string, turn: (isInFront: boolean) => void) {
    return {
      [`get${name}PermissionsAsync`]: async () => this.#status,
      [`request${name}PermissionsAsync`]: async () => {
        if (this.#status.canAskAgain && !this.isGranted()) await this.#ask(turn);
        return this.#status;
      },
    };
  }

  /** For notifications the package says "denied" before the person was asked, too. */
  get #status() {
    const granted = this.isGranted();
    const canAskAgain = this.#state !== "refused for good";
    return { status: granted ? "granted" : "denied", granted, canAskAgain };
  }

  async #ask(turn: (isInFront: boolean) => void): Promise<void> {
    turn(false);
    const allow = await new Promise<boolean>((resolve) => {
      this.#question = resolve;
    });
    this.#question = undefined;
    const refused = this.isRefused() ? "refused for good" : "refused";
    this.#state = allow ? "granted" : refused;
    // The app hears of the answer first, then that it is in front again.
    setImmediate(() => turn(true));
  }
}
