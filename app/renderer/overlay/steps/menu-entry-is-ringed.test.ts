import { expect, test, vi } from "vitest";
import { guideThrough, openGuidePage } from "#dev/test-kit/page/guide-page.chromium.ts";
import { forceAdvance } from "./index.ts";

// On Windows, no click outside our own windows is reported.
test("an entry is ringed once the user has opened its menu, also where clicks are not reported", async ({
  onTestFinished,
}) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const file = { x: 80, y: 40, w: 80, h: 40 };
  const onScreen = new Map([["File", file]]);
  const main = openGuidePage(({ label }) => {
    const bounds = onScreen.get(label);
    return bounds ? { ok: true, bounds, role: "AXMenuItem" } : { ok: false, reason: "not-found" };
  });
  const report = () => (main.sent("overlayWalkStep") as object[]).at(-1);

  const found = { bounds: file, role: "AXMenuItem" };
  main.push("overlay:show", guideThrough(["File", "Export"], found));
  await vi.advanceTimersByTimeAsync(3000);
  forceAdvance(); // a press of Next, which closes any open menu
  await vi.advanceTimersByTimeAsync(6000);
  expect(report()).toMatchObject({ index: 1, unmarked: true });

  onScreen.set("Export", { x: 80, y: 300, w: 300, h: 44 }); // the user opens the menu again
  await vi.advanceTimersByTimeAsync(10_000);
  expect(report()).toMatchObject({ index: 1, target: { x: 230, y: 322 } });
});

test("a menu's command is ringed in the open menu, although its title stood for it before", async ({
  onTestFinished,
}) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const file = { bounds: { x: 80, y: 40, w: 80, h: 40 }, role: "AXMenuBarItem", key: "file" };
  const entry = { bounds: { x: 80, y: 300, w: 300, h: 44 }, role: "AXMenuItem", kind: "menu" };
  let isOpen = false;
  const main = openGuidePage(({ token }) => ({
    ok: true,
    ...(isOpen && token === "m4" ? entry : file),
  }));
  const report = () => (main.sent("overlayWalkStep") as object[]).at(-1);
  const target = (token: string, label: string) =>
    ({ kind: "target", token, label, grounded: true, ...file }) as const;

  main.push("overlay:show", {
    viewBox: { w: 2560, h: 1600 },
    lane: "guide",
    beats: [
      { kind: "step", text: "Open the File menu" },
      target("n4", "File"),
      { kind: "step", text: "Choose Export" },
      target("m4", "File > Export"),
    ],
  });
  await vi.advanceTimersByTimeAsync(6000);
  expect(report()).toMatchObject({ index: 0, target: { x: 120, y: 60 } });
  isOpen = true;
  await vi.advanceTimersByTimeAsync(6000);
  expect(report()).toMatchObject({ index: 1, target: { x: 230, y: 322 } });
  isOpen = false; // the menu was closed by mistake
  await vi.advanceTimersByTimeAsync(6000);
  expect(report()).toMatchObject({ index: 1, target: { x: 120, y: 60 } });
  isOpen = true;
  await vi.advanceTimersByTimeAsync(6000);
  expect(report()).toMatchObject({ index: 1, target: { x: 230, y: 322 } });
});
