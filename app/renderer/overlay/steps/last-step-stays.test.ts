import { expect, test, vi } from "vitest";
import { guideThrough, openGuidePage } from "#dev/test-kit/page/guide-page.chromium.ts";

test("the last step stays while the user is still clicking through menus to find its entry", async ({
  onTestFinished,
}) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const file = { x: 80, y: 40, w: 80, h: 40 };
  const found = { bounds: file, role: "AXMenuItem" };
  const main = openGuidePage(({ label }) =>
    label === "File" ? { ok: true, ...found } : { ok: false, reason: "not-found" },
  );
  const title = () => document.querySelector(".moxel-overlay-step")?.textContent;

  main.push("overlay:show", guideThrough(["File", "Export"], found));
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
