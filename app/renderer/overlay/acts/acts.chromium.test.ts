import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { ActionBefore } from "#bridge/types/acts.ts";
import { useOverlayPage } from "#dev/test-kit/page/overlay-page.chromium.ts";
import { elapse, setReducedMotion } from "#dev/test-kit/page/page-time.ts";
import { boxesOverlap, rectToBox } from "#page/lib/common/geometry.ts";
import { cursorPivot } from "../cursor/node.ts";
import { mountTeachCursor } from "../cursor/teach-cursor.ts";
import { startScenes } from "../intake/index.ts";
import { pieces } from "../registry.ts";
import { page } from "../page-state.ts";
import { startResident } from "../resident/index.ts";
import type { Body3d } from "../resident/libraries.ts";
import { resident, residentIsAway } from "../resident/state.ts";
import { clearScene } from "../scene/index.ts";
import { startActs } from "./index.ts";

const main = useOverlayPage([startScenes, startResident, startActs]);
beforeAll(() => {
  main.push("overlay:resident", { here: true });
  main.push("overlay:rest", { asleep: true }); // the idle day has timers of its own
});
beforeEach(() => {
  vi.stubGlobal("devicePixelRatio", 2);
  main.sent("overlayActionAck");
});
afterEach(() => {
  resident.body3d = null;
  delete pieces.cursor3d;
});

const before = (token: number, at: Partial<ActionBefore> = {}) =>
  main.push("overlay:action", { phase: "before", token, ...at });
const end = () => main.push("overlay:action", { phase: "end", ok: true });
const acks = () => main.sent("overlayActionAck");
const layer = () => document.querySelector(".moxel-act-svg");
const part = (selector: string) =>
  layer()?.querySelector<SVGGElement>(selector) ?? expect.fail(`no ${selector}`);
const moxel = () => part(".moxel-point-cursor");
const tip = () => part(".moxel-own-pointer").getAttribute("transform");
const isPressing = () => moxel().matches(".moxel-point-cursor--acting");

test("the pointer is there first, Moxel lands beside the control, and the press is acknowledged", async () => {
  before(1, { x: 600, y: 400, bounds: { x: 500, y: 370, w: 200, h: 60 } });
  await elapse(0);
  expect([tip(), residentIsAway(), acks()]).toEqual(["translate(600 400)", true, []]);
  while (!isPressing()) await elapse(8);
  expect(acks()).toEqual([]);
  const shell = rectToBox(part(".moxel-head").getBoundingClientRect());
  expect(boxesOverlap(shell, { x: 250, y: 185, w: 100, h: 30 })).toBe(false);
  expect([shell.x > 180, shell.x < 250]).toEqual([true, true]);
  await elapse(150);
  expect([acks(), isPressing()]).toEqual([[{ token: 1 }], true]);

  before(2, { x: 1600, y: 400 });
  await elapse(160);
  expect(tip()).toMatch(/^translate\(1[01]\d\d\b.* 400\)$/); // halfway, give or take a frame
  await elapse(5000);
  expect([tip(), acks(), isPressing()]).toEqual(["translate(1600 400)", [{ token: 2 }], false]);
});

test("steps play in arrival order, and one without a point presses in place", async () => {
  before(1, { x: 600, y: 400 });
  before(2);
  await elapse(920);
  const stood = [cursorPivot(moxel()), tip()];
  expect(acks()).toEqual([{ token: 1 }]);
  await elapse(150);
  expect(acks()).toEqual([{ token: 2 }]);
  expect([cursorPivot(moxel()), tip()]).toEqual(stood);
});

test("acknowledges within about a second in a window that gets no frames", async () => {
  const frames = vi.spyOn(window, "requestAnimationFrame").mockReturnValue(0);
  before(1, { x: 10, y: 10 });
  await elapse(1040);
  frames.mockRestore();
  expect(acks()).toEqual([{ token: 1 }]);
});

test("a stop in mid-flight leaves Moxel there without a press, then the resident returns", async () => {
  before(1, { x: 600, y: 400 });
  before(2, { x: 100, y: 100 });
  await elapse(300);
  const stoppedAt = cursorPivot(moxel());
  end();
  await elapse(20);
  expect(acks()).toEqual([{ token: 1 }, { token: 2 }]);
  expect([cursorPivot(moxel()), isPressing()]).toEqual([stoppedAt, false]);
  await elapse(1400);
  expect([layer(), residentIsAway(), acks(), vi.getTimerCount()]).toEqual([null, false, [], 0]);
});

test.each([
  { stage: "hold", ms: 500 },
  { stage: "fade", ms: 1100 },
])("a new run during the $stage keeps the layer", async ({ ms }) => {
  before(1);
  await elapse(200);
  const first = layer();
  end();
  await elapse(ms);
  before(2);
  await elapse(5000);
  expect([layer(), getComputedStyle(layer() ?? document.body).opacity]).toEqual([first, "1"]);
});

test("only a clear without keepAct removes the layer, and a step in flight is still acknowledged", async () => {
  before(1, { x: 600, y: 400 });
  await elapse(100);
  main.push("overlay:clear", { keepAct: true });
  expect([layer() !== null, residentIsAway()]).toEqual([true, true]);
  main.push("overlay:clear", {});
  await elapse(20);
  expect([layer(), residentIsAway(), acks()]).toEqual([null, false, [{ token: 1 }]]);
});

test("a step that throws is acknowledged, and the next one plays", async () => {
  vi.spyOn(document.body, "append").mockImplementationOnce(() => expect.fail("no room"));
  before(1);
  before(2);
  await elapse(200);
  expect([acks(), layer() !== null]).toEqual([[{ token: 1 }, { token: 2 }], true]);
});

test("a park takes Moxel and the pointer off the target", async () => {
  before(1, { x: 600, y: 400 });
  main.push("overlay:action", { phase: "park" });
  await elapse(1300);
  expect(cursorPivot(moxel())?.x).toBeGreaterThan(2300);
  expect(part(".moxel-own-pointer").getBoundingClientRect().width).toBe(0);
});

test("with reduced motion nothing travels, and the acknowledgement keeps its delay", async ({
  onTestFinished,
}) => {
  await setReducedMotion(true);
  onTestFinished(() => setReducedMotion(false));
  before(1, { x: 600, y: 400 });
  await elapse(100);
  expect(cursorPivot(moxel())?.x).toBeLessThan(600);
  expect([layer()?.getAnimations({ subtree: true }), acks()]).toEqual([[], []]);
  await elapse(50);
  expect(acks()).toEqual([{ token: 1 }]);
});

test("hides while a lesson holds the 3D body, takes it back, and falls back to 2D on a failure", async () => {
  let holder: Element | null = null;
  const attach = vi.fn((node: Element) => Boolean((holder = node)));
  pieces.cursor3d = { attach, detach: () => (holder = null), holder: () => holder, warm() {} };
  const canvas = document.createElement("canvas");
  resident.body3d = { canvas, setAway() {}, painted: () => null } as unknown as Body3d;
  const isShown = () => getComputedStyle(moxel()).display !== "none";
  const teach = () =>
    (holder = mountTeachCursor(
      { w: 2560, h: 1600 },
      { x: 9, y: 9 },
      page.activeSceneId,
    ).cursorNode);

  const lesson = teach();
  before(1);
  await elapse(200);
  expect([holder, isShown()]).toEqual([lesson, false]);
  clearScene();
  await elapse(0);
  expect([holder, isShown()]).toEqual([moxel(), true]);
  teach();
  await elapse(0);
  expect(isShown()).toBe(false);
  attach.mockImplementationOnce(() => expect.fail("context lost"));
  clearScene();
  await elapse(0);
  expect([holder, isShown()]).toEqual([null, true]);
});
