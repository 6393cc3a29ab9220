/*
 * Takes a spoken walk through its states on a test clock: none, begun, advanced, stopped, begun
 * again and ended. A stop phrase counts only while a walk is live, and acting on it discards the
 * walk.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createSpokenWalk } from "./spoken-walk.ts";

test("a stop request ends the walkthrough on screen and is acknowledged once", () => {
  const clock = createTestClock();
  const say = vi.fn();
  let isShown = true;
  const walk = createSpokenWalk({
    clock,
    isShown: () => isShown,
    clear: () => {},
    say,
  });
  expect(walk.walkStopTurn("Stop.")).toBe(false);

  walk.begin("How do I share this?", ["Share", "Send"]);
  walk.reached(1, clock.now());
  const others = ["stop the music in my film", "don’t stop", "what is this?", "band mat karo"];
  expect(others.map((words) => walk.walkStopTurn(words))).toEqual(others.map(() => false));
  isShown = false; // pressing the talk chord has cleared the ink
  expect(walk.walkSession()).toMatchObject({ reached: 1 });
  // The clock has not moved since the walk advanced, so it is within the 60 seconds allowed
  // without ink. The first stop sets it to null, which makes the second return false.
  expect([walk.walkStopTurn("Okay, stop now."), walk.walkStopTurn("stop")]).toEqual([true, false]);
  expect(say).toHaveBeenCalledExactlyOnceWith("I stopped. Want me to change anything?");

  for (const words of ["रुको", "ruk jao", "that’s enough"]) {
    walk.begin("again", []);
    expect([words, walk.walkStopTurn(words)]).toEqual([words, true]);
  }
  walk.begin("again", []);
  walk.over();
  expect(walk.walkStopTurn("stop")).toBe(false);
});
