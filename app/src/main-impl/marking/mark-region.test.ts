import { expect, test, vi } from "vitest";
import { createPlainDesktop, plainDisplay } from "#dev/shell/desktop-port.ts";
import { createDisplays } from "#dev/shell/electron-api/displays.ts";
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
  const regionAsk = { pin: vi.fn(), unpin: vi.fn(), turn: vi.fn(), ask: vi.fn() };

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

test.each([
  { area: { x: 1300, y: 40, w: 140, h: 90 }, pointer: { x: 1460, y: 80 }, isAsked: true },
  { area: { x: 1440, y: 40, w: 140, h: 90 }, pointer: { x: 1420, y: 80 }, isAsked: false },
])("an area counts where it lies, not where the drag ended: $area", async (marked) => {
  const shown = [
    plainDisplay(1, { x: 0, y: 0, width: 1440, height: 900 }, 2),
    plainDisplay(2, { x: 1440, y: 0, width: 1920, height: 1080 }),
  ];
  const screen = createDisplays({ ...createPlainDesktop(shown), pointer: () => marked.pointer });
  const captureScreenshot = vi.fn(() => Promise.resolve(null));
  const core = { shell: { screen }, screen: { captureScreenshot, cropDataUrl: () => null } };
  const rest = { state: { accountEpoch: 1 }, send: vi.fn() };
  await createMarkRegion(
    { ...core, ...rest } as never,
    { turn: () => 1 } as never,
    () => null,
  )(marked.area);
  expect(captureScreenshot).toHaveBeenCalledTimes(marked.isAsked ? 1 : 0);
});
