/*
 * Sends the first lines of a guide before its steps are known, then the full scene that contains
 * them, and checks that the narration goes on line by line. The step has no control, so it ends
 * only when its last line is reported as ended. Going back must start it from its first line.
 */
import { beforeAll, expect, test, vi } from "vitest";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { openGuidePage } from "#dev/test-kit/page/guide-page.chromium.ts";
import type { OverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { forceBack } from "./index.ts";

let main: OverlayBridge;
beforeAll(() => void (main = openGuidePage()));

const opening: SceneBeat = { kind: "narrate", text: "It takes two steps." };

test("a first step that streamed is said to its end, and again when the user goes back to it", async ({
  onTestFinished,
}) => {
  vi.useFakeTimers();
  // Registered before anything can fail, so the real clock returns in any case.
  onTestFinished(() => void vi.useRealTimers());
  const count = () => document.querySelector(".moxel-walk-count")?.textContent;
  const said = () =>
    (main.sent("overlayNarrate") as { id?: number; text: string }[]).filter(({ id }) => id);
  const turn = { viewBox: { w: 2560, h: 1600 }, lane: "guide", spoken: true };
  const first: SceneBeat = { kind: "narrate", text: "First, save what you want to keep." };

  main.push("overlay:show", { ...turn, beats: [opening, first], holdForTurn: true });
  await vi.advanceTimersByTimeAsync(500);
  main.push("overlay:show", {
    ...turn,
    beats: [
      { kind: "step", text: "Save" },
      opening,
      first,
      { kind: "step", text: "Share" },
      { kind: "target", token: "n1", label: "Share" },
    ],
    paintedCount: 2,
  });
  await vi.advanceTimersByTimeAsync(5000);
  for (const { text } of [opening, first]) {
    // Reading also empties the record, so the next round sees only lines sent after this one has
    // ended.
    const [line] = said();
    expect([line?.text, count()]).toEqual([text, "1 / 2"]);
    main.push("overlay:narrate-done", { id: line?.id ?? 0 });
    await vi.advanceTimersByTimeAsync(5000);
  }
  expect(count()).toBe("2 / 2");

  forceBack();
  await vi.advanceTimersByTimeAsync(2000);
  expect([count(), said().map(({ text }) => text)]).toEqual(["1 / 2", [opening.text]]);
});
