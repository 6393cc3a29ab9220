/**
 * NAME     page-map.bench: what reading a page costs the main process
 * PURPOSE  input and sound run on the same thread: no slice may hold it for 8 ms
 * SCOPE    npm run bench -- page-map
 */
import sharp from "sharp";
import { bench, describe } from "vitest";
import { measureWordsInto, overlayPage } from "#main/screen/capture/occupancy/page-map.ts";
import { createCanvas } from "#dev/test-kit/canvas.ts";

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
const MOST_MS = 8;
const longest = SLICE_MS + (await longestStep());
if (longest > MOST_MS) throw new Error(`A slice can take ${longest.toFixed(1)} ms.`);

describe(`a page of 1000 words, in slices of at most ${longest.toFixed(1)} ms`, () => {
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
  bench("the grid", () => void emptyPage());
  bench("words and edges", async () => {
    const page = emptyPage();
    if (page) await measureWordsInto(page, bmp, width, height);
  });
});

/** Each step at its best of several runs: another process in between is not its fault. */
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
