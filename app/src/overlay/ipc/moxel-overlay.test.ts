import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { registerMoxelOverlayIpc } from "./moxel-overlay.ts";

test.each([
  { name: "keeps a running task's pointer and Stop in view", isRunLive: true, hidden: 0 },
  { name: "hides the overlays without Moxel", isRunLive: false, hidden: 1 },
])("a clear for a typed question $name", ({ isRunLive, hidden }) => {
  const [home, other] = [{} as ShellWindow, {} as ShellWindow];
  const hides: ShellWindow[] = [];
  const clears: unknown[] = [];
  const noop = () => {};
  const channels = createTestChannels();
  registerMoxelOverlayIpc({
    ...channels,
    channels: channels.registry,
    overlays: {
      ensureMoxelOverlay: () => home,
      forEachMoxelOverlay: (visit) => [home, other].forEach((win) => visit(win)),
      sendOverlayEvent: noop,
      tellOverlay: (_win, _channel, how) => clears.push(how),
      hideOverlay: (win) => void hides.push(win),
      stopMoxelCursorTicker: noop,
      residentStarted: () => true,
    },
    scenes: { clearTurnSceneDisplay: noop },
    isRunLive: () => isRunLive,
  });
  channels.as("main").tell("moxel:overlay:clear");
  expect([hides.length, clears]).toEqual([
    hidden,
    [{ keepAct: isRunLive }, { keepAct: isRunLive }],
  ]);
});
