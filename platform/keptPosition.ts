import type { KeptPosition, KeptPositionSource } from "./messageListTypes";

const nothing: KeptPosition = { commit: () => {}, release: () => {} };

/** On a phone the list component moves with its content by itself. */
export function useKeptPosition<Row>(_source: KeptPositionSource<Row>): KeptPosition {
  return nothing;
}
