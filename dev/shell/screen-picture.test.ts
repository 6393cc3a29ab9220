/*
 * Places two small marks on a transparent window that hangs over the display's left edge, takes
 * the composited picture and finds the marks again by their red channel. Positions are checked in
 * physical pixels at a scale of 1.5. The page is then emptied, and the picture has to equal the
 * bare desktop byte for byte.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createPlainDesktop, plainDisplay } from "./desktop-port.ts";
import { createShell } from "./index.ts";
import { screenPicture } from "./screen-picture.ts";

test("everything that a transparent window shows is in the picture, at its place", async () => {
  const data = mkdtempSync(join(tmpdir(), "screen-picture-"));
  const display = plainDisplay(1, { x: 0, y: 0, width: 1000, height: 700 }, 1.5);
  const desktop = createPlainDesktop([display]);
  const dev = await createShell({ data, desktop, log: () => undefined });
  const page = join(data, "marks.html");
  const mark = (left: number, top: number) =>
    `<p style="position: absolute; margin: 0; left: ${left}px; top: ${top}px; width: 4px; height: 4px; background: red">`;
  // Both spots fall on whole pixels after scaling: 302 - 40 = 262 points is pixel 393, and 204 +
  // 30 = 234 is pixel 351.
  writeFileSync(page, mark(302, 204) + mark(880, 480));
  try {
    const window = new dev.shell.BrowserWindow({
      x: -40,
      y: 30,
      width: 990,
      height: 600,
      transparent: true,
    });
    await window.loadFile(page);
    const picture = await screenPicture(dev.host, display);
    const red: { x: number; y: number }[] = [];
    for (let pixel = 0; picture && pixel < picture.width * picture.height; pixel++)
      if (picture.data[pixel * 4] === 255)
        red.push({ x: pixel % picture.width, y: Math.floor(pixel / picture.width) });
    // Two marks of 4 points a side, so 6 pixels at this scale: 72 in total. A blurred edge or a
    // shift by a fraction would change the count.
    expect(red).toHaveLength(2 * 6 * 6);
    expect([red[0], red.at(-1)]).toEqual([
      { x: (302 - 40) * 1.5, y: (204 + 30) * 1.5 },
      { x: (884 - 40) * 1.5 - 1, y: (484 + 30) * 1.5 - 1 },
    ]);
    await window.webContents.executeJavaScript("document.body.replaceChildren()");
    const [empty, ground] = [await screenPicture(dev.host, display), await desktop.picture(1)];
    expect(empty && ground && Buffer.compare(empty.data, ground.data)).toBe(0);
  } finally {
    await dev.stop();
    rmSync(data, { recursive: true, force: true });
  }
});
