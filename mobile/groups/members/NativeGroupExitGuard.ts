/** How a page stands to its group. Every change of it but the last two makes another view. */
export interface GroupPageView {
  readonly controller: object;
  readonly groupId: string;
  readonly scopeKey: string | undefined;
  readonly generation: number;
  readonly active: boolean;
  readonly ready: boolean;
  readonly groupsRevision: number;
  readonly recoveryRevision: number;
}

export interface GroupExitCapture {
  readonly viewEpoch: number;
  readonly confirmationEpoch: number;
}

const VIEW_FIELDS = [
  "controller",
  "groupId",
  "scopeKey",
  "generation",
  "active",
  "ready",
] as const satisfies readonly (keyof GroupPageView)[];

/** Knows whether an attempt still belongs to the view in which it began, and whether anything happened since. */
export class NativeGroupExitGuard {
  viewEpoch = 0;
  confirmationEpoch = 0;
  view: GroupPageView | undefined;

  update(view: GroupPageView): void {
    const known = this.view;
    if (!known || VIEW_FIELDS.some((field) => known[field] !== view[field])) {
      this.invalidate();
    } else if (
      known.groupsRevision !== view.groupsRevision ||
      known.recoveryRevision !== view.recoveryRevision
    ) {
      this.confirmationEpoch += 1;
    }
    this.view = { ...view };
  }

  /** Nothing captured so far counts any more. */
  invalidate(): void {
    this.viewEpoch += 1;
    this.confirmationEpoch += 1;
  }

  capture(): GroupExitCapture | undefined {
    if (!this.#isShown()) return undefined;
    this.confirmationEpoch += 1;
    return { viewEpoch: this.viewEpoch, confirmationEpoch: this.confirmationEpoch };
  }

  visible(capture: GroupExitCapture): boolean {
    return this.#isShown() && capture.viewEpoch === this.viewEpoch;
  }

  /** Since the capture no group has changed and no connection was lost. */
  canConfirm(capture: GroupExitCapture): boolean {
    return this.visible(capture) && capture.confirmationEpoch === this.confirmationEpoch;
  }

  #isShown(): boolean {
    const { view } = this;
    return view?.scopeKey !== undefined && view.active && view.ready;
  }
}
