import { expect, test, vi } from "vitest";
import { openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { startNarration } from "../caption/narration.ts";
import { startScenes } from "../intake/index.ts";
import { startSteps } from "./index.ts";

test("a step's ring and its click follow the control when the user scrolls", async ({
  onTestFinished,
}) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  document.body.innerHTML = '<div id="overlay-root"></div>';
  const main = openOverlayBridge();
  const share = { x: 600, y: 1200, w: 200, h: 60 };
  const moxelRefreshTarget = async () => ({ ok: true, bounds: { ...share }, role: "AXButton" });
  Object.assign(window.ov, { moxelRefreshTarget });
  startSteps();
  startNarration();
  startScenes();
  const target = () => (main.sent("overlayWalkStep") as { target?: object }[]).at(-1)?.target;

  main.push("overlay:show", {
    viewBox: { w: 2560, h: 1600 },
    lane: "guide",
    beats: ["Share", "Send"].flatMap((name) => [
      { kind: "step" as const, text: name },
      { kind: "target" as const, token: `t-${name}`, label: name },
    ]),
    axTargets: { "t-Share": { bounds: { ...share }, role: "AXButton", label: "Share" } },
  });
  await vi.advanceTimersByTimeAsync(3000);
  expect(target()).toEqual({ x: 700, y: 1230 });

  share.y = 400; // the page was scrolled by 400 points
  await vi.advanceTimersByTimeAsync(10_000);
  expect(target()).toEqual({ x: 700, y: 430 });
});
