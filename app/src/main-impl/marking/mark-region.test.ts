import { expect, test, vi } from "vitest";
import { createDrawMode } from "#main/overlay/draw-mode.ts";
import { createMarkRegion } from "./mark-region.ts";

test("without the permission to see the screen, marking an area names it instead of asking for another try", async () => {
  const told: unknown[] = [];
  const display = { id: 1, scaleFactor: 2, size: { width: 900, height: 600 } };
  const screen = {
    getCursorScreenPoint: () => ({ x: 0, y: 0 }),
    getDisplayNearestPoint: () => display,
    getPrimaryDisplay: () => display,
  };
  const screenOff = () => "Turn it on.";
  const regionAsk = { pin: vi.fn(), unpin: vi.fn(), ask: vi.fn() };

  const core = {
    shell: { screen },
    screen: { captureScreenshot: () => Promise.reject(new Error("not permitted")) },
    state: { accountEpoch: 1 },
    send: (_channel: string, { message }: { message: string }) => void told.push(message),
  };
  await createMarkRegion(core as never, regionAsk, screenOff)({ x: 10, y: 10, w: 90, h: 90 });

  const notice = (message: string) => void told.push(message);
  const drawMode = createDrawMode({ screen, regionAsk, notice, screenOff } as never);
  expect(drawMode.enterDrawMode("select")).toBe(false);

  expect(told).toEqual(["Turn it on.", "Turn it on."]);
});
