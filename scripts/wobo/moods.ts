import type { WOBO_STICKER_IDS } from "../../core/messages/stickers";
import * as faces from "./faces";
import { figure } from "./figure";
import {
  at,
  blanket,
  drop,
  flower,
  heart,
  moon,
  pompom,
  puff,
  question,
  snore,
  sparkle,
  thumb,
} from "./props";

export interface Mood {
  frames: number;
  delayMs: number;
  /** The picture at a time from 0 to 1; 1 is 0 again. */
  draw(time: number): string;
}

/** From -1 to 1 and back, some times over. */
const wave = (time: number, times = 1, start = 0) => Math.sin((time * times + start) * 2 * Math.PI);
/** From 0 to 1 and back. */
const swell = (time: number, times = 1, start = 0) =>
  (1 - Math.cos((time * times + start) * 2 * Math.PI)) / 2;
const part = (time: number, start = 0) => (time + start) % 1;

const up = (distance: number, drawn: string) =>
  `<g transform="translate(0 ${-distance})">${drawn}</g>`;

const HANGING = { left: { hand: [44, 176] }, right: { hand: [196, 176] } } as const;

export const moods: Readonly<Record<(typeof WOBO_STICKER_IDS)[number], Mood>> = {
  "wobo-hi": {
    frames: 16,
    delayMs: 70,
    draw: (time) =>
      figure({
        ...HANGING,
        face: faces.face(
          time > 0.8 && time < 0.9 ? faces.shutEyes(8) : faces.openEyes(),
          faces.laugh(),
        ),
        right: { hand: [207 + 9 * wave(time, 2), 104 + 3 * wave(time, 2)], bend: 8 },
        lean: 2.5 * wave(time, 2),
        leaf: -12 - 12 * wave(time, 2, 0.2),
      }),
  },
  "wobo-happy": {
    frames: 14,
    delayMs: 60,
    draw(time) {
      const spring = Math.sin((time * 1.35 - 0.175) * Math.PI);
      const height = Math.max(0, spring);
      return (
        at(30, 66, 0.9 * swell(time, 1, 0.4), sparkle) +
        at(212, 60, 1.1 * swell(time, 1, 0.9), sparkle) +
        figure({
          face: faces.face(faces.shutEyes(11), faces.laugh(1.05)),
          left: { hand: [36, 116 - 10 * height], bend: 8 },
          right: { hand: [204, 116 - 10 * height], bend: 8 },
          size: 0.88,
          lift: 17 * height,
          stretch: 1 + (spring < 0 ? 0.22 : 0.05) * spring,
          leaf: 4 + 22 * wave(time, 1, -0.1),
          feet: [3 * height, -2 * height],
        })
      );
    },
  },
  "wobo-love": {
    frames: 16,
    delayMs: 70,
    draw(time) {
      const beat = 1 + 0.15 * Math.max(0, wave(time, 2)) ** 2;
      const rising = (x: number, start: number) => {
        const way = part(time, start);
        const size = 0.65 * Math.sin(way * Math.PI) ** 0.6;
        return at(x + 6 * wave(way, 1.5), 128 - 92 * way, size, heart);
      };
      return (
        rising(24, 0) +
        rising(216, 0.5) +
        figure({
          face: up(7, faces.face(faces.shutEyes(11), faces.smile, 1.15)),
          left: { hand: [91, 190], bend: 4, isBefore: true },
          right: { hand: [149, 190], bend: 4, isBefore: true },
          held: at(120, 189, 1.2 * beat, heart),
          lean: 2 * wave(time),
          leaf: -10 + 8 * wave(time, 2),
        })
      );
    },
  },
  "wobo-ok": {
    frames: 16,
    delayMs: 70,
    draw(time) {
      const push = Math.sin(Math.min(1, time * 2.2) * Math.PI);
      const gleam = Math.max(0, Math.sin((time - 0.35) * 2.2 * Math.PI));
      return (
        figure({
          face: up(2, faces.face(time < 0.15 ? faces.openEyes() : faces.wink(), faces.laugh())),
          left: { hand: [44, 176] },
          right: {
            hand: [183, 178 - 14 * push],
            bend: 6,
            isBefore: true,
            palm: at(2, -6, 1.35 + 0.15 * push, thumb, 4),
          },
          lean: 3 * push,
          stretch: 1 + 0.02 * push,
          leaf: -10 - 16 * push,
        }) + (time > 0.35 && time < 0.8 ? at(214, 112, 1.1 * gleam, sparkle, 90 * time) : "")
      );
    },
  },
  "wobo-surprised": {
    frames: 14,
    delayMs: 65,
    draw(time) {
      const jump = Math.max(0, Math.sin(time * 1.3 * Math.PI));
      return figure({
        face: up(8, faces.face(faces.wideEyes(5.5 + jump), faces.gasp(0.8 + 0.25 * jump), 0.9)),
        left: { hand: [38, 122 - 8 * jump], bend: 6 },
        right: { hand: [202, 122 - 8 * jump], bend: 6 },
        size: 0.8,
        lift: 3 * jump,
        stretch: 1 + 0.04 * jump,
        capLift: 2 + 45 * jump,
        capTurn: 9 * jump * wave(time, 1.3),
        leaf: 26 - 10 * jump * wave(time, 1.3),
      });
    },
  },
  "wobo-cry": {
    frames: 16,
    delayMs: 80,
    draw(time) {
      const tear = (x: number, start: number, side: number) => {
        const way = part(time, start);
        const size = 1.25 * Math.min(1, way * 4, (1 - way) * 5);
        return at(
          x + side * 34 * way,
          158 - 26 * Math.sin(way * 2.2) + 62 * way ** 2,
          size,
          drop,
          side * (1 - way) * -60,
        );
      };
      return figure({
        face:
          up(
            -3,
            faces.face(
              faces.wetEyes(2 * wave(time, 2)) + faces.brows(-16),
              faces.trembling(1.5 * wave(time, 4)),
              1.1,
            ),
          ) +
          tear(78, 0, -1) +
          tear(162, 0.5, 1),
        left: { hand: [108, 190], bend: 3, isBefore: true },
        right: { hand: [132, 190], bend: 3, isBefore: true },
        shift: 0.8 * wave(time, 4),
        leaf: 52 + 4 * wave(time, 2),
      });
    },
  },
  "wobo-angry": {
    frames: 12,
    delayMs: 60,
    draw(time) {
      const steam = (side: number, start: number) => {
        const way = part(time, start);
        return at(
          120 + side * (76 + 26 * way),
          96 - 34 * way,
          0.4 + 0.8 * Math.sin(way * Math.PI),
          puff,
        );
      };
      return (
        steam(-1, 0) +
        steam(1, 0.5) +
        figure({
          face: faces.face(faces.openEyes([0, 1]) + faces.brows(24, -6), faces.grit, 1.25),
          left: { hand: [38, 172 + 4 * wave(time, 2)], bend: 4 },
          right: { hand: [202, 172 - 4 * wave(time, 2)], bend: 4 },
          size: 0.9,
          nut: "#ffc39a",
          capLift: 5 + 4 * wave(time, 3),
          capTurn: 3 * wave(time, 3, 0.25),
          leaf: -26 + 8 * wave(time, 3),
          shift: 0.8 * wave(time, 6),
          feet: [0, 7 * Math.max(0, wave(time, 2))],
        })
      );
    },
  },
  "wobo-thanks": {
    frames: 16,
    delayMs: 80,
    draw(time) {
      const bow = swell(time);
      return (
        at(34, 88, 0.9 * bow, sparkle) +
        at(214, 84, 0.6 * bow, sparkle) +
        figure({
          face: up(5 - 9 * bow, faces.face(faces.shutEyes(9), faces.smile, 1.1)),
          left: { hand: [112, 190], bend: 3, isBefore: true },
          right: {
            hand: [196, 178 - 6 * bow],
            bend: 2,
            isBefore: true,
            palm: at(0, 0, 1.2, flower, 10 + 8 * bow),
          },
          stretch: 1 - 0.09 * bow,
          capLift: -8 * bow,
          leaf: 30 * bow,
        })
      );
    },
  },
  "wobo-thinking": {
    frames: 16,
    delayMs: 90,
    draw: (time) =>
      at(207, 62, 0.95 + 0.15 * swell(time, 2), question, 10 * wave(time)) +
      figure({
        face: up(-6, faces.face(faces.openEyes([4, -4]) + faces.brows(-4, 0, 5), faces.askew, 0.9)),
        left: { hand: [60, 182], bend: 14 },
        right: { hand: [146, 184], bend: 14, isBefore: true },
        lean: -6 + 2 * wave(time),
        leaf: 22 + 6 * wave(time, 2),
      }),
  },
  "wobo-sleepy": {
    frames: 18,
    delayMs: 110,
    draw(time) {
      const breath = swell(time);
      const rising = (start: number) => {
        const way = part(time, start);
        const size = (0.45 + 0.55 * way) * Math.min(1, (1 - way) * 6, way * 8);
        return at(182 + 32 * way + 4 * wave(way, 2), 78 - 50 * way, size, snore, 8 * wave(way));
      };
      return (
        at(32, 44, 0.9, moon, 4 * wave(time)) +
        figure({
          face: up(13, faces.face(faces.shutEyes(-7), faces.smallSmile)),
          left: { hand: [82, 169], isBefore: true },
          right: { hand: [158, 169], isBefore: true },
          held: `<g transform="translate(0 ${3 - 3 * breath})">${blanket}</g>`,
          stretch: 0.96 + 0.03 * breath,
          capTurn: 4,
          capLift: -2,
          leaf: 34 - 6 * breath,
        }) +
        rising(0) +
        rising(1 / 3) +
        rising(2 / 3)
      );
    },
  },
  "wobo-cheer": {
    frames: 14,
    delayMs: 60,
    draw(time) {
      const beat = wave(time);
      const shake = 12 * wave(time, 3);
      return figure({
        face: faces.face(faces.openEyes(), faces.laugh(1 + 0.1 * Math.abs(beat))),
        left: { hand: [32, 122 - 30 * beat], bend: 8, palm: at(0, -6, 1, pompom, shake) },
        right: { hand: [208, 122 + 30 * beat], bend: 8, palm: at(0, -6, 1, pompom, -shake) },
        size: 0.88,
        lean: 4 * beat,
        lift: 10 * Math.abs(beat),
        leaf: -14 - 14 * beat,
        feet: [beat > 0 ? 4 : 0, beat < 0 ? 4 : 0],
      });
    },
  },
  "wobo-shy": {
    frames: 18,
    delayMs: 80,
    draw(time) {
      const hide = swell(time);
      return figure({
        face: up(-2, faces.face(faces.openEyes([-5 + 3 * hide, 3]), faces.bashful, 1.4)),
        left: { hand: [62, 108 + 15 * hide], bend: 26, isBefore: true },
        right: { hand: [178, 108 + 15 * hide], bend: 26, isBefore: true },
        capLift: -6 - 16 * hide,
        lean: 3 * wave(time),
        leaf: 24 + 20 * hide,
        feet: [0, 0],
      });
    },
  },
};
