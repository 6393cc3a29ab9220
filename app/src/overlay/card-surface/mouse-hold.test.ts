import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { createMouseHolds } from "../ipc/pointer.ts";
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
  const holds = createMouseHolds();
  const hold = createCardHold({
    clock,
    holds,
    hotRects: () => [...cards],
    cursor: () => pointer,
    pointer: () => {},
    pointerHeld: () => pointer.isMoxels,
    startBackground: { release: () => {} },
    selecting: () => false,
  });
  hold.cardHoldArm();
  expect(takesMouse).toBe(true);
  cards.length = 0;
  const claim = () => holds.pageSolid.set(win, true);
  return { pointer, claim, after: async (ms: number) => (await clock.advance(ms), takesMouse) };
}

test("the second half of a double-click on a card that has gone doesn't reach the app beneath", async () => {
  const { claim, after } = await clickedCard();
  claim(); // the page, for the card
  expect(await after(400)).toBe(true);
  expect(await after(200)).toBe(false);
});

test("a pointer that leaves the place of a card that has gone reaches the apps at once", async () => {
  const { pointer, after } = await clickedCard();
  pointer.x = 40;
  expect(await after(50)).toBe(false);
});

test("a run's click on what the card covered reaches the app at once", async () => {
  const { pointer, after } = await clickedCard();
  pointer.isMoxels = true;
  expect(await after(50)).toBe(false);
});

test("a notice that takes the card's place under the pointer stays clickable", async () => {
  const { claim, after } = await clickedCard();
  await after(200);
  claim(); // the page, for the notice
  expect(await after(600)).toBe(true);
});
