import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { guideThrough, openGuidePage } from "#dev/test-kit/page/guide-page.chromium.ts";
import type { OverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { createOverlayClicks } from "#main/overlay/clicks.ts";
import { registerWalkIpc, type WalkTarget } from "#main/overlay/ipc/walk.ts";
import type { Display, ShellWindow } from "#main/shell/contract.ts";

const display = { bounds: { x: 0, y: 0, width: 1280, height: 800 }, scaleFactor: 2 } as Display;
/** An entry of a list, 400 by 22 points on this display. */
const FOUND = { bounds: { x: 600, y: 400, w: 800, h: 44 }, role: "AXRow" };

let main: OverlayBridge;
let press: (at: { x: number; y: number }) => void;

beforeAll(() => {
  main = openGuidePage(() => ({ ok: true, ...FOUND }));
  const channels = createTestChannels();
  Object.assign(window.ov, {
    overlayWalkStep: (step: unknown) => channels.as("overlay").tell("overlay:walk-step", step),
  });

  const noop = () => {};
  const clock = { now: () => 0, monotonic: () => 0 };
  const controls = new Map();
  let target: WalkTarget | null = null;
  registerWalkIpc({
    ...channels,
    channels: channels.registry,
    windowOf: () => ({ isDestroyed: () => false }) as ShellWindow,
    clock,
    controls,
    setWalkTarget: (next) => (target = next),
    reachedStep: noop,
    seenThrough: noop,
    painted: noop,
    actionSeen: noop,
    log: noop,
  });
  press = createOverlayClicks({
    clock,
    cards: { tap: () => false, clicked: noop },
    hold: { rectAt: () => null },
    handBack: { cardTapMark: vi.fn(), cardTapReturnFront: noop },
    board: () => null,
    covered: () => false,
    onFocusedWindow: () => false,
    controls,
    walkTarget: () => target,
    sceneDisplay: () => display,
    pressControl: noop,
    advance: (_win, how) => main.push("overlay:walkthrough:advance", how),
    log: noop,
  });
});
beforeEach(() => {
  vi.useFakeTimers();
  return () => void vi.useRealTimers();
});

test.each([
  { on: "the middle of the ringed row", at: { x: 500, y: 211 }, step: "2 / 3" },
  { on: "the first letter of the ringed row", at: { x: 320, y: 211 }, step: "2 / 3" },
  { on: "the last letter of the ringed row", at: { x: 680, y: 211 }, step: "2 / 3" },
  { on: "the row below it", at: { x: 500, y: 233 }, step: "1 / 3" },
])("after a click on $on, the steps show $step", async ({ at, step }) => {
  main.push("overlay:show", guideThrough(["Export", "Picture", "Save"], FOUND));
  await vi.advanceTimersByTimeAsync(2000);
  const count = () => document.querySelector(".moxel-walk-count")?.textContent;
  expect(count()).toBe("1 / 3");

  press(at);
  expect(count()).toBe(step);
});
