/**
 * Outlives a page that is loaded again, and ends with its tab. A tab that is duplicated takes a copy along. Nothing
 * here fails: what a browser refuses to keep is simply lost with the page.
 */
export interface TabStoreDoor {
  /** Undefined also for what can't be opened any more. */
  readonly read: (name: string) => Promise<string | undefined>;
  /** Sealed: no other page and no file of the browser shows the text. */
  readonly write: (name: string, text: string) => Promise<void>;
  readonly remove: (name: string) => void;
  /** Removes everything. */
  readonly clear: () => void;
}
