/*
 * Plays a life on a real drawing in the browser and judges it by the inline styles found on the
 * SVG parts. `open` builds the figure and hands the life a clock and a frame driver that move on
 * only when `run` is called, so seconds of motion pass at once. The last test waits for the page's
 * own frames instead, with the teaching cursor giving the orders.
 */
import { expect, test, vi } from "vitest";
import { cursorLife } from "../../ink/teach-play/cursor-life.ts";
import { applySkin, markup } from "../index.ts";
import "../moxel.css";
import { type AttachOptions, MoxelLife } from "./index.ts";

function open(options: AttachOptions = {}) {
  const host = document.body.appendChild(document.createElement("div"));
  host.innerHTML = markup({ pencil: true });
  const clock = { t: 0, isBroken: false };
  let next: ((t: number) => void) | null = null;
  const driver = MoxelLife.createDriver({ raf: (run) => ((next = run), 1) });
  function now(): number {
    if (clock.isBroken) throw new Error("no clock");
    return clock.t;
  }
  function run(ms: number): void {
    for (const end = clock.t + ms; clock.t < end;) {
      const frame = next;
      // Emptied before the call, because the frame may ask for the next one while it runs;
      // clearing afterwards would lose that request and stall the life.
      next = null;
      clock.t += 20;
      frame?.(clock.t);
    }
  }
  const life = MoxelLife.attach(host, host, { seed: 1, now, driver, ...options });
  const styles = (selector = "*") =>
    [...host.querySelectorAll<SVGElement>(selector)].map((it) => it.style.cssText).filter(Boolean);
  return { host, life, clock, driver, run, styles };
}

test("a wave turns both wrists alike, survives a new skin, and leaves nothing behind", () => {
  const { host, life, driver, run, styles } = open();
  life.own({ arms: true });
  life.gesture("wave");
  run(200);
  applySkin(host, "coral");
  run(180);
  expect(styles(".moxel-hand-r")).toEqual(["rotate: -18deg;", "rotate: -18deg;"]);
  expect(styles(".moxel-blink-l rect")[0]).toMatch(/^clip-path: polygon\(.*\) fill-box;$/);
  expect(styles("[transform]")).toEqual([]);
  run(4_000);
  const { ticks } = life.stats();
  run(4_000);
  expect([styles(), driver.pending(), life.stats().ticks]).toEqual([[], false, ticks]);
});

test("a part that life never moved keeps its own style", () => {
  const { host, life, run, styles } = open();
  // Arms are not owned here, so neither the ticks nor the clearing in `stop` may touch this style.
  host.querySelector<SVGElement>(".moxel-arm-l")?.style.setProperty("rotate", "30deg");
  life.own({ blinks: true });
  life.mode("think");
  run(500);
  expect([host.className, MoxelLife.of(host)]).toEqual(["ml-blinks", life]);
  life.stop();
  expect([life.gesture("nod"), MoxelLife.of(host)]).toEqual([null, null]);
  run(500);
  expect([styles(), host.className]).toEqual([["rotate: 30deg;"], ""]);
});

test("a pose that stands still is not written again, and sleep takes it off", () => {
  const { life, run, styles } = open();
  life.expr("sleepy");
  run(2_000);
  const [{ writes }, pose] = [life.stats(), styles()];
  // Ticked by hand, since a settled life asks for no frames. The core steps again, and the equal
  // pose must not count as a write.
  life.tick(2_020);
  expect(life.stats().writes).toBe(writes);
  // The core keeps its base feeling through sleep, so `wake` alone brings the same pose back.
  life.sleep();
  expect(styles()).toEqual([]);
  life.wake();
  run(2_000);
  expect(styles()).toEqual(pose);
});

test("three failed ticks stop the life, clear the figure and are reported once", () => {
  const onFail = vi.fn();
  const { life, clock, driver, run, styles } = open({ onFail });
  life.mode("listen");
  run(500);
  // `tick` reads this clock inside its `try`, so each tick now fails. 500 ms has room for 25
  // frames, yet the count ends at 3 because the life is stopped by then.
  clock.isBroken = true;
  run(500);
  expect([onFail.mock.calls, styles(), driver.size()]).toEqual([[["errors"]], [], 0]);
  expect(life.stats()).toMatchObject({ errors: 3, failed: "errors" });
});

test("a listener that throws is not the life's error", () => {
  const onEvent = vi.fn(() => {
    throw new Error("listener");
  });
  const { life, run } = open({ onEvent });
  life.mode("think");
  run(5_000);
  expect([onEvent.mock.calls.length, life.stats().errors]).toEqual([1, 0]);
});

test("under reduced motion nothing moves", () => {
  const { life, run, styles } = open({ reduceMotion: true });
  expect([life.inert, life.gesture("nod"), life.speaking(true)]).toEqual([true, null, false]);
  run(200);
  expect(styles()).toEqual([]);
});

test("on the page's own frames, the teaching cursor points, then frees its arm to draw", async () => {
  const { host, styles } = open();
  const cursor = cursorLife<Element>(host, { lifeApi: MoxelLife });
  cursor?.point({ side: "r", shoulderDeg: -60 } as Parameters<typeof cursor.point>[0]);
  // Polled, as real frames take real time. It also fails if no cursor came back, since the
  // optional calls would then do nothing.
  await expect.poll(() => styles(".moxel-arm-r")).not.toEqual([]);
  cursor?.drawing(true);
  await expect.poll(() => styles(".moxel-arm-r, .moxel-head")).toEqual([]);
  cursor?.stop();
});
