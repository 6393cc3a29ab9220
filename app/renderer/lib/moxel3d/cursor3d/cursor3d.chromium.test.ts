/*
 * Runs the 3D cursor in a real browser over the overlay's own 2D cursor node and checks that the
 * two agree and hand over to each other. One cursor, made before the tests, serves them all, so
 * its body and its count of lost contexts carry over. A test mounts a node, attaches it, and
 * waits, because the body is made asynchronously. The test that loses contexts has to stay last,
 * since it ends with the cursor disabled for good.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page as browser } from "vitest/browser";
import "#page/lib/moxel/character/moxel.css";
import "#page/overlay/overlay.css";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { skipDrawing } from "#dev/test-kit/page/skip-drawing.ts";
import { acceptSoftwareGpu } from "#dev/test-kit/page/software-gpu.ts";
import { MOXEL_WRITE_RIG, solvePencil } from "#page/lib/moxel/character/index.ts";
import { type Cursor3d, MoxelCursor3D } from "./index.ts";
import { MoxelLook } from "../look.ts";
import { page, sceneRoot } from "#page/overlay/page-state.ts";
import { clearScene } from "#page/overlay/scene/index.ts";
import { mountScene } from "#page/overlay/scene/layer.ts";
import {
  makeMoxelCursorNode,
  placeCursor,
  setCursorPencil,
  setCursorWriting,
} from "#page/overlay/cursor/node.ts";

const K = 2;

useFakePageTime();

let cursor: Cursor3d;
let skin: string;
let is3d: boolean;

const load = () => import("../three.module.ts");
/**
 * Both closures read the variables at each call, so a test switches the skin or the look by plain
 * assignment, without a new cursor.
 */
const create = () => MoxelCursor3D.create({ load, want: () => is3d, skin: () => skin });

beforeAll(async () => {
  acceptSoftwareGpu({ plainRoom: true });
  await browser.viewport(1280, 800);
  // The pencils come out at once.
  document.body.innerHTML =
    '<style>.moxel-point-cursor * { transition: none !important }</style><div id="overlay-root"></div>';
  [skin, is3d] = ["turquoise", true];
  cursor = create();
});
beforeEach(() => {
  skipDrawing();
  clearScene();
  [skin, is3d] = ["turquoise", true];
});
afterAll(clearScene);

function mountCursor(): SVGGElement {
  const node = makeMoxelCursorNode(K);
  placeCursor(node, 600, 400);
  const { svg } = mountScene(sceneRoot(), page.activeSceneId, { w: 1280 * K, h: 800 * K });
  // This has to come before `attach`: the canvas is inserted beside the node's SVG, and a node off
  // the page is not drawn.
  svg.append(node);
  return node;
}

/** Lets frames pass until the check holds. */
const until = (check: () => void) => vi.waitFor(check);
const canvas = () => document.querySelector<HTMLCanvasElement>(".moxel-3d-cursor");
/**
 * Gives true or false only when exactly one figure shows. The string fails both `toBe(true)` and
 * `toBe(false)`, so a wait goes on through a doubled or empty picture.
 */
const isDrawnIn3d = (node: SVGGElement) => {
  const flat = getComputedStyle(node.querySelector(".moxel-head") ?? node).visibility;
  const solid = canvas()?.isConnected ? canvas()?.style.visibility : "hidden";
  if (flat === solid) return "both or neither";
  return solid === "visible";
};

test.each([
  { pencil: "d", part: ".moxel-pencil-rig", len: solvePencil().len, arm: 0 },
  { pencil: "w", part: ".moxel-pencil-w-rig", len: MOXEL_WRITE_RIG.pencil, arm: 25 },
] as const)("the tip of pencil $pencil lies on the 2D tip", async ({ pencil, part, len, arm }) => {
  const node = mountCursor();
  if (pencil === "d") setCursorPencil(node, true);
  else setCursorWriting(node, true);
  const armL = node.querySelector<SVGElement>(".moxel-arm-l");
  // The "w" pencil hangs on this arm, so its tip matches only if the arm's turn is carried over
  // too.
  if (arm) armL?.style.setProperty("transform", `rotate(${arm}deg)`);
  expect(cursor.attach(node)).toBe(true);
  await until(() => expect(isDrawnIn3d(node)).toBe(true));

  const map = node.querySelector<SVGGElement>(part)?.getScreenCTM();
  const flat = new DOMPoint(3, 10 + len).matrixTransform(map ?? undefined);
  const tip = cursor.tipOf(pencil);
  // With 0 digits, `closeTo` allows less than half a pixel of difference.
  expect([tip?.x, tip?.y]).toEqual([expect.closeTo(flat.x, 0), expect.closeTo(flat.y, 0)]);
  const painted = cursor.paintedRect();
  expect(painted?.x).toBeLessThan(flat.x);
  expect((painted?.x ?? 0) + (painted?.w ?? 0)).toBeGreaterThan(flat.x);
});

test("shows a new skin while the cursor stands still", async () => {
  vi.restoreAllMocks(); // draws
  const node = mountCursor();
  cursor.attach(node);
  await until(() => expect(isDrawnIn3d(node)).toBe(true));
  // Never emptied, so a single turquoise reading after the change fails the wait for good.
  const seen = new Set<string>();
  const readColor = () => {
    const copy = document.createElement("canvas").getContext("2d");
    const source = canvas();
    if (!copy || !source) return;
    // A spot on the torso. The picture is gone after the frame in which it was drawn.
    copy.drawImage(source, -source.width / 2, -source.height * 0.8);
    // The offset brings one source pixel to the corner: for a 200 by 300 canvas, pixel (100, 240).
    // Zero alpha means the picture is already gone, so it counts as no reading.
    const [red = 0, green = 0, , alpha] = copy.getImageData(0, 0, 1, 1).data;
    if (alpha) seen.add(red > green ? "coral" : "turquoise");
  };
  skin = "coral";
  await until(() => {
    readColor();
    expect([...seen]).toEqual(["coral"]);
  });
});

test("does not count the page's own layout as a slow 3D frame", async () => {
  const node = mountCursor();
  const rig = node.querySelector<SVGGElement>(".moxel-rig");
  if (!rig) throw new Error("The cursor has no rig.");
  // Bound before the replacements below, which would otherwise call themselves.
  const [readClock, readMap] = [performance.now.bind(performance), rig.getScreenCTM.bind(rig)];
  let layoutMs = 0;
  const clock = vi.spyOn(performance, "now").mockImplementation(() => readClock() + layoutMs);
  rig.getScreenCTM = () => {
    // Each reading of the rig seems to take 20 ms. The cursor starts its cost clock after the
    // reading, so this must stay out of the cost.
    layoutMs += 20;
    return readMap();
  };
  cursor.attach(node);
  await until(() => expect(isDrawnIn3d(node)).toBe(true));
  for (let frame = 0; frame < MoxelLook.BUDGET.frames + 10; frame++) {
    // Each move changes the signature; a still node would return early and never reach the budget.
    placeCursor(node, 600 + frame, 400);
    await elapse(16);
  }
  clock.mockRestore();
  expect(isDrawnIn3d(node)).toBe(true);
});

test("gives way to the 2D drawing when 3D is not wanted, and lets a removed node go", async () => {
  const node = mountCursor();
  cursor.attach(node);
  await until(() => expect(isDrawnIn3d(node)).toBe(true));
  is3d = false;
  await until(() => expect(isDrawnIn3d(node)).toBe(false));
  is3d = true;
  await until(() => expect(isDrawnIn3d(node)).toBe(true));

  const next = mountCursor();
  expect(cursor.attach(next)).toBe(true);
  // The old node's 2D drawing is back while the canvas may already show the next node, so the
  // string is a valid answer here.
  expect(isDrawnIn3d(node)).not.toBe(true);
  next.remove();
  await until(() => expect(canvas()?.style.visibility ?? "hidden").toBe("hidden"));
  // The canvas hides at the first frame without the node, but the holder is let go only after more
  // than a second.
  await until(() => expect(cursor.holder()).toBeNull());
});

test("survives one lost context from the next node on, and no second one", async () => {
  // The first loss keeps only the held node in 2D, so the second pass attaches a new node and gets
  // a new body and canvas. The second loss is final.
  for (let losses = 0; losses < 2; losses++) {
    const node = mountCursor();
    expect(cursor.attach(node)).toBe(true);
    await until(() => expect(isDrawnIn3d(node)).toBe(true));
    canvas()?.getContext("webgl2")?.getExtension("WEBGL_lose_context")?.loseContext();
    await until(() => expect(isDrawnIn3d(node)).toBe(false));
  }
  expect(cursor.attach(mountCursor())).toBe(false);
  expect(cursor.warm()).toBe(false);
});
