export * from "./authorityUpdates";
export * from "./MessageAuthorityProjection";
export * from "./MessageAuthoritySession";
