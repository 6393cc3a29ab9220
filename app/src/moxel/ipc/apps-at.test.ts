/*
 * Asks the channel as an overlay page would, with a fixed window list, and checks which process it
 * names at each point.
 */
import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { registerAppsAtIpc } from "./apps-at.ts";

test("finds the app in front at each point of an overlay on a second display", async () => {
  const channels = createTestChannels();
  registerAppsAtIpc({
    channels: channels.registry,
    fromTrustedAppFrame: channels.fromTrustedAppFrame,
    asked: () => 3,
    originOf: () => ({ x: 1000, y: 100 }),
    listWindows: async () => [
      { pid: 1, layer: 20, bounds: { x: 0, y: 0, w: 3000, h: 2000 } },
      { pid: 2, layer: 0, bounds: { x: 1000, y: 100, w: 200, h: 200 } },
      { pid: 4, layer: -2147483603, bounds: { x: 0, y: 0, w: 3000, h: 2000 } },
      { pid: 3, layer: 0, bounds: { x: 1100, y: 100, w: 400, h: 200 } },
    ],
  });
  // Adding the origin gives 1150,150, where windows 2 and 3 overlap and the front one wins, then
  // 1250,150, in 3 alone, and 1250,450, below both.
  const points = [
    { x: 150, y: 50 },
    { x: 250, y: 50 },
    { x: 250, y: 350 },
  ];
  expect(await channels.as("overlay").ask("moxel:apps-at", points)).toEqual({
    asked: 3,
    inFront: [2, 3, 0],
  });
});
