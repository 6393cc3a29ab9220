import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { Point, ShellWindow } from "#main/shell/contract.ts";
import { createHoldMouse } from "../ipc/pointer.ts";
import { createCardHold, type HotRect } from "./mouse-hold.ts";

/** An overlay with a card under the pointer, whose button has just been clicked. */
async function clickedCard() {
  const clock = createTestClock();
  let takesMouse = false;
  const win = {
    isDestroyed: () => false,
    setIgnoreMouseEvents: (ignores: boolean) => (takesMouse = !ignores),
  } as unknown as ShellWindow;
  const cards: HotRect[] = [{ x: -400, y: 600, w: 300, h: 90, win }];
  const pointer = { x: -250, y: 670, isMoxels: false };
  const holdMouse = createHoldMouse({ release: () => {} });
  const hold = createCardHold({
    clock,
    holdMouse,
    hotRects: () => [...cards],
    cursor: () => ({ ...pointer }),
    pointer: () => {},
    pointerHeld: () => pointer.isMoxels,
  });
  hold.cardHoldArm();
  expect(takesMouse).toBe(true);
  const card = cards.splice(0);
  const showAgain = (isNotice = false) => {
    cards.push(...card.map((one) => ({ ...one, isNotice })));
    hold.cardHoldArm();
  };
  return {
    /** The overlay hears of the move. */
    moveTo: (x: number) => {
      pointer.x = x;
      hold.pointerMoved();
      return takesMouse;
    },
    pointer,
    takes: (at: Point) => hold.takes(at),
    page: (on: boolean) => holdMouse(win, "page", on),
    showAgain,
    waiting: () => clock.waiting,
    after: async (ms: number) => (await clock.advance(ms), takesMouse),
  };
}

test("the second half of a double-click on a card that has gone doesn't reach the app beneath", async () => {
  const { after, waiting } = await clickedCard();
  expect(await after(400)).toBe(true);
  expect(await after(200)).toBe(false);
  expect(waiting()).toBe(0);
});

test("a pointer that leaves the place of a card that has gone reaches the apps at once", async () => {
  const { moveTo } = await clickedCard();
  expect([moveTo(-240), moveTo(40)]).toEqual([true, false]);
});

test("a run's click on what the card covered reaches the app at once", async () => {
  const { pointer, after } = await clickedCard();
  pointer.isMoxels = true;
  expect(await after(50)).toBe(false);
});

test("a card can be clicked as soon as it comes up under the pointer, or the pointer is on it", async () => {
  const { showAgain, moveTo, after } = await clickedCard();
  expect(await after(2_000)).toBe(false);
  showAgain();
  expect(await after(0)).toBe(true);
  expect([moveTo(40), moveTo(-250)]).toEqual([false, true]);
});

test("a notice that comes up under a resting pointer leaves the clicks to the app beneath until the pointer moves", async () => {
  const { showAgain, moveTo, after, takes } = await clickedCard();
  const click = { x: -249.6, y: 670.3 }; // a Mac tells fractions
  await after(2_000);
  showAgain(true);
  expect([await after(200), takes(click)]).toEqual([false, false]);
  expect([moveTo(-249), takes(click)]).toEqual([true, true]);
  expect(await after(200)).toBe(true);
});

test("what the page takes clicks for stays clickable when a card has gone", async () => {
  const { page, after } = await clickedCard();
  page(true);
  expect(await after(2_000)).toBe(true);
});
