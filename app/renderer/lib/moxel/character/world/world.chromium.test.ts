/*
 * Plays states on a real drawing in the browser and checks what the page then holds: classes, prop
 * nodes, running animations and pending timers. Each test but the last builds its own world with
 * open() and moves it along with wait(), which advances faked timeouts only. CSS animations keep
 * the browser's own clock, so a test that needs an exact pose sets their time by hand. The tables
 * of states and motions are shared by all tests in the module.
 */
import { afterEach, expect, test, vi } from "vitest";
import { WEEK_IDS } from "../activity-ids.ts";
import { classesMovedBy } from "../art/motion.ts";
import { applySkin, markup, moxelSkinPalette } from "../index.ts";
import "../moxel.css";
import { MoxelPerform } from "../perform/index.ts";
import { MoxelWeek } from "../week/index.ts";
import { MoxelWorld, type WorldOptions } from "./index.ts";
import { MOTIONS } from "./library.ts";
import { BLEND, REST } from "./states.ts";
import "./world.css";

// Runs before any test, because the first one plays the states of all three sets by id.
MoxelPerform.install(MoxelWorld);
MoxelWeek.install(MoxelWorld);

function open(options: WorldOptions = {}) {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const box = document.body.appendChild(document.createElement("div"));
  box.innerHTML = markup({ size: 162 });
  const drawing = box.firstElementChild ?? box;
  const onIdle = vi.fn();
  // A random value of 0.5 lands in the middle of each range, so a blink comes after 5,750 ms and a
  // moment after 60 s. Options come last and can replace these defaults.
  const world = MoxelWorld.createWorld(box, drawing, { random: () => 0.5, onIdle, ...options });
  return {
    box,
    world,
    onIdle,
    wait: (ms: number) => vi.advanceTimersByTime(ms),
    prop: () => box.querySelector(".moxel-held"),
    animations: () => box.getAnimations({ subtree: true }),
  };
}

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

test("every activity's tracks move nodes that exist, and it leaves nothing behind", () => {
  // With reduced motion settle() returns 0 and the drawing is bare at once, so the loop needs no
  // waiting.
  const { box, world, animations } = open({ reduceMotion: true });
  const nodes = box.querySelectorAll("*").length;
  expect(MoxelWeek.STATES.map(({ id }) => id)).toEqual(WEEK_IDS);
  for (const { id, motion } of [
    ...MoxelWorld.STATES,
    ...MoxelWeek.STATES,
    ...MoxelPerform.STATES,
  ]) {
    world.play(id);
    const moved = Object.keys(MOTIONS.get(motion)?.tracks ?? {}).flatMap(classesMovedBy);
    // A CSS transform overrides a transform attribute, so a track must move a node without one, or
    // the node would lose its place. The id names the failing state.
    expect(
      moved.filter((name) => !box.querySelector(`.${name}:not([transform])`)),
      id,
    ).toEqual([]);
    expect(
      animations().filter(
        (it) => it instanceof CSSAnimation && it.animationName.startsWith(`mw-${motion}-`),
      ),
      id,
    ).not.toEqual([]);
  }
  expect(world.settle()).toBe(0);
  expect([box.querySelectorAll("*").length, box.className, animations()]).toEqual([nodes, "", []]);
});

test("the day leaves a state at the end of a whole loop, through rest", () => {
  const { box, world, wait } = open();
  world.start({ state: "coffee" });
  // 22 s rounds to four loops of 6 s.
  wait(BLEND.enterMs + 23_999);
  // One millisecond before the dwell ends the entry blend is long over, so only the motion's class
  // is left.
  expect(box.className).toBe("mw-m-sip");
  wait(1);
  expect(box.className).toBe("mw-m-sip mw-leaving");
  wait(BLEND.exitMs);
  expect([world.current()?.id, box.classList.contains("mw-entering")]).toEqual(["cooking", true]);
});

test.each([
  { name: "repeats the state", next: () => MoxelWorld.stateById("stars"), expected: "stars" },
  { name: "knows no state", next: () => null, expected: "waking" },
  {
    name: "throws",
    next: (): never => {
      throw new Error("broken");
    },
    expected: "waking",
  },
])("the day goes on when the hook $name", ({ next, expected }) => {
  const { world, wait, prop } = open({ next });
  world.start({ state: "stars" });
  const telescope = prop();
  // Stars lasts 45 s, five loops of 9 s. With 420 ms to enter and 380 ms to leave, the change is
  // over by 45.8 s, and waking would still be showing at 50 s.
  wait(50_000);
  expect([world.current()?.id, prop() === telescope]).toEqual([expected, expected === "stars"]);
});

// The settle takes 200 ms, so 500 ms starts the next state after it and 50 ms in the middle of it.
test.each([
  { state: "coffee", afterMs: 500, isKept: true },
  { state: "coffee", afterMs: 50, isKept: true },
  { state: "lunch", afterMs: 500, isKept: false },
])("kept props, then $state after $afterMs ms", ({ state, afterMs, isKept }) => {
  const { world, wait, prop } = open();
  world.play("coffee");
  wait(1000);
  const mug = prop();
  expect(world.settle(200, { keepProps: true })).toBe(200);
  wait(afterMs);
  world.start({ state });
  // The mug is still in hand right after the start, even before lunch, which swaps it for its own
  // prop only later.
  expect(prop()).toBe(mug);
  wait(1000);
  expect([world.current()?.id, prop() === mug]).toEqual([state, isKept]);
});

test("a settle starts from the pose on screen, even in the middle of a blend", () => {
  const { box, world, animations } = open();
  const pose = () => getComputedStyle(box.querySelector(".moxel-arm-r") ?? box).transform;
  world.play("call");
  for (const animation of animations()) {
    animation.pause();
    // Freezes the entry at 140 of its 420 ms, so the pose cannot move between the two readings.
    animation.currentTime = BLEND.enterMs / 3;
  }
  const before = pose();
  world.settle();
  expect(pose()).toBe(before);
});

test("go holds the state that shows, and does not restart a trip", () => {
  const { world, wait, prop } = open();
  world.start({ state: "coffee" });
  wait(1000);
  const mug = prop();
  // "toString" would be found on a plain object used as a table; it must count as an unknown id.
  expect([world.go("coffee"), world.go("toString")]).toEqual([true, false]);
  // Far longer than coffee's usual 24 s, so the same mug node shows that the state is held.
  wait(100_000);
  expect(prop()).toBe(mug);
  world.go("tv");
  wait(BLEND.goMs - 1);
  // Asked again 1 ms before the trip's 260 ms are up; a restarted trip would not show tv on the
  // next tick.
  world.go("tv");
  wait(1);
  expect(world.current()?.id).toBe("tv");
});

test("the resting day stands still between its moments", () => {
  const { box, world, wait, animations, onIdle } = open({ rest: true });
  world.start();
  wait(BLEND.enterMs + REST.firstHoldMs + REST.blendMs);
  expect([box.className, animations()]).toEqual(["mw-still", []]);
  wait((REST.blinkMs[0] + REST.blinkMs[1]) / 2);
  expect(animations()).toHaveLength(2);
  // Passes the middle gap of 60 s, so the first moment has begun. Coffee then lasts one loop of 6
  // s, and the next 10 s bring the day back to rest.
  wait(55_000);
  expect(world.current()?.id).toBe("coffee");
  wait(10_000);
  expect(onIdle.mock.calls.flat()).toEqual([false, true, false, true]);
  world.pause();
  expect(vi.getTimerCount()).toBe(0);
  world.resume();
  expect(box.className).toBe("mw-still");
});

test("a day that begins at rest does not wake up later", () => {
  const { world, wait } = open({ rest: true });
  world.start({ rest: true });
  wait((REST.momentGapMs[0] + REST.momentGapMs[1]) / 2 + BLEND.enterMs);
  // Waking counts as done when the day starts at rest, so the first moment is the state after it.
  expect(world.current()?.id).toBe("coffee");
});

test("asleep, nothing shows or waits, and waking shows what was asked meanwhile", () => {
  const { world, prop } = open();
  world.start();
  world.sleep(true);
  // The request is only remembered here: no prop, state or timer may appear until sleep(false).
  world.go("lunch");
  expect([prop(), world.current(), vi.getTimerCount()]).toEqual([null, null, 0]);
  world.sleep(false);
  expect(world.current()?.id).toBe("lunch");
});

test("the thumbs follow a change of skin", async () => {
  let skin = "coral";
  const { box, world } = open({ skin: () => skin });
  const fill = () => box.querySelector(".mw-game-thumbl rect")?.getAttribute("fill");
  world.play("gaming");
  expect(fill()).toBe(moxelSkinPalette("coral").limbL[0]);
  // The assignment runs before the call, so the world's skin() already answers purple when the
  // drawing changes.
  applySkin(box, (skin = "purple"));
  // One microtask is all the repaint gets; no faked timer is advanced for it.
  await Promise.resolve();
  expect(fill()).toBe(moxelSkinPalette("purple").limbL[0]);
});

test("extend replaces nothing", () => {
  // The entry has both an id and a motion, so only the id that is already taken can keep it out.
  const states = [{ id: "coffee", motion: "x", loop: 1, dur: 1 }];
  expect(MoxelWorld.extend({ states, held: { mug: [] } })).toEqual([]);
  expect(MoxelWorld.HELD.get("mug")).not.toEqual([]);
});
