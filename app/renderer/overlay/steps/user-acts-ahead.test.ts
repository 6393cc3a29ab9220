import { expect, test, vi } from "vitest";
import { guideThrough, openGuidePage } from "#dev/test-kit/page/guide-page.chromium.ts";

test("the steps catch up with a user who has clicked the next entry before it was ringed", async ({
  onTestFinished,
}) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const file = { x: 80, y: 40, w: 80, h: 40 };
  const picture = { x: 900, y: 400, w: 200, h: 60 };
  const onScreen = new Map([["File", file]]);
  const main = openGuidePage(({ label }) => {
    const bounds = onScreen.get(label);
    return bounds ? { ok: true, bounds, role: "AXButton" } : { ok: false, reason: "not-found" };
  });
  const count = () => document.querySelector(".moxel-walk-count")?.textContent;

  const found = { bounds: file, role: "AXButton" };
  main.push("overlay:show", guideThrough(["File", "Export", "Picture"], found));
  await vi.advanceTimersByTimeAsync(3000);
  main.push("overlay:walkthrough:advance", {}); // a click on File opens its menu
  await vi.advanceTimersByTimeAsync(300);
  onScreen.set("Picture", picture); // a click on Export has closed the menu and opened its dialog
  await vi.advanceTimersByTimeAsync(10_000);
  main.push("overlay:walkthrough:advance", { refind: true }); // the first click in that dialog
  await vi.advanceTimersByTimeAsync(3000);
  expect(count()).toBe("3 / 3");
});
