/**
 * NAME     picture: renders the simulated desktop, one picture per display at native size
 * PURPOSE  A screen capture shows exactly what the accessibility reads report.
 * SCOPE    createPainter, which starts one browser for the first picture and keeps it. desktopPage is the page it draws in.
 * NOTES    Each display keeps its page open, so later pictures only cost the drawing.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { startBrowser, type Browser, type CdpSession } from "#dev/shell/browser.ts";
import { projectRoot } from "#dev/shell/project-root.ts";
import type { Desktop } from "./contract.ts";
import { pageHtml, paintDisplay } from "./drawing/paint.ts";
import type { DisplayData } from "./scene.ts";

export interface Painter {
  /**
   * A PNG of the display at its native size; null when there is no such display. While the display looks the same, the
   * same buffer is returned: a new picture takes almost a second of processor time.
   */
  picture(displayId: number): Promise<Buffer | null>;
  /** Draws in this browser, unless the painter already has one. */
  borrow(browser: Browser): void;
  close(): Promise<void>;
}

interface Easel {
  targetId: string;
  page: CdpSession;
  size: string;
  last?: { html: string; png: Buffer };
}

/** Uses the `shared` browser and leaves it open, or else starts its own. */
export function createPainter(desktop: Desktop, shared?: Browser): Painter {
  let browser: Promise<Browser> | null = shared ? Promise.resolve(shared) : null;
  let isOwn = !shared;
  const easels = new Map<number, Promise<Easel>>();
  let last: Promise<unknown> = Promise.resolve();

  async function setUp(display: DisplayData): Promise<Easel> {
    const open = await (browser ??= startBrowser());
    const { targetId } = await open.send("Target.createTarget", {
      url: "about:blank",
      newWindow: true,
    });
    const { sessionId } = await open.send("Target.attachToTarget", { targetId, flatten: true });
    const page = open.session(sessionId);
    await page.send("Emulation.setDeviceMetricsOverride", {
      width: display.at.width,
      height: display.at.height,
      deviceScaleFactor: display.scale,
      mobile: false,
    });
    const { frameTree } = await page.send("Page.getFrameTree");
    await page.send("Page.setDocumentContent", {
      frameId: frameTree.frame.id,
      html: await desktopPage(),
    });
    return { targetId, page, size: sizeOf(display) };
  }

  async function easelFor(display: DisplayData): Promise<Easel> {
    const ready = await easels.get(display.id);
    if (ready?.size === sizeOf(display)) return ready;
    if (ready) await (await browser)?.send("Target.closeTarget", { targetId: ready.targetId });
    const easel = setUp(display);
    easels.set(display.id, easel);
    return easel;
  }

  async function draw(displayId: number): Promise<Buffer | null> {
    const display = desktop.state.scene.displays.find((one) => one.id === displayId);
    if (!display) return null;
    const easel = await easelFor(display);
    const { page, last: before } = easel;
    const html = paintDisplay(desktop.lay(), display.at);
    if (before?.html === html) return before.png;
    const expression = `draw(${JSON.stringify(html)})`;
    await page.send("Runtime.evaluate", { expression, awaitPromise: true });
    const shot = await page.send("Page.captureScreenshot", {
      format: "png",
      optimizeForSpeed: true,
    });
    const png = Buffer.from(shot.data, "base64");
    easel.last = { html, png };
    return png;
  }

  return {
    picture(displayId) {
      // one at a time: a page must not be redrawn while its picture is taken
      const next = last.then(() => draw(displayId));
      last = next.catch(() => undefined);
      return next;
    },
    borrow(lent) {
      if (browser) return;
      browser = Promise.resolve(lent);
      isOwn = false;
    },
    async close() {
      easels.clear();
      const open = browser;
      browser = null;
      if (isOwn) await (await open)?.quit();
    },
  };
}

const sizeOf = ({ at, scale }: DisplayData) => `${at.width}×${at.height}@${scale}`;

export async function desktopPage(): Promise<string> {
  const read = async (file: string) => {
    const font = await readFile(join(projectRoot(), file));
    return `data:font/woff2;base64,${font.toString("base64")}`;
  };
  return pageHtml({
    latin: await read("app/renderer/fonts/urbanist-latin-wght-normal.woff2"),
    more: await read("app/renderer/fonts/urbanist-latin-ext-wght-normal.woff2"),
    terminal: await read("dev/desktop/fonts/jetbrains-mono-latin-400-normal.woff2"),
  });
}
