/*
 * Checks the cursor's geometry and timing: where the pencil's tip lands, how flights and the
 * label's spring run, how strokes are traced or revealed, and where the cursor steps aside. Nodes
 * are mounted in a scene layer drawn at two native pixels per point, so lengths given in points
 * are multiplied by `K` on the way in. Flights and springs are tied to the active scene id, which
 * is why a scene is cleared after each test.
 */
import { afterEach, expect, test } from "vitest";
import { useOverlayPage } from "#dev/test-kit/page/overlay-page.chromium.ts";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import { boxesIntersect, type Box } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { solvePencil } from "#page/lib/moxel/character/index.ts";
import { moxelBodyAt } from "../geometry/boxes.ts";
import { page, sceneRoot } from "../page-state.ts";
import { armReveal } from "../paint/reveal.ts";
import { clearScene } from "../scene/index.ts";
import { mountScene } from "../scene/layer.ts";
import { flightParams, runFlight } from "./flight.ts";
import {
  cursorPivot,
  makeMoxelCursorNode,
  placeCursor,
  setCursorPencil,
  setCursorWriting,
} from "./node.ts";
import { makePointBalloonNode, springBalloonIn } from "./point-label.ts";
import { restSpot } from "./rest-spots.ts";
import { armStrokesHidden, traceStrokes } from "./trace.ts";

const K = 2;

useOverlayPage([]);
afterEach(clearScene);

/**
 * The layer's view box is `K` times 1280 by 800, so what is appended is measured in native pixels.
 */
function mount(...nodes: SVGElement[]) {
  const layer = mountScene(sceneRoot(), page.activeSceneId, { w: 1280 * K, h: 800 * K });
  layer.svg.append(...nodes);
  return layer;
}
/**
 * A level line whose length is given in points. It starts at x 0 and y 9, so its end is easy to
 * predict.
 */
function stroke(points: number, more: Record<string, string> = {}): SVGPathElement {
  return makeSvg(document, "path", {
    d: `M 0 9 h ${points * K}`,
    class: "moxel-target-shape",
    ...more,
  });
}

test("the drawing pencil's tip lies on the place that the node is put", () => {
  const node = makeMoxelCursorNode(K);
  setCursorPencil(node, true);
  placeCursor(node, 600, 400);
  mount(node);
  const pencil = node.querySelector<SVGGElement>(".moxel-pencil-rig");
  // The tip in the rig's own coordinates, mapped to the window. The node was put at native 600,
  // 400, which is 300, 200 in points.
  const tip = new DOMPoint(3, 10 + solvePencil().len).matrixTransform(
    pencil?.getScreenCTM() ?? undefined,
  );
  expect([tip.x, tip.y]).toEqual([expect.closeTo(300, 1), expect.closeTo(200, 1)]);
});

test("stowing the drawing pencil also ends writing and lets the arm ease home", () => {
  const node = makeMoxelCursorNode(K);
  const arm = node.querySelector<SVGElement>(".moxel-arm-l");
  setCursorPencil(node, true);
  setCursorWriting(node, true);
  // Stands for a pose left by writing. An inline transform would hold the arm there, so stowing
  // has to remove it.
  arm?.style.setProperty("transform", "rotate(20deg)");
  expect(node.getAttribute("class")).toBe("moxel-point-cursor moxel-point-cursor--writing");
  setCursorPencil(node, false);
  expect([node.getAttribute("class"), arm?.style.transform]).toEqual(["moxel-point-cursor", ""]);
});

// The rise stops growing at 80 points, and even a trip of no length takes 0.6 s. Distances go in
// and arc heights come out in native pixels, hence the factor `K` on both.
test.each([
  { points: 0, seconds: 0.6, rise: 0 },
  { points: 100, seconds: 0.6, rise: 20 },
  { points: 800, seconds: 1, rise: 80 },
  { points: 2000, seconds: 1.4, rise: 80 },
])("a trip of $points points takes $seconds s", ({ points, seconds, rise }) => {
  expect(flightParams({ x: 5, y: 5 }, { x: 5 + points * K, y: 5 }, K)).toEqual({
    durationSeconds: seconds,
    arcHeightPx: rise * K,
  });
});

test("a clear ends a scene's flight where it is, and not a flight bound to no scene", async () => {
  const [bound, free] = [makeMoxelCursorNode(K), makeMoxelCursorNode(K)];
  const trip = { startX: 0, startY: 500, endX: 1000, endY: 500, dpr: K, durationMs: 640 };
  const endings = Promise.all([
    runFlight({ ...trip, cursorNode: bound, sceneId: page.activeSceneId }),
    runFlight({ ...trip, cursorNode: free, sceneId: null }),
  ]);
  // Half of the 640 ms, so the clear catches the bound cursor midway, at x 500 and 80 pixels above
  // the straight line. The free one has landed after the next 400 ms.
  await elapse(320);
  clearScene();
  await elapse(400);
  expect(await endings).toEqual(["gone", "done"]);
  expect([cursorPivot(bound), cursorPivot(free)]).toEqual([
    { x: 500, y: 420 },
    { x: 1000, y: 500 },
  ]);
});

test("the label overshoots, wobbles back and settles", async () => {
  const label = makePointBalloonNode();
  // The waits add up, so the scale is read at 0, 256, 496 and 716 ms.
  const scaleAfter = async (ms: number) => {
    await elapse(ms);
    return Number(/[\d.]+/.exec(label.style.transform)?.[0]);
  };
  springBalloonIn(label, page.activeSceneId);
  expect(await scaleAfter(0)).toBe(0.5);
  expect(await scaleAfter(256)).toBeCloseTo(1.047, 2);
  expect(await scaleAfter(240)).toBeCloseTo(0.995, 2);
  expect(await scaleAfter(220)).toBe(1);
});

test("a stroke's trace is timed by its length, and no stroke is armed twice", () => {
  const layer = mount(...[0, 100, 200, 1000, 2000, 4000].map((points) => stroke(points)));
  const times = armStrokesHidden(layer).map(({ ms }) => Math.round(ms));
  // A stroke without length gets 520 ms, not the shortest time. The two longest take 0.6 ms a
  // point: 2,000 points give 1,200 ms.
  expect(times).toEqual([520, 320, 462, 800, 1200, 2400]);
  // Strokes that are already armed are skipped by both ways of drawing, so the second call finds
  // none and the reveal lasts 0 ms.
  expect([armStrokesHidden(layer), armReveal(layer)]).toEqual([[], 0]);
});

test("an edge is traced with its line, and a second pass shows when the line is whole", async () => {
  const edge = stroke(100, { class: "moxel-target-shape moxel-mark-edge" });
  // The second pass is one point longer than the line, so a cursor that followed it would end at
  // 202 instead of 200.
  const [line, pass] = [stroke(100), stroke(101, { "data-pass": "2" })];
  const layer = mount(edge, line, pass);
  const traced = traceStrokes(armStrokesHidden(layer), makeMoxelCursorNode(K), layer);
  // A stroke of 100 points takes 320 ms, so this is half of it. Edge and line are both half drawn,
  // which shows that they run together.
  await elapse(160);
  const drawn = () =>
    [edge, line, pass].map(({ style }) => Number.parseFloat(style.strokeDasharray));
  expect(drawn()).toEqual([0.5, 0.5, 0]);
  await elapse(160);
  expect([drawn(), await traced]).toEqual([[1, 1, 1], { x: 200, y: 9 }]);
});

test("groups are drawn on in turn; an edge, a second pass and an arrowhead take no turn", () => {
  const bare = (points: number) => stroke(points, { class: "" });
  const arrow = makeSvg(document, "g", { class: "moxel-cursor-arrow" }, bare(900), bare(10));
  const edge = stroke(100, { class: "moxel-target-shape moxel-mark-edge" });
  const layer = mount(edge, stroke(100), stroke(100, { "data-pass": "2" }), arrow);
  // The edge and the second pass share the line's start at 0 ms. The arrow is the next group: its
  // shaft starts at 400 ms and its head at 700 ms.
  expect(armReveal(layer)).toBe(1280);
  const delays = [...layer.svg.querySelectorAll("path")].map(({ style }) => style.animationDelay);
  expect(delays).toEqual(["0ms", "0ms", "0ms", "400ms", "700ms"]);
});

const screen = { x: 0, y: 0, w: 2000, h: 1200 };
// `clearOf` lists the boxes that the body must not touch, and null means that no spot is expected.
// In the second case words cover the whole screen, so only the note can be kept clear.
test.each<{ name: string; words: Box[]; placed: Box[]; clearOf: Box[] | null }>([
  {
    name: "goes far to get off the words",
    words: [{ ...screen, w: 1800 }],
    placed: [],
    clearOf: [{ ...screen, w: 1800 }],
  },
  {
    name: "stands on words sooner than on a note",
    words: [screen],
    placed: [{ x: 400, y: 400, w: 500, h: 300 }],
    clearOf: [{ x: 400, y: 400, w: 500, h: 300 }],
  },
  { name: "finds no spot when notes fill the screen", words: [], placed: [screen], clearOf: null },
])("stepping aside $name", ({ words, placed, clearOf }) => {
  const taken = [
    ...words.map((box) => ({ ...box, is: "words" as const })),
    ...placed.map((box) => ({ ...box, is: "labels" as const })),
  ];
  const [viewBox, room] = [
    { w: screen.w, h: screen.h },
    { gap: 10 * K, margin: 10 * K },
  ];
  const spot = restSpot({ x: 616, y: 620 }, { ...room, k: K, viewBox, taken });
  const body = spot && moxelBodyAt(spot, K);
  // Both sides are null when no spot is expected. Otherwise the filter has to come out empty, and
  // a missing spot fails because null is not an empty list.
  expect(body && clearOf?.filter((box) => boxesIntersect(box, body))).toEqual(clearOf && []);
});
