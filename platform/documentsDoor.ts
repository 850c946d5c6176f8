import type { PickedFile } from "./pickedFile";

export interface DocumentsDoor {
  /** Lets the person choose one file of a type ("image/gif", or any); undefined when they choose none. */
  readonly pick: (contentType: string) => Promise<PickedFile | undefined>;
}
