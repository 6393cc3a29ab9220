/**
 * NAME     downscale.bench: resizing a 5K screenshot for the model
 * PURPOSE  Every spoken and typed turn waits for this.
 * SCOPE    npm run bench -- downscale
 */
import sharp from "sharp";
import { bench, describe } from "vitest";
import { downscale } from "#main/screen/capture/downscale.ts";

const [width, height] = [5120, 2880];
const bitmap = Buffer.alloc(width * height * 4);
for (let i = 0; i < bitmap.length; i++) bitmap[i] = (i & 3) === 3 ? 255 : (i * i) >> 13;
const sized = { rawBuffer: bitmap, sourceWidth: width, sourceHeight: height, longestEdge: 1568 };

describe("5120 × 2880 to a JPEG 1568 wide", () => {
  bench("peer: sharp by itself", async () => {
    await sharp(bitmap, { raw: { width, height, channels: 4 } })
      .resize(1568, 882, { fit: "fill", kernel: "lanczos3" })
      .jpeg({ quality: 80 })
      .toBuffer();
  });
  bench("a capture's bitmap", async () => {
    await downscale({ ...sized, isBgra: true });
  });
});

describe("the fallback without the native resizer", () => {
  bench("5120 × 2880 to a JPEG 1568 wide, within 1 s", async () => {
    await downscale(sized, { resizer: async () => null, encoder: () => import("jpeg-js") });
  });
});
