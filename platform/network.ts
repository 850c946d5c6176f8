import type { NetworkDoor } from "./doors";

/** The phone tells through its sockets alone. */
export const network: NetworkDoor | undefined = undefined;
