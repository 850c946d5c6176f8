import type { OtherWindowsDoor, WindowNews } from "../../platform/otherWindowsDoor";

/** Windows that restore the same kept sign-in share it at the server too: closing one must not end it for the others. */
export class SharedSignIn {
  readonly #windows: OtherWindowsDoor;
  readonly #windowId: string;
  readonly #others = new Set<string>();
  #signIn: string | undefined;

  constructor(windows: OtherWindowsDoor, windowId: string) {
    this.#windows = windows;
    this.#windowId = windowId;
  }

  /** `signIn` names it without giving it away. */
  use(signIn: string): void {
    this.#signIn = signIn;
    this.#others.clear();
    this.#tell("uses", signIn);
  }

  hear(news: WindowNews): void {
    if (!("signIn" in news) || news.signIn !== this.#signIn) return;
    if (news.kind === "leaves") this.#others.delete(news.windowId);
    else this.#others.add(news.windowId);
    if (news.kind === "uses") this.#tell("also-uses", news.signIn);
  }

  /** This window closes; true when no other one uses the sign-in. */
  leave(): boolean {
    if (this.#signIn !== undefined) this.#tell("leaves", this.#signIn);
    return this.#others.size === 0;
  }

  #tell(kind: "uses" | "also-uses" | "leaves", signIn: string): void {
    this.#windows.tell({ kind, signIn, windowId: this.#windowId });
  }
}
