import { readFile } from "node:fs/promises";
import sharp from "sharp";

/** Draws the icons of the Android app from `assets/branding/logo.svg`. */

const FOLDER = "assets/branding";
/** The figure's middle and its reach, in the units of the logo. */
const FIGURE = { x: 256, y: 260, radius: 196 };

async function draw(): Promise<void> {
  const logo = await readFile(`${FOLDER}/logo.svg`, "utf8");
  const figure = logo.slice(logo.indexOf("<path"), logo.lastIndexOf("</svg>"));
  // In one colour the dots are holes, and a gap sets off the cap.
  const holes = figure.replaceAll("#6b3410", "#fff").replaceAll("#f07f33", "#000");
  const gap = '<path d="M0 248h512" stroke="#000" stroke-width="16"/>';
  const silhouette = `<mask id="figure">${holes}${gap}</mask>
    <rect width="512" height="512" fill="#fff" mask="url(#figure)"/>`;
  // Launchers cut a shape of their own out of the middle; what lies in two thirds of it always shows.
  await picture("launcher", 432, 0.6, figure);
  await picture("launcher-one-colour", 432, 0.6, silhouette);
  await picture("notification", 96, 1, silhouette);
}

/** The figure in the middle of a square, as large as the share of its side. */
async function picture(name: string, side: number, share: number, content: string) {
  const half = FIGURE.radius / share;
  const view = [FIGURE.x - half, FIGURE.y - half, 2 * half, 2 * half].join(" ");
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${view}" width="${side}" height="${side}">${content}</svg>`;
  await sharp(Buffer.from(svg)).png({ palette: true }).toFile(`${FOLDER}/${name}.png`);
}

void draw();
