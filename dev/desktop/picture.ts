/**
 * NAME     picture: the simulated desktop as a picture, one for each display at its own size
 * PURPOSE  a screen capture shows exactly what the element reads say
 * SCOPE    createPainter; one browser, started at the first picture and kept
 * NOTES    a page stands ready for each display, so that a later picture costs the drawing alone
 */
import { access, readFile } from "node:fs/promises";
import { delimiter, join } from "node:path";
import type { Browser, CDPSession, Page } from "playwright";
import type { Desktop } from "./contract.ts";
import { pageOf, paintDisplay } from "./paint.ts";
import type { DisplayData, Rect } from "./scene.ts";

/** A picture to lay over the desktop, see-through where nothing is drawn. */
export interface Layer {
  at: Rect;
  png: Buffer;
}

export interface Painter {
  /** A PNG of the display at its native size; null when there is no such display. */
  picture(displayId: number, layers?: Layer[]): Promise<Buffer | null>;
  close(): Promise<void>;
}

interface Easel {
  page: Page;
  session: CDPSession;
  size: string;
}

export function createPainter(desktop: Desktop, options: { chromium?: string } = {}): Painter {
  let browser: Promise<Browser> | null = null;
  const easels = new Map<number, Promise<Easel>>();
  let last: Promise<unknown> = Promise.resolve();

  async function start(): Promise<Browser> {
    const { chromium } = await import("playwright");
    return chromium.launch({
      executablePath: options.chromium ?? (await findChromium()),
      args: ["--disable-background-networking", "--disable-component-update", "--disable-sync"],
    });
  }

  async function setUp(display: DisplayData): Promise<Easel> {
    const { width, height } = display.at;
    const page = await (await (browser ??= start())).newPage({ viewport: { width, height } });
    const session = await page.context().newCDPSession(page);
    await session.send("Emulation.setDeviceMetricsOverride", {
      width,
      height,
      deviceScaleFactor: display.scale,
      mobile: false,
    });
    await page.setContent(pageOf(await fontAddresses()));
    return { page, session, size: sizeOf(display) };
  }

  async function easelFor(display: DisplayData): Promise<Easel> {
    const ready = await easels.get(display.id);
    if (ready?.size === sizeOf(display)) return ready;
    await ready?.page.close();
    const easel = setUp(display);
    easels.set(display.id, easel);
    return easel;
  }

  async function draw(displayId: number, layers: Layer[]): Promise<Buffer | null> {
    const display = desktop.state.scene.displays.find((one) => one.id === displayId);
    if (!display) return null;
    const { page, session } = await easelFor(display);
    const over = layers.map(({ at, png }) => {
      const place = `left:${at.x - display.at.x}px;top:${at.y - display.at.y}px`;
      return `<img style="position:absolute;${place};width:${at.width}px;height:${at.height}px" src="data:image/png;base64,${png.toString("base64")}">`;
    });
    const html = paintDisplay(desktop.lay(), display.at) + over.join("");
    await page.evaluate(`draw(${JSON.stringify(html)})`);
    const shot = await session.send("Page.captureScreenshot", {
      format: "png",
      optimizeForSpeed: true,
    });
    return Buffer.from(shot.data, "base64");
  }

  return {
    picture(displayId, layers = []) {
      // one at a time: a page must not be redrawn while its picture is taken
      const next = last.then(() => draw(displayId, layers));
      last = next.catch(() => undefined);
      return next;
    },
    async close() {
      easels.clear();
      const open = browser;
      browser = null;
      await (await open)?.close();
    },
  };
}

const sizeOf = ({ at, scale }: DisplayData) => `${at.width}×${at.height}@${scale}`;

async function fontAddresses(): Promise<{ latin: string; more: string }> {
  const read = async (part: string) => {
    const file = new URL(
      `../../app/renderer/fonts/urbanist-${part}-wght-normal.woff2`,
      import.meta.url,
    );
    return `data:font/woff2;base64,${(await readFile(file)).toString("base64")}`;
  };
  return { latin: await read("latin"), more: await read("latin-ext") };
}

/** The browser itself where Debian keeps it, else the one on PATH. */
async function findChromium(): Promise<string> {
  const folders = (process.env["PATH"] ?? "").split(delimiter);
  const places = [
    "/usr/lib/chromium/chromium",
    ...folders.flatMap((folder) =>
      ["chromium", "chromium-browser", "google-chrome"].map((name) => join(folder, name)),
    ),
  ];
  for (const place of places) {
    const isThere = await access(place).then(
      () => true,
      () => false,
    );
    if (isThere) return place;
  }
  throw new Error("No Chromium found on PATH");
}
