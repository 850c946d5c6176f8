const AHEAD = 160;

/** Knows when the end of a scrolled list comes near. The end is marked by the cursor of the page that follows. */
export class EndOfList {
  #height = 0;
  #offset = 0;
  #marker: { readonly cursor: string; readonly y: number } | undefined;

  resized(height: number): void {
    this.#height = height;
  }

  scrolled(offset: number): void {
    this.#offset = offset;
  }

  placed(cursor: string, y: number): void {
    this.#marker = { cursor, y };
  }

  isNear(cursor: string): boolean {
    const marker = this.#marker;
    return (
      marker?.cursor === cursor &&
      this.#height > 0 &&
      marker.y <= this.#offset + this.#height + AHEAD
    );
  }
}
