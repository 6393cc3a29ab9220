/*
 * Drives one resident in a real browser page under a fake clock, through its public methods and
 * its callbacks. The callbacks play the overlay's part: they move the box after a landing, fetch
 * the painted box again and write landings and failures to a log. The tests share the resident and
 * run in order, and the first needs it before any frame was drawn. Animation frames are swallowed
 * at times, to reach the paths that ask for them again.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { elapse, startFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { skipDrawing } from "#dev/test-kit/page/skip-drawing.ts";
import { acceptSoftwareGpu } from "#dev/test-kit/page/software-gpu.ts";
import { loadMoxel3d } from "../load.ts";
import type { Box } from "../../common/geometry.ts";
import type { Resident3d } from "./index.ts";

const START = 1_700_000_000_000;
/**
 * The size of the 2D drawing's own box, so one rig unit is 100 pixels here, and the feet at 62 in
 * a drawing that begins at -14 lie at 76.
 */
const DIMS = { w: 162, h: 164 };
/** Where the 2D drawing has its soles, in a box of that size. */
const FEET = { x: 76, y: 138 };

let host: HTMLElement;
let resident: Resident3d;
let log: string[];
let reported: Box | null;

// One resident for all tests: a software GPU takes many seconds to compile the shaders.
beforeAll(async () => {
  acceptSoftwareGpu();
  skipDrawing();
  await page.viewport(1280, 800);
  const lib = await loadMoxel3d();
  startFakePageTime();
  // Has to come before create, because the resident hands the function Date.now itself to its
  // mind.
  Date.now = () => START + performance.now(); // moves Moxel, who would jump on a busy machine
  host = document.createElement("div");
  host.style.cssText = `position: fixed; left: 200px; top: 150px; width: ${DIMS.w}px; height: ${DIMS.h}px`;
  document.body.replaceChildren(host);
  // A handle is returned but the callback never runs, so the frame loop stays pending until its
  // own timer gives up on the frame.
  const noFrames = vi.spyOn(window, "requestAnimationFrame").mockReturnValue(1);
  resident = lib.MoxelResident3D.create({
    lib: lib.T,
    host,
    dims: DIMS,
    skin: "coral",
    reduce: () => false,
    onIdle: () => undefined,
    onFail: (reason) => log.push(`failed: ${reason}`),
    // The box follows the figure by the reported distance, as the figure is already drawn back at
    // its place in the box.
    onLanded(dx) {
      log.push(`landed ${Math.round(dx)}`);
      host.style.left = `${host.offsetLeft + dx}px`;
    },
    // Asking for the painted box also stores it as the one that later frames are compared with.
    onPainted: () => (reported = resident.painted()),
  });
  // The loop gives up on a frame after 2 seconds and does so four times, the last at 8. From then
  // on only the slower retry, 5 seconds later, is due.
  await elapse(9_000);
  noFrames.mockRestore();
});
beforeEach(() => {
  log = [];
  skipDrawing();
});
afterAll(() => {
  // Comes before the real timers return, so that the resident clears its timers on the clock that
  // set them.
  resident.stop();
  vi.useRealTimers();
});

/** Lets frames pass until the check holds. */
const until = (check: () => void) => vi.waitFor(check);
const isDrawn = () => until(() => expect(resident.painted()).not.toBeNull());

test("appears although the page swallowed its first frames", async () => {
  expect(resident.painted()).toBeNull();
  // The retry is due at about 13 seconds, and this passes 14.
  await elapse(5_000);
  expect(resident.painted()).not.toBeNull();
});

test("stands where the 2D drawing stands, and takes the pointer only there", async () => {
  await isDrawn();
  const box = resident.painted();
  const middle = (box?.x ?? 0) + (box?.w ?? 0) / 2;
  // A precision of -0.5 allows about 1.6 pixels, and the -1 below allows 5. The 12 is the padding
  // around the painted figure.
  expect(middle).toBeCloseTo(200 + FEET.x, -0.5);
  expect((box?.y ?? 0) + (box?.h ?? 0)).toBeCloseTo(150 + FEET.y + 12, -1);
  expect(resident.hit(middle, 150 + 60)).toBe(true);
  // Beside the feet, where nothing is painted.
  expect(resident.hit(middle - 60, 150 + 130)).toBe(false);
});

test("is carried, and lands beside where it was let go, with its box under it", async () => {
  await isDrawn();
  const before = resident.painted();
  // Negative while the figure is above its starting height.
  const height = () => (resident.painted()?.y ?? 0) - (before?.y ?? 0);
  resident.grab(host.offsetLeft + FEET.x);
  // The box moves by the same 100 pixels that drag is told, because the resident does not move its
  // box itself.
  host.style.left = "300px";
  resident.drag(100);
  // The pointer carries Moxel above the floor.
  await until(() => expect(height()).toBeLessThan(-20));
  resident.drop(window.innerWidth);
  // Comparing the whole log also shows that nothing failed and that there was only one landing.
  await until(() => expect(log).toEqual([expect.stringMatching(/^landed/)]));
  // It sways for a moment after it has landed.
  await until(() => {
    expect(height()).toBeCloseTo(0, -1);
    const after = resident.painted();
    expect((after?.x ?? 0) + (after?.w ?? 0) / 2).toBeCloseTo(host.offsetLeft + FEET.x, -0.5);
  });
});

test("is never cut off by its canvas in a quick drag, also when it is caught in its fall", async () => {
  await isDrawn();
  // Lets about one frame pass and checks both sides, since the canvas has to run ahead of the box
  // while the figure lags behind or falls.
  const look = async () => {
    await elapse(16);
    const painted = resident.painted() ?? expect.fail("Not painted.");
    const canvas = resident.canvas.getBoundingClientRect();
    expect(painted.x).toBeGreaterThan(canvas.x);
    expect(painted.x + painted.w).toBeLessThan(canvas.right);
    return painted.x;
  };
  const from = host.offsetLeft;
  // The distance counts from the press, not from the last move.
  const carry = (dx: number) => {
    host.style.left = `${from + dx}px`;
    resident.drag(dx);
  };
  resident.grab(from + FEET.x);
  carry(400);
  await look();
  // Waits until the figure has caught up with the box, so that the drop begins near it.
  await until(() => expect(resident.painted()?.x).toBeGreaterThan(from + 380));
  resident.drop(window.innerWidth);
  const falling = await look();
  // Pressed before the landing, so the resident has to keep the distance that the box was already
  // dragged.
  resident.grab(from + 400 + FEET.x);
  expect(Math.abs((await look()) - falling)).toBeLessThan(200);
  resident.drop(window.innerWidth);
  // The first fall was caught, so only the second drop lands.
  await until(() => expect(log).toEqual([expect.stringMatching(/^landed/)]));
});

test("reports its own size again when the things beside it have gone", async () => {
  await isDrawn();
  resident.world.play("stars", { once: true });
  await until(() => expect(reported?.w).toBeGreaterThan(180));
  resident.world.pause();
  // A smaller box is reported only once nothing moves, after the items have gone.
  await until(() => expect(reported?.w).toBeLessThan(160));
});

test("goes on moving after the page swallowed its frames in the middle of a clip", async () => {
  resident.world.play("stars");
  await elapse(100);
  const noFrames = vi.spyOn(window, "requestAnimationFrame").mockReturnValue(1);
  // Long enough for the loop to use up its quick tries in the middle of the clip.
  await elapse(9_000);
  noFrames.mockRestore();
  // Read while the figure is frozen, so a different value later proves that the retry set the clip
  // going again.
  const { tau } = resident.mind.rig;
  await elapse(5_000);
  expect(resident.mind.rig.tau).not.toBe(tau);
  resident.world.pause();
});

test("comes back after a lost context, and gives up if the context does not return", async () => {
  await isDrawn();
  const first = resident.canvas;
  // Looks up the canvas at each call, because a restored context comes with a new one.
  const handle = () => resident.canvas.getContext("webgl2")?.getExtension("WEBGL_lose_context");
  // Kept, since the context must be restored through the same extension object that lost it.
  const context = handle();
  context?.loseContext();
  await until(() => expect(resident.painted()).toBeNull());
  // The 2D drawing stands in for the canvas, which shows a broken picture.
  expect(first.style.visibility).toBe("hidden");
  expect(host.querySelector(".moxel-head")?.getBoundingClientRect().width).toBeGreaterThan(50);
  context?.restoreContext();
  await until(() => expect(resident.canvas).not.toBe(first));
  await isDrawn();
  // Only the new canvas is left. The old one and the 2D drawing have both been removed.
  expect(host.children).toHaveLength(1);

  handle()?.loseContext();
  // This context is never restored, so the wait runs out. The single entry also shows that the
  // first loss was not reported as a failure.
  await until(() => expect(log).toEqual(["failed: context-lost"]));
});
