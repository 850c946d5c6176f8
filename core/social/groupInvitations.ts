export * from "./friendInvitations";
export * from "./groupInvitationLink";
export * from "./openGroupInvitation";
export * from "./shareGroupInvitation";
