import { expect, test, vi } from "vitest";
import { openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { startNarration } from "../caption/narration.ts";
import { startScenes } from "../intake/index.ts";
import { startSteps } from "./index.ts";

test("the last step stays while the user is still clicking through menus to find its entry", async ({
  onTestFinished,
}) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  document.body.innerHTML = '<div id="overlay-root"></div>';
  const main = openOverlayBridge();
  const file = { x: 80, y: 40, w: 80, h: 40 };
  Object.assign(window.ov, {
    moxelRefreshTarget: async ({ label }: { label: string }) =>
      label === "File"
        ? { ok: true, bounds: file, role: "AXMenuItem" }
        : { ok: false, reason: "not-found" },
  });
  startSteps();
  startNarration();
  startScenes();
  const title = () => document.querySelector(".moxel-overlay-step")?.textContent;

  main.push("overlay:show", {
    viewBox: { w: 2560, h: 1600 },
    lane: "guide",
    beats: ["File", "Export"].flatMap((name) => [
      { kind: "step" as const, text: name },
      { kind: "target" as const, token: `t-${name}`, label: name },
    ]),
    axTargets: { "t-File": { bounds: file, role: "AXMenuItem", label: "File" } },
  });
  await vi.advanceTimersByTimeAsync(3000);
  main.push("overlay:walkthrough:advance", {});
  await vi.advanceTimersByTimeAsync(6000);
  expect(title()).toBe("Export");

  for (let clicks = 0; clicks < 4; clicks++) {
    main.push("overlay:walkthrough:advance", { refind: true });
    await vi.advanceTimersByTimeAsync(2000);
  }
  expect(title()).toBe("Export");
});
