/*
 * Draws simple pages and checks the words and edges found on them, then the alignment of a
 * square's base with a drawn line. Most tests measure a page in one go through `read`. The sliced
 * tests start from a page with unset lists, let `measureWordsInto` fill it under a made-up clock,
 * and compare the outcome with the page read in one go or with null.
 */
import { expect, test } from "vitest";
import type { Box } from "#page/lib/common/geometry.ts";
import { edgeScan } from "./edge-scan.ts";
import { measureWordsInto, overlayPage } from "./page-map.ts";
import { squareOnInk } from "./square-on-ink.ts";
import { createCanvas } from "#dev/test-kit/page/canvas.ts";
import { wordBoxes, wordScan } from "./word-scan.ts";

type Canvas = ReturnType<typeof createCanvas>;
function read(
  { bmp, width, height }: Canvas,
  frame: { resizeScale?: number; words?: boolean } = {},
) {
  // With `words: false` the page comes back with its words and edges still null, ready for
  // `measureWordsInto`.
  const page = overlayPage(bmp, width, height, frame);
  if (!page) throw new Error("no page");
  return page;
}
const sides = ({ x, y, w, h }: Box) => [x, y, w, h];

test("boxes each word separately, in the display's native pixels", () => {
  const page = createCanvas(200, 100);
  page.write(20, 20, 26, 10);
  page.write(52, 20, 30, 10); // a space of six
  page.write(20, 60, 58, 12);
  page.fill(100, 60, 60, 1, 0); // a hairline is no word
  const words = read(page, { resizeScale: 2 }).words ?? [];
  expect(words).toHaveLength(3);
  for (const [i, [x = 0, y = 0, w = 0]] of [
    [20, 20, 26],
    [52, 20, 30],
    [20, 60, 58],
  ].entries()) {
    const word = words[i] ?? { x: 0, y: 0, w: 0, h: 0 };
    // Two native pixels are one frame pixel at this scale. The width may be off by one frame pixel
    // at either end, hence 4 below.
    expect(Math.abs(word.x - x * 2)).toBeLessThanOrEqual(2);
    expect(Math.abs(word.y - y * 2)).toBeLessThanOrEqual(2);
    expect(Math.abs(word.w - w * 2)).toBeLessThanOrEqual(4);
  }
  // A blank page gives an empty list; null is kept for words that weren't read to the end.
  expect(read(createCanvas(100, 50)).words).toEqual([]);
  expect(wordBoxes(createCanvas(100, 1).bmp, 100, 1)).toEqual([]);
});

test("gives up on a photograph instead of reporting countless words", () => {
  const noise = createCanvas(1400, 1400);
  // The multiplication scatters black and white but gives the same noise on each run. Three bytes
  // of each pixel are set, and the fourth is left as it was.
  for (let i = 0; i < noise.bmp.length; i += 4)
    noise.bmp.fill(((i * 7919) % 251) & 128 ? 255 : 0, i, i + 3);
  const scan = wordScan(noise.bmp, 1400, 1400, { gap: 1 });
  scan.next();
  // `measureWordsInto` leaves the page's words unset on this null.
  expect(scan.boxes()).toBeNull();
});

test("reports each edge of a surface once, where its change begins", () => {
  const page = createCanvas(300, 200);
  page.fill(50, 40, 200, 60, 225); // a flat field
  page.fill(40, 140, 220, 2, 120); // a rule
  page.fill(0, 170, 300, 30, [235, 215, 255]); // a change of tint only
  const { edges, vedges } = read(page);
  // A rule keeps its thickness as height, while a surface's rim has height 0. The order is checked
  // too: the 220 pixel rule precedes the 200 pixel rims above it. The filter leaves out the tinted
  // band at 170.
  expect(edges?.filter(({ y }) => y < 160).map(sides)).toEqual([
    [40, 140, 220, 2],
    [50, 40, 200, 0],
    [50, 100, 200, 0],
  ]);
  // Vertical colour edges are appended to the luminance ones without removing repeats, so the list
  // may hold more than these two.
  expect(vedges?.map(sides)).toEqual(
    expect.arrayContaining([
      [50, 40, 0, 60],
      [250, 40, 0, 60],
    ]),
  );
});

test("reports a colour edge only where no luminance edge runs along it", () => {
  const page = createCanvas(300, 120, [200, 200, 200]);
  page.fill(20, 40, 100, 40, [255, 178, 221]); // as light as the paper
  page.fill(160, 40, 100, 40, [120, 90, 200]);
  const { cedges } = read(page);
  // The second field differs in luminance too, so luminance edges cover its colour edges for at
  // least half their length and those are dropped.
  expect(cedges?.map(sides)).toEqual([
    [20, 40, 100, 0],
    [20, 80, 100, 0],
  ]);
});

test.each([
  { lines: 3, told: 3 },
  { lines: 2, told: 0 },
])("$lines faint lines of one width are a list with $told row lines", ({ lines, told }) => {
  const page = createCanvas(300, 260);
  // At one point per pixel, a step of 44 is within the 90 points allowed between rows. Two lines
  // still make a run of 2, below the minimum of 3.
  for (let i = 0; i < lines; i++) page.fill(30, 40 + i * 44, 200, 1, 248);
  // A row must be at least 0.8 times as wide as its neighbours, here 160 pixels; this line has 90.
  page.fill(30, 220, 90, 1, 248); // too short to be a row line
  expect(read(page).cedges).toHaveLength(told);
});

test("a page is measured in slices, its words first and its three lists of edges at once", async () => {
  const canvas = createCanvas(300, 200);
  canvas.write(20, 20, 40, 12);
  canvas.fill(50, 100, 200, 60, 200);
  const { bmp, width, height } = canvas;
  const whole = read(canvas);
  const page = read(canvas, { words: false });
  expect([page.words, page.edges, page.vedges, page.cedges]).toEqual([null, null, null, null]);
  const seen: string[] = [];
  let time = 0;
  const words = await measureWordsInto(page, bmp, width, height, {
    // Each reading moves the clock by 3 ms. After one step 3 ms have passed, after two 6, which is
    // over the 4 ms slice, so a slice takes two steps at most.
    now: () => (time += 3),
    later(operation) {
      // Runs whenever the measuring hands control back, so it records what a caller could see
      // between slices.
      const state = [page.words, page.edges, page.vedges, page.cedges]
        .map((it) => (it ? 1 : 0))
        .join("");
      if (seen.at(-1) !== state) seen.push(state);
      setImmediate(operation);
    },
  });
  // No state with only some edge lists appears: all three are assigned together after the last
  // slice. The turn awaited after the words makes "1000" visible.
  expect(seen).toEqual(["0000", "1000"]);
  expect(page).toEqual(whole);
  expect(words).toEqual(whole.words);
});

test("leaves the lists unset when words time out or edges fail, without rejecting", async () => {
  const canvas = createCanvas(300, 200);
  canvas.fill(50, 100, 200, 60, 200);
  const { bmp, width, height } = canvas;
  let time = 0;
  const late = read(canvas, { words: false });
  // The first step already ends the slice, and the next reading is 2700 ms after the start, over
  // the budget of 1500. Edges have no budget, so they are still read below.
  expect(await measureWordsInto(late, bmp, width, height, { now: () => (time += 900) })).toBeNull();
  expect(late.words).toBeNull();
  expect(late.edges).toHaveLength(2);

  let passes = 0;
  const broken = read(canvas, { words: false });
  const words = await measureWordsInto(broken, bmp, width, height, {
    edgeScan(...args) {
      // Three passes have succeeded by now, yet their edges are discarded with the fourth.
      if (++passes === 4) throw new Error("out of memory");
      return edgeScan(...args);
    },
  });
  expect(words).toEqual(broken.words);
  expect([broken.edges, broken.vedges, broken.cedges]).toEqual([null, null, null]);
});

test.each([
  { said: "a drawn triangle", filled: false },
  { said: "a filled one", filled: true },
])("a square's base moves onto the side of $said, away from the figure", ({ filled }) => {
  const [a, b, c] = [
    [60, 160],
    [200, 160],
    [60, 60],
  ] as const;
  const canvas = createCanvas(260, 260);
  canvas.line(a, b);
  canvas.line(b, c);
  canvas.line(c, a);
  // Each row reaches the slanted side: at y = 110 it is 70 pixels wide and ends at x = 130.
  if (filled)
    for (let y = 60; y < 160; y++) canvas.fill(60, y, Math.round((140 * (y - 60)) / 100), 1, 30);
  const { bmp, width, height } = canvas;
  // The guesses below are about 9 and 6 pixels off, so returning them unmoved would fail.
  const near = ([x, y]: readonly [number, number], [tx, ty]: readonly [number, number]) =>
    expect(Math.hypot(x - tx, y - ty)).toBeLessThan(2.5);
  // The sign follows the direction of the base. From a to b the positive side is downwards and the
  // triangle lies above, so −1; from b to a it is 1.
  for (const [p1, p2, inside] of [
    [a, b, -1],
    [b, a, 1],
    [b, c, -1],
    [a, c, 1],
  ] as const) {
    const base = squareOnInk(bmp, width, height, [p1[0] + 6, p1[1] - 7], [p2[0] + 4, p2[1] + 5]);
    expect(base).toMatchObject({ moved: true, inside });
    near(base?.p1 ?? [0, 0], p1);
    near(base?.p2 ?? [0, 0], p2);
  }
  // The base would have to move 60 pixels up, but for a length of 140 the reach is 140 × 0.15 =
  // 21.
  expect(squareOnInk(bmp, width, height, [60, 220], [200, 220])).toBeNull();
});
