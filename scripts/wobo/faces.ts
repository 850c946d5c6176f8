import { colors, ink } from "./figure";

const EYES = [89, 151] as const;
const EYE_Y = 142;

type Point = readonly [number, number];

export function face(eyes: string, mouth: string, blush = 1): string {
  const cheek = (x: number) =>
    `<ellipse cx="${x}" cy="161" rx="${10 * blush}" ry="${6.5 * blush}" fill="${colors.blush}"/>`;
  return cheek(79) + cheek(161) + eyes + mouth;
}

function both(draw: (x: number, side: 1 | -1) => string): string {
  return draw(EYES[0], -1) + draw(EYES[1], 1);
}

export function openEyes([dx, dy]: Point = [0, 0]): string {
  return both((x) => openEye(x + dx, EYE_Y + dy));
}

/** Arched up they laugh, hanging down they sleep. */
export function shutEyes(arch: number): string {
  return both((x) => shutEye(x, arch));
}

export function wink(): string {
  return shutEye(EYES[0], 10) + openEye(EYES[1], EYE_Y);
}

function openEye(x: number, y: number): string {
  return `<g transform="translate(${x} ${y})">
    <ellipse rx="10.5" ry="13.5" fill="${ink}"/>
    <circle cx="-3" cy="-5" r="4.5" fill="#fff"/><circle cx="4" cy="5" r="2.2" fill="#fff"/></g>`;
}

function shutEye(x: number, arch: number): string {
  return `<path d="M${x - 12} ${EYE_Y + arch / 2}Q${x} ${EYE_Y - arch * 1.2} ${x + 12} ${EYE_Y + arch / 2}" stroke="${ink}" stroke-width="6"/>`;
}

/** Round with fright. */
export function wideEyes(pupil: number): string {
  return both(
    (x) => `<g transform="translate(${x} ${EYE_Y - 2})">
      <ellipse rx="15" ry="17" fill="#fff" stroke="${ink}" stroke-width="4"/>
      <circle r="${pupil}" fill="${ink}"/><circle cx="-2.5" cy="-2.5" r="2.5" fill="#fff"/></g>`,
  );
}

/** Large and full of water. */
export function wetEyes(shimmer: number): string {
  return both(
    (x) => `<g transform="translate(${x} ${EYE_Y})">
      <ellipse rx="14" ry="16" fill="${ink}"/>
      <path d="M-12 7Q0 ${1 + shimmer} 12 7Q8 15.5 0 15.5T-12 7Z" fill="#8fd3f4"/>
      <circle cx="${-4 + shimmer / 2}" cy="-6" r="5.5" fill="#fff"/><circle cx="5" cy="${1 - shimmer / 2}" r="3" fill="#fff"/></g>`,
  );
}

/** In degrees: positive ones frown, negative ones worry. */
export function brows(tilt: number, lift = 0, rightLift = lift): string {
  return both((x, side) => {
    const y = EYE_Y - 20 - (side > 0 ? rightLift : lift);
    return `<path d="M-10 0H10" transform="translate(${x} ${y}) rotate(${-side * tilt})" stroke="${ink}" stroke-width="5.5"/>`;
  });
}

function line(path: string): string {
  return `<path d="${path}" stroke="${ink}" stroke-width="5"/>`;
}

export const smile = line("M109 156Q120 168 131 156");
export const smallSmile = line("M113 158Q120 165 127 158");
export const askew = line("M113 162Q120 158 128 161");
export const bashful = line("M110 159Q115 165 120 160Q125 165 130 159");
export const grit = `<path d="M105 158Q120 153 135 158Q139 166 134 172Q120 167 106 172Q101 166 105 158Z" fill="#fff" stroke="${ink}" stroke-width="4.5"/>
  <path d="M113 157V169M120.5 156V168M128 157V169" stroke="${ink}" stroke-width="3"/>`;

export function trembling(shift: number): string {
  return line(
    `M108 ${163 + shift}Q112 ${157 - shift} 116 ${161 + shift}T124 ${161 - shift}T132 ${163 + shift}`,
  );
}

export function laugh(open = 1): string {
  return `<g transform="translate(120 154) scale(1 ${open})">
    <path d="M-16 0H16C16 17 8 24 0 24S-16 17 -16 0Z" fill="#8c2f22" stroke="${ink}" stroke-width="5"/>
    <path d="M-9 18Q0 9 9 18Q5 21.5 0 21.5T-9 18Z" fill="#ff8d7a"/></g>`;
}

export function gasp(size: number): string {
  return `<ellipse cx="120" cy="170" rx="${8 * size}" ry="${10 * size}" fill="#8c2f22" stroke="${ink}" stroke-width="5"/>`;
}
