import { expect, test, vi } from "vitest";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import {
  DRAW_MS,
  isAway,
  line,
  pointAt,
  ring,
  rings,
  useScenePage,
} from "#dev/test-kit/page/scene-page.chromium.ts";
import { sceneRoot } from "../page-state.ts";
import { pieces } from "../registry.ts";
import { SCENE_HOLD } from "./index.ts";

const { main, show, said, answerWhere } = useScenePage();

test.each([100, 1600, 2300])("nothing is written after a clear at %i ms", async (ms) => {
  show([line("First."), ring(300), pointAt(900, 900, "There"), line("Second."), ring(700)]);
  await elapse(ms);
  const old = [...sceneRoot().children];
  const [first] = said();
  main.push("overlay:clear", undefined);
  const before = old.map(({ outerHTML }) => outerHTML);
  main.push("overlay:narrate-done", { id: first?.id });
  await elapse(120);
  expect(vi.getTimerCount()).toBe(0);
  expect(old.map(({ outerHTML }) => outerHTML)).toEqual(before);
  expect([sceneRoot().childElementCount, said(), isAway()]).toEqual([0, [], false]);
});

test("waits for the voice past the cap, then fades, clears and leaves no timer", async () => {
  show([ring(300)]);
  main.push("overlay:speech-start", { gen: 1 });
  await elapse(2.5 * SCENE_HOLD.capMs);
  main.push("overlay:speech-end", { gen: 1 });
  await elapse(SCENE_HOLD.afterVoiceMs - 1);
  expect(sceneRoot().className).toBe("");
  await elapse(1);
  expect([sceneRoot().className, rings()]).toEqual(["moxel-scene-out", [300]]);
  await elapse(SCENE_HOLD.fadeMs);
  expect([sceneRoot().childElementCount, isAway(), vi.getTimerCount()]).toEqual([0, false, 0]);
});

test.each([
  { name: "a turn that never ends", more: { holdForTurn: true }, board: false },
  { name: "the board, whatever the voice does", more: {}, board: true },
])("held for $name, fades after a minute", async ({ more, board }) => {
  const folded = vi.fn();
  Object.assign(pieces, { boardHolds: () => board, boardSceneFaded: folded });
  show([], more);
  if (board) main.push("overlay:speech-start", { gen: 1 });
  await elapse(SCENE_HOLD.capMs - 1);
  expect(folded).not.toHaveBeenCalled();
  await elapse(1);
  expect([sceneRoot().className, folded.mock.calls.length]).toEqual(["moxel-scene-out", 1]);
  delete pieces.boardHolds;
});

test("keeps the first step while the rest is being written, and fades once the turn has ended", async () => {
  show([ring(300)], { holdForTurn: true });
  main.push("overlay:speech-start", { gen: 1 });
  main.push("overlay:speech-end", { gen: 1 });
  await elapse(3 * SCENE_HOLD.readingMs);
  expect([sceneRoot().className, rings()]).toEqual(["", [300]]);
  show([], { append: true });
  await elapse(SCENE_HOLD.readingMs + DRAW_MS);
  expect(rings()).toEqual([]);
});

test("the end of a turn whose scene has gone leaves a later caption alone", () => {
  main.push("overlay:caption", { text: "Thirty-six.", spoken: false });
  show([], { append: true });
  expect(sceneRoot().textContent).toBe("Thirty-six.");
});

test.each([false, true])(
  "a show during the fade is opaque and stays (append: %s)",
  async (append) => {
    show([]);
    await elapse(SCENE_HOLD.readingMs + 100);
    expect(sceneRoot().className).toBe("moxel-scene-out");
    show([ring(700)], { append });
    await elapse(DRAW_MS);
    expect([sceneRoot().className, rings()]).toEqual(["", [700]]);
  },
);

test("waits for a mark whose element was found just before the fade", async () => {
  answerWhere({ ok: true, bounds: { x: 600, y: 560, w: 200, h: 80 } }, 13_000);
  show([{ kind: "target", token: "t", label: "Share" }]);
  await elapse(13_000 + DRAW_MS);
  expect([sceneRoot().className, rings()]).toEqual(["", [700]]);
});

test("leaves the resident hidden while a run is acting", async () => {
  pieces.actLayerOut = () => true;
  show([ring(300)]);
  await elapse(100);
  main.push("overlay:clear", { keepAct: true });
  delete pieces.actLayerOut;
  expect(isAway()).toBe(true);
});
