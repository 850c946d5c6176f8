/**
 * Wobo, the mascot of the stickers: an acorn with one leaf, which shows what it feels. Everything is drawn
 * on a field of 240 × 240.
 */

export const ink = "#43200f";
export const colors = {
  nut: "#ffdca6",
  nutShade: "#e8872f",
  cap: "#a05e2d",
  capShade: "#7f451e",
  capLight: "#c27f46",
  leaf: "#8ac650",
  leafShade: "#5f9c35",
  foot: "#dd8f45",
  blush: "#ff9d88",
  red: "#f0574a",
  yellow: "#ffc93c",
};
export const LINE = 5;

export interface Arm {
  hand: readonly [number, number];
  /** How far the elbow stands out. */
  bend?: number;
  /** Before the body, from low at its side, instead of behind it. */
  isBefore?: boolean;
  /** In place of the plain round hand. */
  palm?: string;
}

export interface Pose {
  face: string;
  left?: Arm;
  right?: Arm;
  /** Up from the ground. */
  lift?: number;
  shift?: number;
  /** In degrees, around the feet. */
  lean?: number;
  /** Height compared with the ordinary one; the width makes up for it. */
  stretch?: number;
  capLift?: number;
  capTurn?: number;
  /** In degrees: 0 points to the right, 90 hangs down. */
  leaf?: number;
  feet?: readonly [number, number];
  nut?: string;
  size?: number;
  /** Before the body, under the hands. */
  held?: string;
}

const GROUND = 216;

export function figure(pose: Pose): string {
  const { lift = 0, shift = 0, lean = 0, stretch = 1, size = 0.93, feet = [0, 0] } = pose;
  const place = [
    `translate(${120 + shift} ${GROUND - lift})`,
    `rotate(${lean})`,
    `scale(${size / Math.sqrt(stretch)} ${size * stretch})`,
    `translate(-120 ${-GROUND})`,
  ].join(" ");
  const arms = (isBefore: boolean) =>
    [pose.left, pose.right]
      .map((arm, index) =>
        arm && !!arm.isBefore === isBefore ? drawArm(arm, index, pose.nut) : "",
      )
      .join("");
  return `<g transform="${place}">
    ${arms(false)}${foot(97, feet[0])}${foot(143, feet[1])}
    ${body(pose.nut)}${pose.face}${cap(pose)}${pose.held ?? ""}${arms(true)}
  </g>`;
}

function body(nut = colors.nut): string {
  const shape =
    "M57 92C50 138 58 181 101 195Q114 199 120 207Q126 199 139 195C182 181 190 138 183 92C178 72 148 68 120 68S62 72 57 92Z";
  const shade =
    "M160 74C174 78 180.5 82 181 92C187 140 179 178 138 192.5Q126 197 120 203.5Q116 199 110 196C156 186 176 140 160 74Z";
  return `<path d="${shape}" fill="${nut}" stroke="${ink}" stroke-width="${LINE}"/>
    <path d="${shade}" fill="${colors.nutShade}" opacity="0.4"/>`;
}

function foot(x: number, lift: number): string {
  return `<ellipse cx="${x}" cy="${208 - lift}" rx="15" ry="9" fill="${colors.foot}" stroke="${ink}" stroke-width="${LINE}"/>`;
}

function cap({ capLift = 0, capTurn = 0, leaf = 0 }: Pose): string {
  const dome =
    "M42 96C40 64 76 40 120 40C164 40 200 64 198 96Q198 107 186 108Q120 121 54 108Q42 107 42 96Z";
  const rim = "M44.5 92Q120 108 195.5 92V96Q195 105 185.5 105.5Q120 118 54.5 105.5Q45 105 44.5 96Z";
  return `<g transform="translate(0 ${-capLift}) rotate(${capTurn} 120 100)">
    <path d="M118 46Q117 32 126 24" stroke="${ink}" stroke-width="14"/>
    <path d="M118 46Q117 32 126 24" stroke="${colors.capLight}" stroke-width="5"/>
    <path d="${dome}" fill="${colors.cap}" stroke="${ink}" stroke-width="${LINE}"/>
    <path d="${rim}" fill="${colors.capShade}"/>
    <path d="M83 57q10 9 20 2M112 54q10 9 20 0M141 59q10 7 19 -3M61 77q11 9 21 2M94 76q12 9 24 1M128 77q12 8 23 -1M161 78q10 7 18 -3" stroke="${colors.capShade}" stroke-width="4"/>
    <path d="M62 68Q72 55 88 50" stroke="${colors.capLight}" stroke-width="6"/>
    <g transform="translate(125 25) rotate(${leaf})">${oakLeaf}</g>
  </g>`;
}

/** Begins at 0, 0 and points to the right. */
const oakLeaf = `<path d="M0 0C2 -7 7 -11 13 -9C12 -19 25 -23 30 -14C36 -21 48 -15 46 -7C57 -5 57 7 46 8C47 17 35 21 30 14C25 22 12 19 13 9C7 11 2 7 0 0Z" fill="${colors.leaf}" stroke="${ink}" stroke-width="${LINE}"/>
  <path d="M3 0H42M20 0L25 -8M20 0L25 8M32 0L37 -6M32 0L37 6" stroke="${colors.leafShade}" stroke-width="3"/>`;

function drawArm(
  { hand: [x, y], bend = 0, isBefore, palm }: Arm,
  side: number,
  nut = colors.nut,
): string {
  const out = side === 0 ? -1 : 1;
  const [fromX, fromY] = isBefore ? [120 + 47 * out, 172] : [120 + 56 * out, 148];
  const path = `M${fromX} ${fromY}Q${(fromX + x) / 2 + out * bend} ${(fromY + y) / 2 + Math.abs(bend) / 2} ${x} ${y}`;
  const layer = (color: string, more: number) =>
    `<path d="${path}" stroke="${color}" stroke-width="${12 + more}"/>
    <circle cx="${x}" cy="${y}" r="${9.5 + more / 2}" fill="${color}"/>`;
  const held = palm ? `<g transform="translate(${x} ${y})">${palm}</g>` : "";
  return layer(ink, 2 * LINE) + layer(nut, 0) + held;
}
