import { fetch } from "expo/fetch";
import { namedRequestFailure } from "./certificateFailure";

const streamingFetch = fetch as unknown as typeof globalThis.fetch;

/** The request function whose answers can be read while they arrive. */
export const apiFetch: typeof globalThis.fetch = async (...request) => {
  try {
    return await streamingFetch(...request);
  } catch (failure) {
    throw namedRequestFailure(failure);
  }
};
