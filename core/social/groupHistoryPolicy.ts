export * from "./GroupHistoryEditor";
export * from "./groupHistoryRecords";
