import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { Core } from "../core/contract.ts";
import { SCENE_SELECTION_WAIT_MS, workOf } from "./work.ts";

test("the selected text is read a little after the app, and not for a question that is over", async () => {
  const clock = createTestClock();
  const readSelection = vi.fn(async () => ({ text: "14" }));
  const core = {
    clock,
    shell: {
      screen: { getCursorScreenPoint: () => ({ x: 0, y: 0 }), getDisplayNearestPoint() {} },
    },
    screen: { frontApps: { last: () => ({ id: "table", pid: 7 }) }, axReader: { readSelection } },
  } as unknown as Core;
  const scene = new Promise<never>(() => {}); // the app is busy
  const over = workOf(core, { scene, selection: { signal: AbortSignal.abort() } });
  const asked = workOf(core, { scene, selection: {} });
  await clock.advance(SCENE_SELECTION_WAIT_MS - 1);
  expect(readSelection).not.toHaveBeenCalled();
  await clock.advance(1);
  expect([await over.selection, await asked.selection]).toEqual([null, { text: "14" }]);
  expect(readSelection).toHaveBeenCalledOnce();
});
