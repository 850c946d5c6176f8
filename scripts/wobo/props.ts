import { colors, ink, LINE } from "./figure";

/** Things that fly around Wobo; each is drawn around 0, 0 and then placed. */

export function at(x: number, y: number, size: number, thing: string, turn = 0): string {
  if (size < 0.1) return "";
  return `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${size})">${thing}</g>`;
}

const outline = `stroke="${ink}" stroke-width="${LINE}"`;

export const heart = `<path d="M0 20C-26 2 -24 -20 -10 -20Q-2 -20 0 -11Q2 -20 10 -20C24 -20 26 2 0 20Z" fill="${colors.red}" ${outline}/>
  <path d="M-12 -10Q-11 -14 -7 -14" stroke="#ffb3a8" stroke-width="4.5"/>`;

export const sparkle = `<path d="M0 -15Q2 -2 15 0Q2 2 0 15Q-2 2 -15 0Q-2 -2 0 -15Z" fill="${colors.yellow}" ${outline}/>`;

export const drop = `<path d="M0 -11Q9 1 7 6A7.5 7.5 0 0 1 -7 6Q-9 1 0 -11Z" fill="#8fd3f4" ${outline}/>`;

export const puff = `<path d="M-14 6C-22 4 -18 -8 -9 -6C-8 -16 8 -16 8 -6C18 -8 20 5 12 7C8 12 -8 12 -14 6Z" fill="#fff" ${outline}/>`;

/** Drawn as a path, since letters would need a font. */
export const question = `<path d="M-11 -12C-11 -27 12 -27 12 -11C12 0 0 -1 0 11" stroke="${ink}" stroke-width="17"/>
  <path d="M-11 -12C-11 -27 12 -27 12 -11C12 0 0 -1 0 11" stroke="${colors.yellow}" stroke-width="8"/>
  <circle cy="27" r="8.5" fill="${ink}"/><circle cy="27" r="4.5" fill="${colors.yellow}"/>`;

export const snore = `<path d="M-8 -9H8L-8 9H8" stroke="${ink}" stroke-width="13"/>
  <path d="M-8 -9H8L-8 9H8" stroke="#a9c8ff" stroke-width="5"/>`;

export const moon = `<path d="M6 -24A25 25 0 1 0 24 10A21 21 0 0 1 6 -24Z" fill="${colors.yellow}" ${outline}/>`;

/** Held at its stem. */
export const flower = `<path d="M0 10V-20" stroke="${ink}" stroke-width="13"/>
  <path d="M0 10V-20" stroke="${colors.leafShade}" stroke-width="5"/>
  <g transform="translate(0 -36)"><g fill="#fff" ${outline}>${[0, 72, 144, 216, 288]
    .map((turn) => `<ellipse cy="-11" rx="8" ry="9.5" transform="rotate(${turn})"/>`)
    .join("")}</g>
  <circle r="7.5" fill="${colors.yellow}" stroke="${ink}" stroke-width="4"/></g>`;

/** A fist seen from the front, its thumb up. */
export const thumb = `<g fill="${colors.nut}" ${outline}>
    <path d="M-13 0C-15 -8 -8 -14 -6 -22C-4 -33 9 -31 8 -20L6 -8H14Q23 -8 22 0Q24 5 21 9Q22 15 17 17Q17 24 9 24H-4Q-15 24 -15 12Z"/>
  </g>
  <path d="M10 1H20M9 9.5H19M8 17H16" stroke="${ink}" stroke-width="4"/>`;

/** Shaken to cheer somebody on. */
export const pompom = `<path d="${scallops(11, 24, 36)}" fill="${colors.red}" ${outline}/>
  <path d="${scallops(7, 9, 20)}" fill="#ff9a6b"/>`;

/** A ring of petals that begin and end at one distance and reach out to another. */
function scallops(count: number, inner: number, outer: number): string {
  const point = (step: number, radius: number) => {
    const angle = (step / count) * 2 * Math.PI;
    return `${(radius * Math.sin(angle)).toFixed(1)} ${(-radius * Math.cos(angle)).toFixed(1)}`;
  };
  const petals = Array.from(
    { length: count },
    (_, step) => `C${point(step, outer)} ${point(step + 1, outer)} ${point(step + 1, inner)}`,
  );
  return `M${point(0, inner)}${petals.join("")}Z`;
}

/** Drawn up to the chin, its upper edge turned down. */
export const blanket = `<path d="M46 172Q120 158 194 172C208 190 214 212 198 219Q120 229 42 219C26 212 32 190 46 172Z" fill="#7ea6ee" ${outline}/>
  <path d="M56 204h0M82 196h0M106 211h0M132 197h0M158 210h0M184 198h0" stroke="#fff" stroke-width="8"/>
  <path d="M44 168Q120 151 196 168Q205 181 195 185Q120 169 45 185Q35 181 44 168Z" fill="#e3edff" ${outline}/>`;
