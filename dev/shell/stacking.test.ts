import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { createPainter } from "#dev/desktop/picture.ts";
import { createDesktopPort } from "#dev/desktop/port.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import { windowAt } from "./electron-api/window.ts";
import { createShell } from "./index.ts";
import { createInputRouter } from "./input-router.ts";
import { screenPicture } from "./screen-picture.ts";

test("an app that comes forward covers an ordinary window, which a click brings back", async () => {
  const data = mkdtempSync(join(tmpdir(), "stacking-"));
  const desktop = createDesktop(scenes.charts);
  const painter = createPainter(desktop);
  const port = createDesktopPort(desktop, painter);
  const dev = await createShell({ data, desktop: port, log: () => undefined });
  const { host, shell } = dev;
  try {
    const place = { x: 600, y: 100, width: 400, height: 300 }; // half of it lies over Charts
    const window = new shell.BrowserWindow({ ...place, backgroundColor: "#ff0000" });
    new shell.BrowserWindow({ x: 0, y: 300, width: 50, height: 50 }); // beside Charts
    const panel = new shell.BrowserWindow({
      x: 610,
      y: 110,
      width: 50,
      height: 50,
      alwaysOnTop: true,
    });
    const [overCharts, beside, inPanel] = [
      { x: 700, y: 300 },
      { x: 900, y: 300 },
      { x: 620, y: 120 },
    ] as const;
    const windowsThere = () => [overCharts, beside, inPanel].map((at) => windowAt(host, at)?.id);
    const isRed = async ({ x, y }: { x: number; y: number }) => {
      const [display] = port.displays();
      const picture = display && (await screenPicture(host, display));
      const at = picture ? (y * 2 * picture.width + x * 2) * 4 : 0;
      return picture?.data.subarray(at, at + 3).join() === "255,0,0";
    };
    expect(windowsThere()).toEqual([window.id, window.id, panel.id]);
    desktop.bringToFront(scenes.charts.apps[0]?.pid ?? 0);
    expect(windowsThere()).toEqual([undefined, window.id, panel.id]);
    expect([await isRed(overCharts), await isRed(beside)]).toEqual([false, true]);
    await createInputRouter(host).down(beside);
    expect(windowsThere()).toEqual([window.id, window.id, panel.id]);
    expect(await isRed(overCharts)).toBe(true);
  } finally {
    await painter.close();
    await dev.stop();
    rmSync(data, { recursive: true, force: true });
  }
});
