import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createFirstRunPresenter } from "./first-run-window.ts";

function setup({ needed = true } = {}) {
  const clock = createTestClock();
  const seen: string[] = [];
  const presenter = createFirstRunPresenter(
    { isDestroyed: () => false, show: () => void seen.push("show") },
    {
      clock,
      onShown: (why) => seen.push(why),
      onLatePaint: () => seen.push("late"),
      stillNeeded: () => needed,
      onNotNeeded: (why) => seen.push(`not needed: ${why}`),
    },
  );
  return { clock, seen, presenter };
}

test("setup shows once it has painted, and never again", async () => {
  const { clock, seen, presenter } = setup({ needed: false });
  presenter.loaded();
  await clock.advance(500);
  expect(presenter.painted()).toBe(true);
  await clock.advance(10_000);
  expect(presenter.painted()).toBe(false);
  expect(seen).toEqual(["show", "painted"]);
});

test("shows setup 2 s after load if it never paints, and reports a late paint", async () => {
  const { clock, seen, presenter } = setup();
  presenter.loaded();
  await clock.advance(1_900);
  presenter.loaded();
  expect(seen).toEqual([]);
  await clock.advance(100);
  expect([presenter.painted(), presenter.painted()]).toEqual([false, false]);
  expect(seen).toEqual(["show", "timeout", "late"]);
});

test("a page that never loads is shown after 8 s; a setup with nothing to do is not", async () => {
  const broken = setup();
  await broken.clock.advance(8_000);
  expect(broken.seen).toEqual(["show", "backstop"]);
  const idle = setup({ needed: false });
  idle.presenter.loaded();
  await idle.clock.advance(8_000);
  idle.presenter.painted();
  expect(idle.seen).toEqual(["not needed: timeout"]);
});
