import { fetch } from "expo/fetch";

/** The request function whose answers can be read while they arrive. */
export const apiFetch = fetch as unknown as typeof globalThis.fetch;
