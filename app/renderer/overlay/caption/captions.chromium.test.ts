/*
 * Plays scenes and loose lines in a browser page, then reads back which caption is in the DOM,
 * where it stands and when it goes. The tests take the part of the main process: what they push
 * runs through the page's own listeners, and a scripted scene moves on once `narrate-done` returns
 * the id that its speech request carried. Time passes through `elapse`, so holds and fades are
 * checked at chosen moments.
 */
import { expect, test, vi } from "vitest";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import { DRAW_MS, find, line, ring, useScenePage } from "#dev/test-kit/page/scene-page.chromium.ts";
import { boxesIntersect, rectToBox } from "#page/lib/common/geometry.ts";
import { sceneRoot } from "../page-state.ts";
import { placedBoxes } from "../paint/placed-boxes.ts";
import { SCENE_HOLD } from "../scene/index.ts";
import { mountedScene } from "../scene/layer.ts";

const { main, show, said } = useScenePage();

const caption = () => find(".moxel-overlay-narrate");
/**
 * The boxes that labels and cards keep off, reduced to those of captions. Without a mounted scene
 * there are none.
 */
const captionBoxes = () => {
  const scene = mountedScene();
  return scene ? placedBoxes(scene).filter(({ is }) => is === "caption") : [];
};

test("each unheard line replaces the last, above the Dock", async () => {
  main.push("overlay:insets", { top: 25, bottom: 80 });
  show([line("First."), line("Second.")], { spoken: false });
  await elapse(0);
  // The inset of 80 points plus the margin of 24 gives 104.
  expect([caption()?.textContent, caption()?.style.bottom]).toEqual(["First.", "104px"]);
  main.push("overlay:narrate-done", { id: said()[0]?.id });
  await elapse(0);
  expect(sceneRoot().textContent).toBe("Second.");
  // New insets are announced as a `resize`, which places the stack again. With no inset the floor
  // is 0, so the inline position is cleared and the style sheet's own applies.
  main.push("overlay:insets", { top: 0, bottom: 0 });
  expect(caption()?.style.bottom).toBe("");
});

test("a line can be removed before its time, but not the one after it", () => {
  main.push("overlay:caption", { text: "Click again.", spoken: false });
  // An end removes a caption only if its text matches, so the end of another line leaves this one.
  main.push("overlay:caption", { text: "Another.", ended: true });
  expect(caption()?.textContent).toBe("Click again.");
  main.push("overlay:caption", { text: "Click again.", ended: true });
  expect(caption()).toBeNull();
});

test.each([
  { name: "above its mark", y: 600, side: -1 },
  { name: "below a mark at the top of the screen", y: 20, side: 1 },
])("outside a lesson, a line hangs $name", async ({ y, side }) => {
  const bounds = { x: 800, y, w: 200, h: 30 };
  const target: SceneBeat = { kind: "target", token: "t", label: "", grounded: true, bounds };
  show([line("Press this."), target], { spoken: false, lane: "point" });
  await elapse(0);
  // Repeats the line already shown, as when it could not be voiced. It has to stay at its mark
  // instead of turning into a subtitle.
  main.push("overlay:caption", { text: "Press this.", spoken: false });
  // At two native pixels per point the mark's centre is (800 + 200 / 2) / 2 = 450. `left` holds
  // the caption's centre, not its edge.
  expect(caption()?.style.left).toBe("450px");
  // The mark's top is y / 2 in points. At 10 points there is no room above: that place is pushed
  // back into the window, onto the mark, so the one below is used.
  expect(Math.sign((caption()?.offsetTop ?? NaN) - y / 2)).toBe(side);
});

test("a line that has gone no longer takes the place of labels and cards", async () => {
  const at = (x: number): SceneBeat => {
    const bounds = { x, y: 600, w: 200, h: 30 };
    return { kind: "target", token: `${x}`, label: "", grounded: true, bounds };
  };
  show([line("First."), at(400), line("Second."), at(1400)], { spoken: false, lane: "point" });
  await elapse(DRAW_MS);
  const [first, ...others] = captionBoxes();
  expect([first !== undefined, others]).toEqual([true, []]);
  main.push("overlay:narrate-done", { id: said()[0]?.id });
  await elapse(DRAW_MS);
  expect(caption()?.textContent).toBe("Second.");
  // One box remains, and it is not at the first line's x. A box left behind by the first line
  // would make the list longer.
  expect(captionBoxes()).toEqual([expect.not.objectContaining({ x: first?.x })]);
});

test("a line whose voice failed is shown after all, and goes by itself", async () => {
  main.push("overlay:caption", { text: "Thirty-six.", spoken: true });
  // A line expected to be heard draws nothing and leaves no timer running.
  expect([caption(), vi.getTimerCount()]).toEqual([null, 0]);
  main.push("overlay:caption", { text: "Thirty-six.", spoken: false });
  await elapse(100);
  main.push("overlay:speech-end", { gen: 1 }); // of a line that made no sound
  await elapse(SCENE_HOLD.readingMs - 1);
  expect(caption()?.textContent).toBe("Thirty-six.");
  await elapse(1 + SCENE_HOLD.fadeMs);
  expect(caption()).toBeNull();
});

test("a long answer that is not heard stays until it can be read", async () => {
  const text = "The invoice is due on Friday, and the second one a week later. ".repeat(8);
  main.push("overlay:caption", { text, spoken: false });
  await elapse(30_000);
  // The caption is trimmed, while the repeated text ends in a space. The empty class shows that no
  // fade has begun after 30 s.
  expect([caption()?.textContent, sceneRoot().className]).toEqual([text.trim(), ""]);
  await elapse(10_000);
  expect(caption()).toBeNull();
});

test("a written line waits for something to be drawn, and stands beside it", async () => {
  show([{ kind: "msg", text: "Best month" }]);
  await elapse(100);
  expect(find(".moxel-overlay-msg")).toBeNull();
  // Appending keeps the waiting message in the scene and gives it a drawing to stand beside.
  show([ring(300, "Jun")], { append: true });
  await elapse(DRAW_MS);
  expect(find(".moxel-overlay-msg")?.offsetLeft).toBeLessThan(260);
});

test("a lesson that is not heard writes nothing under its own subtitle", async () => {
  const note: SceneBeat = { kind: "text", x: 560, y: 735, text: "x = 4 cm" };
  const viewBox = { w: 1280, h: 800 };
  show([line("Halve both sides, and you have x."), note], { spoken: false, viewBox });
  await elapse(10_000);
  const [subtitle, written] = [caption(), find(".moxel-note")].map((it) =>
    rectToBox(it?.getBoundingClientRect() ?? expect.fail("not shown")),
  );
  expect(subtitle && written && boxesIntersect(subtitle, written)).toBe(false);
});
