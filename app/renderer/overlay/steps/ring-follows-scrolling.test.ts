/*
 * Runs a guide on a fake clock, moves the control that the page is told about, and checks that the
 * reported click target moves to the new centre without a click.
 */
import { expect, test, vi } from "vitest";
import { guideThrough, openGuidePage } from "#dev/test-kit/page/guide-page.chromium.ts";

test("a step's ring and its click follow the control when the user scrolls", async ({
  onTestFinished,
}) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const share = { x: 600, y: 1200, w: 200, h: 60 };
  // Copies the bounds, so that changing share later can't alter a place already handed out.
  const found = () => ({ bounds: { ...share }, role: "AXButton" });
  const main = openGuidePage(() => ({ ok: true, ...found() }));
  const target = () => (main.sent("overlayWalkStep") as { target?: object }[]).at(-1)?.target;

  main.push("overlay:show", guideThrough(["Share", "Send"], found()));
  await vi.advanceTimersByTimeAsync(3000);
  expect(target()).toEqual({ x: 700, y: 1230 });

  share.y = 400; // the page was scrolled by 400 points
  await vi.advanceTimersByTimeAsync(10_000);
  expect(target()).toEqual({ x: 700, y: 430 });
});
