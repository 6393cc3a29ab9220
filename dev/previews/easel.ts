/**
 * NAME     easel: renders Moxel's ink over a picture of the desktop
 * PURPOSE  Previews show marks, notes and the character as the overlay paints them.
 * SCOPE    openEasel, and the markup for marks and notes.
 */
import { PNG } from "pngjs";
import type { Desktop } from "#dev/desktop/contract.ts";
import { createPainter } from "#dev/desktop/picture.ts";
import { type Browser, startBrowser } from "#dev/shell/browser.ts";
import type { Point } from "#page/lib/moxel/script/beats/beat.ts";
import { growBox, type Box } from "#page/lib/common/geometry.ts";
import { inkFor, inkPath, inkWidths, type Note } from "#page/lib/moxel/ink/handwriting/index.ts";
import { CLEAN, cleanGeometry } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { type InkPart, type MarkBeat, markInk } from "#page/lib/moxel/ink/mark-kit/index.ts";

/**
 * One browser serves all the calls, so close comes last.
 */
export interface Easel {
  /** The first display, as a PNG. */
  desktop(desktop: Desktop): Promise<Buffer>;
  /** A page of that size in native pixels; `body` is markup. */
  page(body: string, size: { w: number; h: number }, k: number): Promise<Buffer>;
  close(): Promise<void>;
}

export async function openEasel(): Promise<Easel> {
  const browser: Browser = await startBrowser();
  return {
    async desktop(desktop) {
      const painter = createPainter(desktop, browser);
      const picture = await painter.picture(1);
      // The painter is closed before the result is checked, so a missing picture does not leave it
      // open.
      await painter.close();
      if (!picture) throw new Error("The desktop gave no picture.");
      return picture;
    },
    async page(body, { w, h }, k) {
      // Each page gets a tab of its own, which is closed after the screenshot, so no size or
      // content carries over to the next. A flat session lets its commands share the browser's
      // connection.
      const { targetId } = await browser.send("Target.createTarget", { url: "about:blank" });
      const { sessionId } = await browser.send("Target.attachToTarget", {
        targetId,
        flatten: true,
      });
      const page = browser.session(sessionId);
      // The viewport is set in CSS pixels, and the scale factor brings the screenshot back to
      // native ones. A size of 2568 × 2844 at k = 2 is laid out as 1284 × 1422 and captured at
      // 2568 × 2844.
      await page.send("Emulation.setDeviceMetricsOverride", {
        width: Math.round(w / k),
        height: Math.round(h / k),
        deviceScaleFactor: k,
        mobile: false,
      });
      const { frameTree } = await page.send("Page.getFrameTree");
      const html = `<!doctype html><body style="margin:0;overflow:hidden">${body}`;
      // Setting the content needs the id of the tab's main frame, which is why the frame tree is
      // read first.
      await page.send("Page.setDocumentContent", { frameId: frameTree.frame.id, html });
      const { data } = await page.send("Page.captureScreenshot", { format: "png" });
      await browser.send("Target.closeTarget", { targetId });
      return Buffer.from(data, "base64");
    },
    close: () => browser.quit(),
  };
}

export function pictureMarkup(picture: Buffer, { w, h }: { w: number; h: number }): string {
  return `<image width="${w}" height="${h}" href="data:image/png;base64,${picture.toString("base64")}"/>`;
}

/**
 * From 0 for black to 1 for white, on a roughly linear scale of light.
 */
type Light = (box: Box) => number;

/** Returns a sampler for the picture's background luminance, ignoring text. */
export function luminanceSampler(picture: Buffer): Light {
  // The picture is decoded once here, and the returned sampler reuses its pixels for each box.
  const { width, height, data } = PNG.sync.read(picture);
  return (box) => {
    const { x, y, w, h } = growBox(box, 4);
    const tones: number[] = [];
    // Eleven steps each way give 121 samples, whatever the size of the box.
    for (let i = 0; i <= 10; i++)
      for (let j = 0; j <= 10; j++) {
        // Points outside the picture are moved to its nearest edge pixel, so a box that hangs over
        // the edge still gets a tone.
        const px = Math.round(Math.min(width - 1, Math.max(0, x + (w * i) / 10)));
        const py = Math.round(Math.min(height - 1, Math.max(0, y + (h * j) / 10)));
        // A pixel takes four bytes. In a picture 100 wide, x 3 and y 2 start at byte 4 × 203 =
        // 812.
        const [r = 0, g = 0, b = 0] = data.subarray(4 * (py * width + px));
        tones.push((0.299 * r + 0.587 * g + 0.114 * b) / 255);
      }
    // Index 60 of 121 sorted tones is the median. If 40 samples hit dark text on a light ground,
    // the median is still a light one. The power undoes the display's gamma, so a mid grey of 0.5
    // becomes about 0.22.
    return (tones.toSorted((a, b) => a - b)[60] ?? 0) ** 2.2;
  };
}

const CORAL = "#FF7A63";

export interface OnPage {
  k: number;
  size: { w: number; h: number };
  light: Light;
}

/**
 * Luminance is sampled around each point of a run and averaged, so 0.9, 0.8 and 0.1 give 0.6 and
 * count as light. On the gamma scale the limit of 0.5 lies near grey 186 of 255. With no points
 * the average is NaN, which counts as dark.
 */
export function markMarkup(mark: MarkBeat, seed: number, { k, size, light }: OnPage): string {
  const isLight = (runs: readonly Point[][]) => {
    const places = runs.flat().map(([x, y]) => light({ x, y, w: 0, h: 0 }));
    return places.reduce((sum, one) => sum + one, 0) / places.length >= 0.5;
  };
  // Clean marks have fixed geometry, so the seed plays no part in them.
  if (mark.clean) return cleanMarkup(mark, isLight([[...mark.coords]]), k);
  return markInk(mark, { seed, k, color: CORAL, isLight, viewBox: size })
    .parts.map(partMarkup)
    .join("");
}

function cleanMarkup(mark: MarkBeat, isLight: boolean, k: number): string {
  const ink = isLight ? "#262624" : "#F5F5F2";
  // A part with a fill is a highlight, whose opacity depends on the background. The others are
  // strokes, whose colour does. A mark without geometry gives an empty string.
  const parts = (cleanGeometry(mark, k)?.parts ?? []).map((part) =>
    "fill" in part
      ? `<path d="${part.d}" fill="#FCD13C" fill-opacity="${isLight ? CLEAN.hiAlphaLight : CLEAN.hiAlpha}"/>`
      : `<path d="${part.d}" fill="none" stroke="${ink}" stroke-width="${part.width}" stroke-linecap="round"/>`,
  );
  return parts.join("");
}

function partMarkup(part: InkPart): string {
  switch (part.is) {
    case "line":
      return `<path d="${part.d}" fill="none" stroke="${part.color}" stroke-width="${part.width}" stroke-opacity="${part.opacity ?? 1}" stroke-linecap="round" stroke-linejoin="round"/>`;
    case "fill":
      return `<path d="${part.d}" fill="${part.color}" fill-opacity="${part.opacity ?? 1}"/>`;
    case "number": {
      const [x, y] = part.at;
      // SVG places text by its baseline, so the shift of 0.35em centres the number on its point.
      return `<text x="${x}" y="${y}" dy="0.35em" text-anchor="middle" font-family="sans-serif" font-weight="700" font-size="${part.size}" fill="#111212">${part.text}</text>`;
    }
  }
}

/** Returns a note's markup, drawn up to a given stroke and length. */
export function noteMarkup(
  note: Note,
  { k, light }: OnPage,
  upTo: { i: number; s: number } = { i: Infinity, s: Infinity },
): string {
  // One sample over the whole note picks the colour, so its strokes cannot differ when the
  // background changes beneath them.
  const { hex } = inkFor("coral", light(note.box));
  return note.strokes
    .slice(0, upTo.i + 1)
    .map(({ pts }, i) => {
      // With { i: 2, s: 30 }, strokes 0 and 1 are whole and stroke 2 stops at length 30. The
      // default of Infinity equals no index, so all strokes are drawn whole.
      const length = i === upTo.i ? upTo.s : Infinity;
      return `<path d="${inkPath(pts, inkWidths(pts, note.pen, k), length)}" fill="${hex}"/>`;
    })
    .join("");
}
