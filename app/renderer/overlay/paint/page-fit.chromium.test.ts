/*
 * Checks how a scene's shapes are fitted to the page beneath them, and how long ink waits for the
 * page's words. The fitting tests put a page map in page.occupancy, mount a scene, hand its beats
 * to planSceneInk and then ask fitOwnInkMark for the shape to paint. That order matters, because
 * the second call relies on the look and stroke boxes that the plan left on the layer. The map,
 * the lane and the pieces registry are module state shared by the tests, so they are reset after
 * each one.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import { busyFraction } from "#page/lib/common/cell-grid.ts";
import { type Box, boxOf, containsBox, growBox, unionOf } from "#page/lib/common/geometry.ts";
import { markFor } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { type ShownBeat, shapeBox } from "#page/lib/moxel/ink/teach-style.ts";
import { pieces } from "../registry.ts";
import { page, type ScenePageMap } from "../page-state.ts";
import { type InkBeat, mountScene } from "../scene/layer.ts";
import { paintShape } from "../shapes/index.ts";
import { paintText } from "../text/index.ts";
import { fitOwnInkMark, planSceneInk } from "./page-fit.ts";
import { awaitPageWords, finishPageWordWaits, measuredWords } from "./page-words.ts";

const mount = () => mountScene(document.body, 1, { w: window.innerWidth, h: window.innerHeight });
afterEach(() => {
  document.body.replaceChildren();
  [page.occupancy, page.showLane] = [null, ""];
  delete pieces.boardHolds;
  vi.useRealTimers();
});

const lines = (count: number): Box[] =>
  Array.from({ length: count }, (_, i) => ({ x: 20, y: 20 + 40 * i, w: 200, h: 14 }));
const prose = pageMapOf({ words: lines(12) });
/**
 * Surrounds the line of text whose top is `y`. For y = 20 the box spans 10 to 236 across and 11 to
 * 40 down, around a line at 20 to 220 and 20 to 34.
 */
const onWords = (y: number) => shape("rect", [10, y - 9], [236, y + 20]);
const triangle = shape("polygon", [20, 20], [90, 20], [20, 90]);
const target: InkBeat = { ...onWords(20), __grounded: true, crisp: true, mark: "box" };
const note = { kind: "text", x: 60, y: 200, text: "a + b = c" } as const;

// The balance of marks on text against figure parts tips the look: on the same prose, two marks
// and one triangle are clean, two and two are pen, one and two are a lesson.
test.each<{
  name: string;
  map: ScenePageMap | null;
  beats: ShownBeat[];
  lane?: string;
  is: string;
}>([
  { name: "a box on a page of text", map: prose, beats: [onWords(20)], is: "clean" },
  {
    name: "the same on a diagram",
    map: pageMapOf({ words: lines(3) }),
    beats: [onWords(20)],
    is: "lesson",
  },
  {
    name: "the same outside a lesson",
    map: pageMapOf({ words: lines(3) }),
    beats: [onWords(20)],
    lane: "point",
    is: "clean",
  },
  {
    name: "mostly marks on text",
    map: prose,
    beats: [onWords(20), onWords(60), triangle],
    is: "clean",
  },
  {
    name: "as many marks as figure parts",
    map: prose,
    beats: [onWords(20), onWords(60), triangle, triangle],
    is: "pen",
  },
  {
    name: "a figure over text",
    map: prose,
    beats: [onWords(20), triangle, triangle],
    is: "lesson",
  },
  {
    name: "a constructed square",
    map: prose,
    beats: [onWords(20), { ...triangle, square: true }],
    is: "lesson",
  },
  { name: "only a control marked", map: pageMapOf({ words: [] }), beats: [target], is: "clean" },
  {
    name: "notes on a busy, unread page",
    map: pageMapOf({ isBusy: (column) => column < 15 }),
    beats: [note],
    is: "clean",
  },
  { name: "notes on an empty, unread page", map: pageMapOf(), beats: [note], is: "lesson" },
  { name: "a free shape without a page", map: null, beats: [triangle], lane: "point", is: "pen" },
  { name: "a control without a page", map: null, beats: [target], lane: "point", is: "clean" },
])("$name is drawn as $is", ({ map, beats, lane = "teach", is }) => {
  [page.occupancy, page.showLane] = [map, lane];
  const layer = mount();
  planSceneInk(layer, beats);
  // A layer with both flags set counts as a lesson, and "pen" means that neither is set.
  expect(layer.look.lesson ? "lesson" : layer.look.cleanInk ? "clean" : "pen").toBe(is);
});

// The same box on the same prose is clean in the table above, so only boardHolds makes the
// difference. In a lesson pageFitted returns the beat itself, hence the check by identity.
test("everything on the teaching board is a lesson", () => {
  [page.occupancy, page.showLane, pieces.boardHolds] = [prose, "teach", () => true];
  const layer = mount();
  const box = onWords(20);
  planSceneInk(layer, [box]);
  expect(fitOwnInkMark(layer, box)).toBe(box);
});

test("an outline on a form's field goes around the field, not around its placeholder", () => {
  const field = { x: 100, y: 150, w: 300, h: 28 };
  const placeholder = { x: 110, y: 157, w: 90, h: 14 };
  page.occupancy = pageMapOf({ words: [...lines(3), placeholder] });
  const layer = mount();
  const mark = markFor({ box: field, role: "AXTextField", label: "E-mail" }, { kind: "box" });
  if (!mark) expect.fail("No mark");
  planSceneInk(layer, [mark]);
  // The placeholder lies inside the field, so isTypedInto drops it from the words to fit. As the
  // last fallback it is too small to contain the field, so a mark without any box fails the test.
  const { cleanBox, coords } = fitOwnInkMark(layer, mark);
  expect(containsBox(growBox(cleanBox ?? boxOf(coords) ?? placeholder, 1), field)).toBe(true);
});

test("words that arrive later refit the shapes still to come, and leave no stale obstacles", () => {
  const map = pageMapOf();
  page.occupancy = map;
  const layer = mount();
  const [early, late] = [onWords(20), shape("rect", [4, 125], [290, 170])];
  planSceneInk(layer, [early, late]);
  const painted = fitOwnInkMark(layer, early);
  paintShape(layer, painted);

  map.words = lines(12);
  // Without beats the plan reuses the stored ones. The early shape has already been handed out and
  // keeps its form, while the late one is fitted again because the words list is a new one.
  planSceneInk(layer);
  const fitted = fitOwnInkMark(layer, late);
  expect(fitted.cleanBox).toEqual(growBox({ x: 20, y: 140, w: 200, h: 14 }, 8, 6));
  expect(layer.marks).toEqual([painted, fitted]);
  // The early box gives the left, top and right edges with 10 pixels to spare: 236 + 10 = 246. The
  // late one gives the bottom: 134 + 26 + 10 = 170. Its unfitted form reaches x = 290, so a
  // leftover obstacle would widen the union.
  expect(unionOf(layer.strokeBoxes)).toEqual({ x: 0, y: 1, w: 246, h: 169 });
});

test("a box around the scene's own note is fitted to where the note landed", () => {
  page.occupancy = pageMapOf({ words: [{ x: 40, y: 185, w: 200, h: 14 }] });
  page.showLane = "teach";
  const layer = mount();
  const box = shape("rect", [55, 176], [175, 210]);
  planSceneInk(layer, [note, box]);
  // The note has to be written before the box is fitted, since aroundNotes measures the texts
  // already on the layer.
  const written = paintText(layer, note)?.box;
  const around = shapeBox(fitOwnInkMark(layer, box));
  if (!written || !around) throw new Error("nothing was drawn");
  expect(containsBox(around, written) && containsBox(written, around, 9)).toBe(true);
  expect(busyFraction(page.occupancy, around)).toBeGreaterThan(0.5);
});

test("Moxel's own body in the capture is not a word", () => {
  const body = { x: 186, y: 6, w: 80, h: 80 };
  const words = [...lines(1), { x: 200, y: 50, w: 40, h: 14 }];
  page.occupancy = pageMapOf({ words, moxel: [body] });
  // The body grows by 6 on each side and then starts at x = 180, which cuts the first line from
  // 200 to 160 wide. The second word lies wholly inside it and disappears.
  expect(measuredWords()).toEqual([{ x: 20, y: 20, w: 160, h: 14 }]);
});

describe("waiting for the page's words", () => {
  test("ends when they arrive, but not before the edges that were asked for", async () => {
    vi.useFakeTimers();
    const map = pageMapOf({ lumaAt: () => 1 });
    page.occupancy = map;
    const waits = [awaitPageWords(500), awaitPageWords(500, true)];
    // An empty list counts as words that have arrived; only a missing one is waited for. The wait
    // that also needs edges keeps its timer and ends in false.
    map.words = [];
    finishPageWordWaits();
    expect(vi.getTimerCount()).toBe(1);
    await vi.advanceTimersByTimeAsync(500);
    expect(await Promise.all(waits)).toEqual([true, false]);
  });

  test("is not repeated for a page that never got them", async () => {
    vi.useFakeTimers();
    page.occupancy = pageMapOf({ lumaAt: () => 2 });
    void awaitPageWords(500);
    await vi.advanceTimersByTimeAsync(500);
    // The clock is not advanced again, so this resolves only because the page's signature is
    // remembered and no new timer starts. A different lightness below makes another signature,
    // which is waited for afresh.
    expect(await awaitPageWords(500)).toBe(false);
    page.occupancy = pageMapOf({ lumaAt: () => 3 });
    void awaitPageWords(500);
    expect(vi.getTimerCount()).toBe(1);
  });
});
