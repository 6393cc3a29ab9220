/*
 * Drives the step painter with two fake displays and hand-made overlay windows, then checks what
 * reached each window. The painter picks a display from the pointer position, converts the pointer
 * and the control to that display's pixels, sends a show event to its window and clears the other
 * one. The fakes record these calls in arrays that the test reads afterwards.
 */
import { expect, test, vi } from "vitest";
import type { OverlayShow } from "#bridge/types/overlay.ts";
import type { StepScene } from "#main/moxel/walkthrough/index.ts";
import type { Display, ShellWindow } from "#main/shell/contract.ts";
import { createStepPainter } from "./paint-step.ts";

const displayAt = (id: number, x: number, scaleFactor: number): Display => {
  const bounds = { x, y: 0, width: 1000, height: 800 };
  return {
    id,
    label: "",
    bounds,
    workArea: bounds,
    size: { width: 1000, height: 800 },
    scaleFactor,
  };
};
/**
 * The displays sit side by side, DESK starting at x = 1000, and their scale factors differ so that
 * mixing them up changes the expected numbers.
 */
const [LAPTOP, DESK] = [displayAt(1, 0, 2), displayAt(2, 1000, 1.5)];

/**
 * The beat's token differs from SHARE's, so the label is what links the two.
 */
const STEP: StepScene = {
  title: "Press Share",
  beats: [{ kind: "target", token: "_plan_1", label: "Share" }],
};
const SHARE = {
  token: "n1",
  role: "AXButton",
  label: "Share",
  help: "",
  subrole: "",
  focused: false,
  enabled: true,
  bounds: { x: 1100, y: 100, w: 80, h: 30 },
};

function painting(cursor = { x: 1200, y: 100 }) {
  const wins = [LAPTOP, DESK].map((display) => ({
    display,
    win: { isDestroyed: () => false, id: display.id } as unknown as ShellWindow,
  }));
  const shown: { on: number; show: OverlayShow }[] = [];
  const cleared: number[] = [];
  const pinned = vi.fn();
  const overlays = {
    // The upper bound is exclusive, so x = 1000 belongs to DESK alone.
    overlayForPoint: (x: number) =>
      wins.find(({ display: { bounds } }) => x >= bounds.x && x < bounds.x + 1000) ?? null,
    ensureMoxelOverlay: () => wins[0]?.win ?? null,
    forEachMoxelOverlay: (visit: (win: ShellWindow, display: Display) => void) =>
      wins.forEach(({ win, display }) => visit(win, display)),
    sendOverlayEvent: (win: ShellWindow, _channel: string, show: unknown) => {
      shown.push({ on: win.id, show: show as OverlayShow });
      return "presented" as const;
    },
    tellOverlay: (win: ShellWindow) => cleared.push(win.id) > 0,
    startMoxelCursorTicker: () => {},
  } as unknown as Parameters<typeof createStepPainter>[0]["overlays"];
  const paint = createStepPainter({
    screen: { getCursorScreenPoint: () => cursor, getPrimaryDisplay: () => LAPTOP },
    overlays,
    setSceneDisplay: pinned,
    lastRead: () => ({ targets: [SHARE] }),
    lightBg: () => null,
    ttsWillSpeak: () => true,
    hush: () => {},
  });
  return { paint, shown, cleared, pinned };
}

test("paints a step only on the display under the pointer, in that display’s pixels", () => {
  const it = painting();
  it.paint(STEP, null);
  // With DESK's origin at 1000 and its scale of 1.5, the pointer's x is (1200 - 1000) * 1.5 = 300
  // and the control's is (1100 - 1000) * 1.5 = 150.
  expect(it.shown).toEqual([
    {
      on: 2,
      show: expect.objectContaining({
        viewBox: { w: 1500, h: 1200 },
        cursorPos: { x: 300, y: 150 },
        axTargets: {
          n1: expect.objectContaining({
            label: "Share",
            bounds: { x: 150, y: 150, w: 120, h: 45 },
          }),
        },
      }),
    },
  ]);
  expect(it.cleared).toEqual([1]);
  expect(it.pinned).toHaveBeenCalledWith(DESK);
  // Without beats the painter returns before it sends anything, so the count stays at one.
  it.paint({ title: "Press Share" }, null);
  expect(it.shown).toHaveLength(1);
});
