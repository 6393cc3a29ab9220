/*
 * Drives whole scenes on a simulated clock: pointer ticks are pushed in, a scene is shown, time is
 * advanced, and the overlay's DOM is read at chosen moments. Ticks use window points while scene
 * and nib positions use native pixels, at two pixels per point here. Each wait is therefore chosen
 * to land inside one phase: flight, hold or glide back.
 */
import { expect, test } from "vitest";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import {
  DRAW_MS,
  find,
  isAway,
  nib,
  pointAt,
  ring,
  rings,
  useScenePage,
} from "#dev/test-kit/page/scene-page.chromium.ts";
import { sceneRoot } from "../page-state.ts";
import { cursorPivot } from "./node.ts";

const { main, show } = useScenePage();

/** Sends the ticks that the main process would, for that long. */
async function withPointerAt(x: number, y: number, ms: number): Promise<void> {
  // Repeats every 100 ms because a tick older than 500 ms no longer counts as the pointer's
  // position.
  for (let passed = 0; passed < ms; passed += 100) {
    main.push("overlay:cursor-tick", { x, y, run: 1 });
    await elapse(100);
  }
}
const typed = { spoken: false, lane: "point" };

test("leaves the pointer, labels the target on the screen, and returns to the pointer", async () => {
  main.push("overlay:cursor-tick", { x: 900, y: 600, run: 1 });
  show([pointAt(2480, 1540, "Press this 👍")], typed);
  await elapse(0);
  expect(nib()).toEqual({ x: 1800, y: 1200 });
  // The 380-point flight takes the 0.6 s minimum and twelve characters at most 0.72 s, so 2000 ms
  // falls within the 3 s hold.
  await withPointerAt(1000, 500, 2000);
  const label = find(".moxel-point-msg");
  const { right = NaN, bottom = NaN } = label?.getBoundingClientRect() ?? {};
  expect([nib(), label?.textContent]).toEqual([{ x: 2480, y: 1540 }, "Press this 👍"]);
  expect([right <= 1280, bottom <= 800]).toEqual([true, true]);

  // Taken before cleanup removes the node, whose transform still tells where it ended.
  const node = sceneRoot().querySelector<SVGGElement>(".moxel-point-cursor");
  await withPointerAt(1000, 500, 3500);
  expect(node && cursorPivot(node)).toEqual({ x: 2000, y: 1000 });
  expect([nib(), find(".moxel-point-msg"), isAway()]).toEqual([null, null, false]);
});

test("does not chase a pointer that moves on during the glide back", async () => {
  show([pointAt(2400, 300, "")], { ...typed, cursorPos: { x: 100, y: 1500 } });
  // The flight is capped at 1.4 s and the hold lasts 3 s, so this stops about 300 ms into the
  // glide.
  await withPointerAt(50, 750, 4700);
  expect(nib()?.x).toBeLessThan(2400);
  // 151 is 101 points from 50, just past the 100-point chase limit.
  await withPointerAt(151, 750, 100);
  expect(nib()).toBeNull();
});

test.each([
  { name: "an old tick", tick: { x: 10, y: 10 }, age: 1000 },
  { name: "a pointer on another display", tick: { x: -1, y: 10 }, age: 0 },
])("starts from the show's position for $name", async ({ tick, age }) => {
  main.push("overlay:cursor-tick", { ...tick, run: 1 });
  await elapse(age);
  show([pointAt(900, 900, "There")], { ...typed, cursorPos: { x: 44, y: 55 } });
  await elapse(0);
  expect(nib()).toEqual({ x: 44, y: 55 });
});

test.each([
  { name: "rings the target in a spoken turn", before: [], lane: "point", expected: [900] },
  { name: "closes a lesson without a ring", before: [ring(300)], lane: "teach", expected: [300] },
])("$name", async ({ before, lane, expected }) => {
  show([...before, pointAt(900, 900, "There")], { lane });
  // Ends during the hold, while the cursor is still mounted.
  await elapse(before.length * DRAW_MS + 2000);
  expect([rings(), find(".moxel-point-msg")]).toEqual([expected, null]);
  expect(sceneRoot().querySelectorAll(".moxel-point-cursor")).toHaveLength(1);
});
