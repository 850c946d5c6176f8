/** Boxes of an MP4 that hold others; what describes the film can lie in any of them. */
const HOLDERS = ["moov", "trak", "udta"];
const DESCRIPTIONS = ["\xa9xyz", "loci", "meta"];
const HEADER_BYTES = 8;
const LARGE_HEADER_BYTES = 16;

/**
 * Takes out where an MP4 was made, as is done with photos. Nothing moves, since a film refers to its parts by their
 * position. False when there was nothing to take out.
 */
export function removePlace(film: Buffer): boolean {
  let isChanged = false;
  const open = [{ from: 0, end: film.length, isInFilm: false }];
  for (let holder = open.pop(); holder; holder = open.pop()) {
    const { end, isInFilm } = holder;
    for (let at = holder.from; at + HEADER_BYTES <= end; ) {
      const name = film.toString("latin1", at + 4, at + 8);
      const short = film.readUInt32BE(at);
      const isLarge = short === 1 && at + LARGE_HEADER_BYTES <= end;
      // The last one may leave its size out.
      const size = isLarge ? Number(film.readBigUInt64BE(at + 8)) : short || end - at;
      const content = at + (isLarge ? LARGE_HEADER_BYTES : HEADER_BYTES);
      const next = Math.min(at + size, end);
      if (next < content) break;
      if (HOLDERS.includes(name) && (isInFilm || name === "moov")) {
        open.push({ from: content, end: next, isInFilm: true });
      } else if (isInFilm && DESCRIPTIONS.includes(name)) {
        film.write("free", at + 4, "latin1");
        film.fill(0, content, next);
        isChanged = true;
      }
      at = next;
    }
  }
  return isChanged;
}
