import { expect, test } from "vitest";
import { createDisplays } from "#dev/shell/electron-api/displays.ts";
import { createPlainDesktop, plainDisplay } from "#dev/shell/desktop-port.ts";
import { createDrawMode, OTHER_DISPLAY } from "./draw-mode.ts";

const main = plainDisplay(1, { x: 0, y: 0, width: 1440, height: 900 }, 2);
const second = plainDisplay(2, { x: 1440, y: 0, width: 1920, height: 1080 });

test.each([
  {
    name: "a drag is answered with where it works",
    to: { x: 1800, y: 400 },
    notices: [OTHER_DISPLAY],
  },
  { name: "a click is not", to: { x: 1502, y: 101 }, notices: [] },
  { name: "moving the mouse is not", press: false, to: { x: 1800, y: 400 }, notices: [] },
])("with the marking keys held on another display, $name", (given) => {
  const desktop = createPlainDesktop([main, second]);
  const notices: string[] = [];
  const told: string[] = [];
  const overlay = { isVisible: () => true };
  const drawMode = createDrawMode({
    screen: createDisplays(desktop),
    overlays: {
      primaryOverlay: () => overlay,
      tellOverlay: (_: unknown, push: string) => told.push(push),
    },
    notice: (message: string) => notices.push(message),
  } as unknown as Parameters<typeof createDrawMode>[0]);
  desktop.movePointer({ x: 1500, y: 100 });
  drawMode.holdMark();
  if (given.press !== false) drawMode.notePress({ x: 1500, y: 100 });
  desktop.movePointer(given.to);
  drawMode.releaseMark();
  expect([notices, told, drawMode.selectingOn()]).toEqual([given.notices, [], null]);
});
