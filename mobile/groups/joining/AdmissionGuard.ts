import type { SessionController } from "../../../core/session/SessionController";

/** Whether a step of a page may go on. */
export type AdmissionCheck = () => boolean;

export interface AdmissionView {
  readonly session: Pick<SessionController, "snapshot">;
  /** Names the page and all that its steps depend on. */
  readonly identity: string;
  readonly isOpen: boolean;
}

/** Tells whether what a page has waited for still belongs to it. */
export class AdmissionGuard {
  #view: AdmissionView | undefined;
  #epoch = 0;
  #isMounted = false;

  /** Called at every drawing. */
  sync(view: AdmissionView): number {
    if (this.#view?.identity !== view.identity) this.#epoch += 1;
    this.#view = view;
    return this.#epoch;
  }

  readonly attach = (): (() => void) => {
    this.#isMounted = true;
    return () => {
      this.#isMounted = false;
      this.#epoch += 1;
    };
  };

  capture(identity: string): AdmissionCheck {
    const noted = this.#view;
    const epoch = this.#epoch;
    const { generation, scope } = noted?.session.snapshot ?? {};
    return () => {
      const now = this.#view;
      if (!this.#isMounted || epoch !== this.#epoch || !now?.isOpen) return false;
      if (now.session !== noted?.session || now.identity !== identity) return false;
      // The live one: the page's own copy may lag behind.
      const live = now.session.snapshot;
      return (
        live.phase === "ready" &&
        live.generation === generation &&
        live.scope?.scopeKey === scope?.scopeKey
      );
    };
  }
}
