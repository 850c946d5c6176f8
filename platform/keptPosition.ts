import type { KeptPosition, KeptPositionSource } from "./messageListTypes";

const ignore = () => {};
const nothing: KeptPosition = { commit: ignore, opened: ignore, drag: ignore, release: ignore };

/** On a phone the list component moves with its content by itself. */
export function useKeptPosition<Row>(_source: KeptPositionSource<Row>): KeptPosition {
  return nothing;
}
