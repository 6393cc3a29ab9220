import { afterEach, beforeAll, describe, expect, test, vi } from "vitest";
import { page as browser } from "vitest/browser";
import "../../lib/moxel/character/moxel.css";
import "../overlay.css";
import type { OverlayShow, SceneBeat } from "#bridge/types/overlay.ts";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { elapse, setReducedMotion, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import { boxesIntersect, containsBox, type Pair, rectToBox } from "#page/lib/common/geometry.ts";
import { MoxelLife } from "#page/lib/moxel/character/life/index.ts";
import { boardFitTransform } from "../board/figure-fit.ts";
import { startBoard } from "../board/index.ts";
import { cursorPivot } from "../cursor/node.ts";
import { startScenes } from "../intake/index.ts";
import { page } from "../page-state.ts";
import { startPen } from "../pen/index.ts";
import { startLifeTeaching } from "./index.ts";
import { lifePointLine } from "./life-point.ts";

const VIEW = { w: 2400, h: 1600 };
const unplaced = document.createElementNS("http://www.w3.org/2000/svg", "g");
let main: OverlayBridge;

useFakePageTime();
beforeAll(async () => {
  await browser.viewport(1200, 800);
  // Transitions run in real time, which the fake clock does not move.
  document.body.innerHTML =
    '<style>* { transition: none !important }</style><div id="overlay-root"></div>';
  main = openOverlayBridge();
  for (const start of [startScenes, startLifeTeaching, startPen, startBoard]) start();
});
afterEach(async () => {
  main.push("overlay:clear", undefined);
  await elapse(300);
  main.sent("boardClosed");
  await setReducedMotion(false);
});

function show(isLifeOn: boolean, beats: SceneBeat[], more: Partial<OverlayShow> = {}): void {
  main.push("overlay:resident-life", { on: isLifeOn });
  main.push("overlay:show", { beats, viewBox: VIEW, lane: "teach", spoken: true, ...more });
}
const ring = (x: number, y: number) => shape("circle", [x, y], [x + 70, y]);
const note = (text: string): SceneBeat => ({ kind: "text", x: 600, y: 600, text });

const all = (selector: string) => [...document.querySelectorAll<SVGGraphicsElement>(selector)];
const boxOf = (el: Element) => rectToBox(el.getBoundingClientRect());
const isWriting = () => all(".moxel-point-cursor--writing").length > 0;
const drawn = () =>
  all("[data-armed]").map(({ style }) => Number.parseFloat(style.strokeDasharray));

/** Calls `look` at every third frame until all queued drawing is over. */
async function watch(look: () => void = () => {}): Promise<void> {
  for (let tail; tail !== page.teachQueue;) {
    tail = page.teachQueue;
    const job = { isOver: false };
    void tail.then(() => (job.isOver = true));
    do {
      await elapse(48);
      look();
    } while (!job.isOver);
  }
}

describe.each([false, true])("with Moxel Life %s", (isLifeOn) => {
  test("a shape grows from the pencil, above Moxel, and the pencil is stowed afterwards", async () => {
    show(isLifeOn, [ring(800, 800)]);
    const gaps: number[] = [];
    await watch(() => {
      const [line] = document.querySelectorAll<SVGPathElement>(".moxel-lifted .moxel-pen-line");
      const [pencil] = all(".moxel-pencil-w");
      const f = Number.parseFloat(line?.style.strokeDasharray ?? "");
      if (!line || !pencil || !(f > 0 && f < 1)) return;
      const { x, y } = line.getPointAtLength(f * line.getTotalLength());
      const box = boxOf(pencil);
      gaps.push(
        Math.max(box.x - x / 2, x / 2 - box.x - box.w, box.y - y / 2, y / 2 - box.y - box.h),
      );
    });
    expect(gaps.length).toBeGreaterThan(5);
    expect(Math.max(...gaps)).toBeLessThan(1.5);
    expect([all(".moxel-lifted"), new Set(drawn()), isWriting()]).toEqual([
      [],
      new Set([1]),
      false,
    ]);
  });

  test("no finished line of a note crosses Moxel's face", async () => {
    show(isLifeOn, [note("sides apply\nto it")]);
    let [lifted, crossed] = [0, 0];
    await watch(() => {
      const [face] = all(".moxel-eyes");
      const strokes = all(".moxel-lifted path").filter((path) => path.getAttribute("d"));
      if (!face || strokes.length === 0) return;
      const eyes = boxOf(face);
      const glass = { ...eyes, y: eyes.y - eyes.h, h: 2 * eyes.h };
      lifted++;
      if (strokes.some((path) => boxesIntersect(boxOf(path), glass))) crossed++;
    });
    expect([lifted > 30, crossed]).toEqual([true, 0]);
    expect(all(".moxel-overlay-svg > .moxel-hand-note")).toHaveLength(1);
  });
});

test("a ring at the screen's edge is drawn whole, without the pencil, by a Moxel who stays on screen", async () => {
  show(false, [ring(2300, 60)]);
  const tops: number[] = [];
  await watch(() => {
    expect(isWriting()).toBe(false);
    if (drawn().some((f) => f > 0 && f < 1))
      tops.push(...all(".moxel-head").map((it) => boxOf(it).y));
  });
  expect([tops.length > 0, Math.min(...tops) >= -1, new Set(drawn())]).toEqual([
    true,
    true,
    new Set([1]),
  ]);
});

test("a line that runs far off the screen is not measured pixel by pixel", async () => {
  const measured = vi.spyOn(SVGGeometryElement.prototype, "getPointAtLength");
  show(false, [shape("line", [800, 800], [30_000, 800])]);
  await elapse(0);
  const { length } = measured.mock.calls;
  measured.mockRestore();
  expect([length > 100, length < 10_000]).toEqual([true, true]);
});

test("text in a font is uncovered by a clip that only opens", async () => {
  show(false, [note("三平方 の定理")]);
  const widths: number[] = [];
  await watch(() =>
    widths.push(Number(all("clipPath[id^=moxel-ink] rect")[0]?.getAttribute("width"))),
  );
  expect(widths).toEqual(widths.toSorted((a, b) => a - b));
  expect(new Set(widths).size).toBeGreaterThan(10);
  expect(widths.at(-1)).toBeGreaterThan(all(".moxel-glyph-run")[0]?.getBBox().width ?? Infinity);
});

test("reduced motion shows all ink at once, without the pencil", async () => {
  await setReducedMotion(true);
  show(true, [ring(1400, 800), note("done")]);
  await elapse(0);
  const strokes = all(".moxel-hand-note path").map((path) => Boolean(path.getAttribute("d")));
  expect([new Set(drawn()), new Set(strokes), isWriting()]).toEqual([
    new Set([1]),
    new Set([true]),
    false,
  ]);
});

test("a clear in mid-stroke ends the job and the cursor's life", async () => {
  show(true, [note("interrupted")]);
  await elapse(1500);
  const [node, job] = [page.teach?.cursorNode ?? document.body, page.teachQueue];
  expect([isWriting(), MoxelLife.of(node) !== null]).toEqual([true, true]);
  main.push("overlay:clear", undefined);
  await elapse(20);
  await job;
  expect([all("#overlay-root > *"), MoxelLife.of(node)]).toEqual([[], null]);
});

test("with Moxel Life an app is pointed at and marked, and no pencil comes out", async () => {
  show(true, [ring(800, 800)], { lane: "point" });
  let hasPointed = false;
  await watch(() => {
    expect(all(".moxel-point-cursor--writing, .moxel-point-cursor--drawing")).toEqual([]);
    const arms = all(".moxel-arm-l, .moxel-arm-r").map((arm) => arm.style.rotate);
    hasPointed ||= arms.some((turn) => Math.abs(Number.parseFloat(turn)) > 45);
  });
  expect([hasPointed, all(".moxel-mark").length]).toEqual([true, 1]);
});

test("a streamed mark is repainted as a mark, not as a pen drawing", async () => {
  show(true, [ring(800, 800)], { lane: "point" });
  await watch();
  show(true, [ring(900, 800)], { lane: "point", paintedCount: 1 });
  expect([all(".moxel-mark").length, all(".moxel-free")]).toEqual([1, []]);
});

test("a typed point with no place to stand is said in the balloon", async () => {
  const words = Array.from({ length: 40 }, (_, i) => ({ x: 0, y: 40 * i, w: 2400, h: 28 }));
  const occupancy = { ...pageMapOf({ words, edges: [] }), cellPx: 40 };
  const point: SceneBeat = { kind: "point", x: 900, y: 810, label: "this line" };
  show(true, [point], { lane: "point", spoken: false, occupancy });
  await elapse(1000);
  expect(all(".moxel-note-said").map((card) => card.textContent)).toEqual(["this line"]);
  expect(all(".moxel-point-label")).toEqual([]);
});

test.each([
  { name: "joins a gap of three heights", x: 160, y: 0, w: 100 },
  { name: "leaves a wider gap", x: 161, y: 0, w: 30 },
  { name: "leaves another line", x: 140, y: 6, w: 30 },
])("the line under a point $name", ({ x, y, w }) => {
  const words = [
    { x: 100, y: 0, w: 30, h: 10 },
    { x, y, w: 40, h: 10 },
  ];
  expect(lifePointLine(110, 5, words)).toEqual({ x: 100, y: 0, w, h: 10 });
});

describe("the board", () => {
  const rect = { x: 400, y: 200, w: 1600, h: 1000 };
  const close = { x: 1912, y: 232, w: 56, h: 56 };
  const open = (more = {}) => {
    const sheet = { theme: "paper", rect, close, copy: close, view: VIEW } as const;
    main.push("overlay:board", { op: "open", ...sheet, shot: null, image: VIEW, ...more });
  };

  test.each([
    { why: ["close"], end: () => document.querySelector("button")?.click() },
    { why: ["clear"], end: () => main.push("overlay:clear", undefined) },
    { why: ["done"], end: () => show(false, [{ kind: "msg", text: "over" }]) },
    { why: [], end: () => main.push("overlay:board", { op: "close", why: "escape" }) },
  ])("folds and reports $why", async ({ why, end }) => {
    open();
    open();
    open({ rect: { ...rect, w: NaN } });
    expect(all(".moxel-board, .moxel-board-close")).toHaveLength(2);
    end();
    await elapse(61_000);
    expect(all(".moxel-board, .moxel-board-close")).toEqual([]);
    expect(main.sent("boardClosed")).toEqual(why.map((it) => ({ why: it })));
  });

  test.each([
    { shot: "data:image/png;base64,AAAA", copies: 1 },
    { shot: "https://example.com/shot.png", copies: 0 },
  ])("makes $copies copies from $shot", ({ shot, copies }) => {
    open({ shot });
    main.push("overlay:board", { op: "copy", box: rect });
    main.push("overlay:board", { op: "copy", box: close });
    expect(all(".moxel-board-copy image")).toHaveLength(copies);
  });

  test("a figure that grows past the edge twice stays joined and on the board", async () => {
    open();
    const corners: Pair[] = [
      [600, 600],
      [900, 900],
      [1200, 1400],
      [1400, 2200],
    ];
    const sides = corners.slice(1).map((to, i) => shape("line", corners[i] ?? to, to));
    show(false, sides);
    await watch();
    const lines = all(".moxel-pen-line").map(boxOf);
    const board = { x: 200, y: 100, w: 800, h: 500 };
    expect(lines.map((line) => containsBox(board, line))).toEqual([true, true, true]);
    const gaps = lines.slice(1).map(({ y }, i) => y - (lines[i]?.y ?? 0) - (lines[i]?.h ?? 0));
    expect(Math.max(...gaps.map(Math.abs))).toBeLessThan(6);
  });

  test("a square that arrives after its figure has moved onto the board still lies outside it", async () => {
    open();
    const built = (coords: Pair[], square: boolean): SceneBeat => ({
      kind: "shape",
      shape: square ? "path" : "polygon",
      ...(square && { square }),
      coords,
      label: "",
    });
    const top: Pair = [800, 800];
    const corner: Pair = [800, 1100];
    const right: Pair = [1100, 1100];
    const under = built([corner, [800, 1400], [1100, 1400], right], true);
    show(false, [built([top, corner, right], false), under]);
    await watch();
    show(false, [built([top, [1100, 800], right, corner], true)], { append: true });
    await watch();
    const square = all(".moxel-pen-line").map(boxOf).at(-1);
    expect((square?.x ?? 0) + (square?.w ?? 0)).toBeLessThan(410);
  });

  test("Moxel points at a figure where it lies after it has moved onto the board", async () => {
    open();
    const point: SceneBeat = { kind: "point", x: 1000, y: 1400, label: "" };
    show(false, [shape("line", [600, 800], [1000, 1400]), point]);
    const away: number[] = [];
    await watch(() => {
      const [line] = all(".moxel-pen-line").map(boxOf);
      const nib = cursorPivot(document.querySelector(".moxel-point-cursor--landed") ?? unplaced);
      if (line && nib)
        away.push(Math.hypot(nib.x / 2 - line.x - line.w, nib.y / 2 - line.y - line.h));
    });
    expect(Math.max(...away)).toBeLessThan(12);
    expect(away.length).toBeGreaterThan(5);
  });

  test("a streamed figure that is repainted stays on the board", () => {
    open();
    show(false, [shape("line", [600, 600], [1400, 1500])], { paintedCount: 1 });
    const board = { x: 200, y: 100, w: 800, h: 500 };
    expect(all(".moxel-pen-line").map((line) => containsBox(board, boxOf(line)))).toEqual([true]);
  });

  test.each([
    { box: { x: 0, y: 0, w: 300, h: 100 }, side: 200, fit: [2 / 3, 10, 50 / 3] },
    { box: { x: 250, y: 50, w: 100, h: 100 }, side: 300, fit: [1, -40, 0] },
  ])("fits a box into a square of $side", ({ box, side, fit }) => {
    const { a, bx, by } = boardFitTransform(box, { x: 10, y: 10, w: side, h: side });
    expect([a, bx, by]).toEqual(fit.map((value) => expect.closeTo(value)));
  });
});
