export * from "./GroupAdmissionDrafts";
export * from "./GroupManagementDrafts";
export * from "./groupDraftRules";
export * from "./groupReceiptVisibility";
