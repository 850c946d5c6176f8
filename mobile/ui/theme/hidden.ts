/** For pictures beside a text that says the same: neither read out nor touched. */
export const decoration = {
  "aria-hidden": true,
  importantForAccessibility: "no-hide-descendants",
} as const;
