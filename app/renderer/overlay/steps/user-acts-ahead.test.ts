import { expect, test, vi } from "vitest";
import { openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { startNarration } from "../caption/narration.ts";
import { startScenes } from "../intake/index.ts";
import { startSteps } from "./index.ts";

test("the steps catch up with a user who has clicked the next entry before it was ringed", async ({
  onTestFinished,
}) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  document.body.innerHTML = '<div id="overlay-root"></div>';
  const main = openOverlayBridge();
  const file = { x: 80, y: 40, w: 80, h: 40 };
  const picture = { x: 900, y: 400, w: 200, h: 60 };
  const onScreen = new Map([["File", file]]);
  Object.assign(window.ov, {
    async moxelRefreshTarget({ label }: { label: string }) {
      const bounds = onScreen.get(label);
      return bounds ? { ok: true, bounds, role: "AXButton" } : { ok: false, reason: "not-found" };
    },
  });
  startSteps();
  startNarration();
  startScenes();
  const count = () => document.querySelector(".moxel-walk-count")?.textContent;

  main.push("overlay:show", {
    viewBox: { w: 2560, h: 1600 },
    lane: "guide",
    beats: ["File", "Export", "Picture"].flatMap((name) => [
      { kind: "step" as const, text: name },
      { kind: "target" as const, token: `t-${name}`, label: name },
    ]),
    axTargets: { "t-File": { bounds: file, role: "AXButton", label: "File" } },
  });
  await vi.advanceTimersByTimeAsync(3000);
  main.push("overlay:walkthrough:advance", {}); // a click on File opens its menu
  await vi.advanceTimersByTimeAsync(300);
  onScreen.set("Picture", picture); // a click on Export has closed the menu and opened its dialog
  await vi.advanceTimersByTimeAsync(10_000);
  main.push("overlay:walkthrough:advance", { refind: true }); // the first click in that dialog
  await vi.advanceTimersByTimeAsync(3000);
  expect(count()).toBe("3 / 3");
});
