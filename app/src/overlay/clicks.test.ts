import { expect, test } from "vitest";
import type { Display, ShellWindow } from "#main/shell/contract.ts";
import type { HandBack } from "./card-surface/hand-back.ts";
import { clickHitsTarget, createOverlayClicks, ctlBoxHit } from "./clicks.ts";

const right = { bounds: { x: 1440, y: -300, width: 1280, height: 800 }, scaleFactor: 2 };

test.each([
  { away: 30, hit: true },
  { away: 40, hit: false },
])("a click $away points from a step's target counts: $hit", ({ away, hit }) => {
  const target = { x: 400, y: 200, hitRadius: 64 }; // 200, 100 in the display's points
  expect(clickHitsTarget({ x: 1440 + 200 + away, y: -300 + 100 }, right, target)).toBe(hit);
});

test.each([
  { x: 107, id: "next" },
  { x: 105, id: undefined },
])("a click at $x hits $id", ({ x, id }) => {
  const boxes = [{ id: "next", x: 10, y: 10, w: 40, h: 20, since: 0 }];
  expect(ctlBoxHit({ x, y: -280 }, { x: 100, y: -300 }, boxes)?.id).toBe(id);
});

test.each([
  { on: "the step's control", advances: 1, own: false },
  { on: "the control, in our own window", isInWindow: true, advances: 1, own: true },
  { on: "the control, to mark an area", isMarking: true, advances: 0, own: false },
  { on: "a card that covers the control", isOnCard: true, advances: 0, own: true },
])("a press on $on advances the step $advances times; on our own: $own", (press) => {
  const { isMarking = false, isOnCard = false, isInWindow = false, advances } = press;
  const win = { isDestroyed: () => false } as ShellWindow;
  let advanced = 0;
  let own: boolean | null = null;
  const click = createOverlayClicks({
    clock: { monotonic: () => 0 },
    cards: { tap: () => false, clicked: (_at, isOwn) => (own = isOwn) },
    hold: { takes: () => isOnCard },
    handBack: {
      cardTapMark: () => ({}) as ReturnType<HandBack["cardTapMark"]>,
      cardTapReturnFront: () => {},
    },
    board: () => null,
    covered: () => isMarking,
    onFocusedWindow: () => isInWindow,
    controls: new Map(),
    walkTarget: () => ({ x: 400, y: 200, hitRadius: 64, speaking: false, win }),
    sceneDisplay: () => right as Display,
    pressControl: () => {},
    advance: () => advanced++,
    log: () => {},
  });
  click({ x: 1440 + 200, y: -300 + 100 });
  expect({ advances: advanced, own }).toEqual({ advances, own: press.own });
});
