export interface PageRequestToken {
  readonly identity: string;
  readonly revision: number;
}

/** Admits one read of a list at a time and knows whether its answer still belongs to the list. */
export class NativePageRequestState {
  revision = 0;
  mounted = true;
  active: PageRequestToken | undefined;

  constructor(
    public identity: string,
    public enabled: boolean,
  ) {}

  sync(identity: string, enabled: boolean): void {
    if (identity === this.identity && enabled === this.enabled) return;
    this.identity = identity;
    this.enabled = enabled;
    this.revision += 1;
    this.active = undefined;
  }

  attach(): void {
    this.mounted = true;
  }

  detach(): void {
    this.mounted = false;
    this.active = undefined;
  }

  begin(identity: string, revision: number): PageRequestToken | undefined {
    if (!this.mounted || !this.enabled || this.active) return undefined;
    if (identity !== this.identity || revision !== this.revision) return undefined;
    this.active = { identity, revision };
    return this.active;
  }

  current(token: PageRequestToken): boolean {
    return (
      this.mounted &&
      this.enabled &&
      token === this.active &&
      token.identity === this.identity &&
      token.revision === this.revision
    );
  }

  finish(token: PageRequestToken): boolean {
    if (!this.current(token)) return false;
    this.active = undefined;
    return true;
  }
}
