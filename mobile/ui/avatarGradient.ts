const gradients = [
  ["#f29a6f", "#e86f47"],
  ["#c6a0f3", "#a777dd"],
  ["#82baf3", "#518cce"],
  ["#78cba4", "#45a579"],
  ["#ed9ec4", "#d575a5"],
  ["#f2ce7d", "#d6a742"],
  ["#80d0da", "#4daaba"],
] as const;

export type AvatarGradient = (typeof gradients)[number];

/** The same two colours, top and bottom, for the same text everywhere. */
export function avatarGradient(seed: string): AvatarGradient {
  let hash = 0;
  for (const character of seed) {
    hash = (Math.imul(hash, 31) + (character.codePointAt(0) ?? 0)) | 0;
  }
  return gradients[Math.abs(hash % gradients.length)] as AvatarGradient;
}
