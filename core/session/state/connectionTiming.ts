export type UnmeasurableReason =
  | "clock-unavailable"
  | "clock-invalid"
  | "ambiguous-events"
  | "connection-interrupted"
  | "sync-failed";

/** State of one measurement. A changed state is always a new record. */
export type ConnectionTiming =
  | { readonly status: "waiting" }
  | { readonly status: "measuring" }
  | { readonly status: "completed"; readonly durationMs: number }
  | { readonly status: "unmeasurable"; readonly reason: UnmeasurableReason };
