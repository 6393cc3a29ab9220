/**
 * NAME     page-map.bench: analysing a screenshot in the main process
 * PURPOSE  Input and audio share that thread, so no slice may block it for 8 ms.
 * SCOPE    npm run bench -- page-map
 */
import sharp from "sharp";
import { bench, describe } from "vitest";
import { measureWordsInto, overlayPage } from "#main/screen/capture/occupancy/page-map.ts";
import { createCanvas } from "#dev/test-kit/page/canvas.ts";
import { measured } from "./measured.ts";

const [width, height] = [1568, 1018];
const canvas = createCanvas(width, height);
const { bmp } = canvas;
canvas.fill(0, 0, width, 60, 236);
for (let y = 80; y < height - 20; y += 26) {
  canvas.fill(40, y + 20, 1400, 1, 226);
  for (let x = 50; x < 1380; x += 62) canvas.write(x, y, 52, 12);
}
const emptyPage = () => overlayPage(bmp, width, height, { words: false });

const SLICE_MS = 4;

bench("the grid, within 16 ms", () => void emptyPage());
measured("the longest slice, within 8 ms", async () => SLICE_MS + (await longestStep()));

describe("a page of 1000 words", () => {
  bench("peer: sharp finds edges, both ways", async () => {
    const raw = { width, height, channels: 4 } as const;
    for (const kernel of [
      [-1, -2, -1, 0, 0, 0, 1, 2, 1],
      [-1, 0, 1, -2, 0, 2, -1, 0, 1],
    ])
      await sharp(bmp, { raw })
        .greyscale()
        .convolve({ width: 3, height: 3, kernel })
        .raw()
        .toBuffer();
  });
  bench("words and edges", async () => {
    const page = emptyPage();
    if (page) await measureWordsInto(page, bmp, width, height);
  });
});

/** Takes the best of several runs for each step, to leave out interruptions by other processes. */
async function longestStep(): Promise<number> {
  const steps: number[] = [];
  for (let run = 0; run < 8; run++) {
    const page = emptyPage();
    if (!page) throw new Error("There is no page.");
    let step = 0;
    let began = performance.now();
    await measureWordsInto(page, bmp, width, height, {
      sliceMs: 0,
      later(operation) {
        steps[step] = Math.min(steps[step] ?? Infinity, performance.now() - began);
        step++;
        setImmediate(() => {
          began = performance.now();
          operation();
        });
      },
    });
  }
  return Math.max(...steps);
}
