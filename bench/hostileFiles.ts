import { crc32, deflateSync } from "node:zlib";
import sharp from "sharp";

/** Small files that take much to read. */

/** A picture of 10 × 10 points whose comments grow to half a gigabyte. */
export async function swollenPicture(): Promise<Buffer> {
  const png = await flat(10, 10).png().toBuffer();
  const text = deflateSync(Buffer.alloc(7 * 1024 * 1024, "a"), { level: 9 });
  const comment = Buffer.concat([Buffer.from("Comment\0\0"), text]);
  const part = Buffer.alloc(comment.length + 12);
  part.writeUInt32BE(comment.length);
  part.write("zTXt", 4);
  comment.copy(part, 8);
  part.writeUInt32BE(crc32(part.subarray(4, -4)), part.length - 4);
  const header = 33;
  return Buffer.concat([png.subarray(0, header), ...Array(70).fill(part), png.subarray(header)]);
}

/** A large grey photo that is drawn in hundreds of passes. */
export async function endlessPicture(): Promise<Buffer> {
  const jpeg = await flat(10_000, 10_000).jpeg({ quality: 50, progressive: true }).toBuffer();
  // The second pass is the first with details; all others here are made after it.
  const start = jpeg.indexOf("\xff\xda", jpeg.indexOf("\xff\xda", 0, "latin1") + 2, "latin1");
  const pass = jpeg.subarray(start, jpeg.indexOf("\xff\xc4", start, "latin1"));
  const passes: Buffer[] = [];
  for (let detail = 1; detail < 64; detail += 1) {
    for (let bit = 12; bit >= 0; bit -= 1) {
      const next = Buffer.from(pass);
      next[7] = detail;
      next[8] = detail;
      next[9] = bit === 12 ? bit : ((bit + 1) << 4) | bit;
      passes.push(next);
    }
  }
  return Buffer.concat([jpeg.subarray(0, start), ...passes, Buffer.from([0xff, 0xd9])]);
}

/** As large as the photos of good cameras, and as hard to store. */
export async function largePhoto(): Promise<Buffer> {
  const noise = { type: "gaussian", mean: 128, sigma: 60 } as const;
  const small = await sharp({
    create: { width: 1000, height: 750, channels: 3, background: "#888", noise },
  })
    .png()
    .toBuffer();
  return sharp(small).resize(10_000, 7500).jpeg({ quality: 60 }).toBuffer();
}

function flat(width: number, height: number) {
  return sharp({ create: { width, height, channels: 3, background: "#888" } });
}
