/**
 * Facts about how one immutable list follows from another, kept beside the lists.
 * A value lives as long as both lists do, and keeps neither of them alive.
 */
export class SideTable<List extends object, Value> {
  // From the earlier list to the later one: the other way round, the newest list would hold every old one.
  readonly #followers = new WeakMap<List, WeakMap<List, Value>>();

  set(previous: List, next: List, value: Value): void {
    this.watch(previous);
    this.#followers.get(previous)?.set(next, value);
  }

  get(previous: List, next: List): Value | undefined {
    return this.#followers.get(previous)?.get(next);
  }

  /** Marks a list as read by someone who will ask how the next one follows from it. */
  watch(list: List): void {
    if (!this.#followers.has(list)) this.#followers.set(list, new WeakMap());
  }

  isWatched(list: List): boolean {
    return this.#followers.has(list);
  }
}
