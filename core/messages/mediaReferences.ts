export * from "./attachments";
export * from "./fileDisplay";
export * from "./images";
export * from "./mediaLimits";
