import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PNG } from "pngjs";
import { expect, test, vi } from "vitest";
import { createPlainDesktop, plainDisplay } from "../desktop-port.ts";
import { createShell } from "../index.ts";
import { film } from "./film.ts";
import type { WindowPicture } from "./messages.ts";

const PAGE = `<body style="margin: 0"><div style="position: fixed; inset: 0"></div>
  <p style="position: absolute; margin: 0; left: 600px; top: 400px; width: 4px; height: 4px; background: red">`;

/** Returns the position, in the window, of the first pixel that is drawn. */
function firstDrawn({ image, at }: WindowPicture): { x: number; y: number } | null {
  if (image === "") return null;
  const { data, width } = PNG.sync.read(Buffer.from(image, "base64"));
  const pixel = data.findIndex((value, i) => i % 4 === 3 && value > 0) >> 2;
  return { x: at.x + (pixel % width), y: at.y + Math.floor(pixel / width) };
}

test("shows what a transparent window draws, at its place, after each change", async () => {
  const data = mkdtempSync(join(tmpdir(), "film-"));
  const desktop = createPlainDesktop([
    plainDisplay(1, { x: 0, y: 0, width: 1200, height: 700 }, 1),
    plainDisplay(2, { x: 1200, y: 0, width: 1000, height: 700 }, 1.5),
  ]);
  const dev = await createShell({ data, desktop, log: () => undefined });
  writeFileSync(join(data, "mark.html"), PAGE);
  let shown: WindowPicture | undefined;
  const drawn = () => shown && firstDrawn(shown);
  try {
    const window = new dev.shell.BrowserWindow({
      x: 1200,
      y: 0,
      width: 990,
      height: 600,
      transparent: true,
    });
    await window.loadFile(join(data, "mark.html"));
    const [filmed] = dev.host.windows;
    const end = film(dev.host, filmed ?? expect.fail(), (picture) => (shown = picture));
    const inPage = (code: string) => window.webContents.executeJavaScript(code);
    await vi.waitUntil(() => drawn()?.x === 600 && drawn()?.y === 400);
    expect(PNG.sync.read(Buffer.from(shown?.image ?? "", "base64")).width).toBeLessThan(200);
    await inPage("document.querySelector('p').style.left = '20px', 0");
    await vi.waitUntil(() => drawn()?.x === 20 && drawn()?.y === 400);
    await inPage("document.querySelector('div').style.background = 'blue', 0");
    await vi.waitUntil(() => drawn()?.x === 0 && drawn()?.y === 0);
    await inPage("document.body.replaceChildren()");
    await vi.waitUntil(() => shown?.image === "");
    end();
  } finally {
    await dev.stop();
    rmSync(data, { recursive: true, force: true });
  }
});
