/**
 * NAME     marks: pages with his marks and notes on them, as pictures
 * PURPOSE  a mark must look drawn by a good teacher's hand, and only an eye can say so
 * SCOPE    node dist/dev/sheets/marks.js FOLDER [page …]
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { PNG } from "pngjs";
import { createPainter } from "#dev/desktop/picture.ts";
import { startBrowser } from "#dev/shell/browser.ts";
import type { Point } from "#page/lib/moxel/beats/beat.ts";
import { type Box, grown, scaleOf } from "#page/lib/moxel/boxes.ts";
import { inkFor, inkPath, inkWidths } from "#page/lib/moxel/handwriting/index.ts";
import { CLEAN, cleanGeometry } from "#page/lib/moxel/ink-fit/index.ts";
import { type InkPart, type MarkBeat, markInk } from "#page/lib/moxel/mark-kit/index.ts";
import { type Marked, markedPages, markPage, inkOnWords } from "./marked-pages.ts";

/**
 * Passed only to markInk. A note takes its ink from inkFor, and a clean mark has fixed colours of
 * its own in drawClean.
 */
const CORAL = "#FF7A63";

/**
 * The first argument is always the folder, so naming a page means giving the folder too: "out a b"
 * writes pages a and b into out. Without names each page is drawn, and a name that matches no page
 * is passed over silently.
 */
const [folder = "sheets", ...names] = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
const browser = await startBrowser();
for (const page of markedPages) {
  if (names.length > 0 && !names.includes(page.name)) continue;
  const marked = markPage(page);
  const painter = createPainter(marked.desktop, browser);
  const picture = await painter.picture(1);
  await painter.close();
  if (!picture) throw new Error("The desktop gave no picture.");
  const file = join(folder, `${page.name}.png`);
  writeFileSync(file, await shot(picture, drawing(marked, picture), marked));
  const touched = inkOnWords(marked);
  const kinds = marked.marks.map(({ mark, shape }) => mark ?? shape).join(", ");
  console.log(`${file}: ${kinds}${touched.length > 0 ? ` — ${touched.join("; ")}` : ""}`);
}
await browser.quit();

function drawing({ marks, note, k, size }: Marked, picture: Buffer): string {
  const lum = luminanceIn(PNG.sync.read(picture));
  // The seed is the mark's place in the list, counted from 1, so a rerun passes the same seeds,
  // while reordering the marks hands them different ones.
  const parts = marks.flatMap((mark, i) => drawMark(mark, i + 1));
  if (note) {
    const { hex } = inkFor("coral", lum(note.box));
    for (const { pts } of note.strokes)
      parts.push(`<path d="${inkPath(pts, inkWidths(pts, note.pen, k))}" fill="${hex}"/>`);
  }
  return parts.join("");

  function drawMark(mark: MarkBeat, seed: number): string[] {
    // Averages the light under the points, and exactly half counts as light: 0.25, 0.5 and 0.75
    // give 0.5, so true. With no points the division is 0 / 0, and NaN fails the comparison, so
    // the answer is dark.
    const isLight = (runs: readonly Point[][]) => {
      const places = runs.flat().map(([x, y]) => lum({ x, y, w: 0, h: 0 }));
      return places.reduce((sum, light) => sum + light, 0) / places.length >= 0.5;
    };
    if (mark.clean) return drawClean(mark, isLight([[...mark.coords]]));
    return markInk(mark, { seed, k, color: CORAL, isLight, viewBox: size }).parts.map(element);
  }

  function drawClean(mark: MarkBeat, isLight: boolean): string[] {
    const ink = isLight ? "#262624" : "#F5F5F2";
    return (cleanGeometry(mark, k)?.parts ?? []).map((part) =>
      "fill" in part
        ? `<path d="${part.d}" fill="#FCD13C" fill-opacity="${isLight ? CLEAN.hiAlphaLight : CLEAN.hiAlpha}"/>`
        : `<path d="${part.d}" fill="none" stroke="${ink}" stroke-width="${part.width}" stroke-linecap="round"/>`,
    );
  }
}

function element(part: InkPart): string {
  switch (part.is) {
    case "line":
      return `<path d="${part.d}" fill="none" stroke="${part.color}" stroke-width="${part.width}" stroke-opacity="${part.opacity ?? 1}" stroke-linecap="round" stroke-linejoin="round"/>`;
    case "fill":
      return `<path d="${part.d}" fill="${part.color}" fill-opacity="${part.opacity ?? 1}"/>`;
    // SVG sets text on its baseline, so text-anchor centres the number across and dy lowers it to
    // look centred in height: 7 units at size 20.
    case "number": {
      const [x, y] = part.at;
      return `<text x="${x}" y="${y}" dy="0.35em" text-anchor="middle" font-family="Urbanist, sans-serif" font-weight="700" font-size="${part.size}" fill="#111212">${part.text}</text>`;
    }
  }
}

/**
 * Takes 121 samples on an 11 by 11 grid and keeps the middle one, index 60 after sorting, so a few
 * thin letters don't sway the result. The power 2.2 turns the stored tone into roughly linear
 * light: grey 128 gives about 0.22, and grey has to reach 187 to pass 0.5.
 */
function luminanceIn({ width, height, data }: PNG): (box: Box) => number {
  return (box) => {
    const { x, y, w, h } = grown(box, 4);
    const tones: number[] = [];
    for (let i = 0; i <= 10; i++)
      for (let j = 0; j <= 10; j++) {
        // Clamping makes a box that hangs over the edge repeat the edge pixels instead of reading
        // outside the row.
        const px = Math.round(Math.min(width - 1, Math.max(0, x + (w * i) / 10)));
        const py = Math.round(Math.min(height - 1, Math.max(0, y + (h * j) / 10)));
        const [r = 0, g = 0, b = 0] = data.subarray(4 * (py * width + px));
        tones.push((0.299 * r + 0.587 * g + 0.114 * b) / 255);
      }
    return (tones.toSorted((a, b) => a - b)[60] ?? 0) ** 2.2;
  };
}

async function shot(picture: Buffer, svg: string, { size, k }: Marked): Promise<Buffer> {
  const { targetId } = await browser.send("Target.createTarget", { url: "about:blank" });
  const { sessionId } = await browser.send("Target.attachToTarget", { targetId, flatten: true });
  const page = browser.session(sessionId);
  const scale = scaleOf(k);
  // Dividing the viewport by the scale that deviceScaleFactor multiplies back keeps the screenshot
  // at the size of the marks' coordinates: 2000 wide at scale 2 is a viewport of 1000 and a PNG of
  // 2000.
  await page.send("Emulation.setDeviceMetricsOverride", {
    width: Math.round(size.w / scale),
    height: Math.round(size.h / scale),
    deviceScaleFactor: scale,
    mobile: false,
  });
  const { frameTree } = await page.send("Page.getFrameTree");
  const html =
    `<body style="margin:0;overflow:hidden"><svg width="100vw" height="100vh" viewBox="0 0 ${size.w} ${size.h}">` +
    `<image width="${size.w}" height="${size.h}" href="data:image/png;base64,${picture.toString("base64")}"/>${svg}</svg>`;
  await page.send("Page.setDocumentContent", { frameId: frameTree.frame.id, html });
  const { data } = await page.send("Page.captureScreenshot", { format: "png" });
  await browser.send("Target.closeTarget", { targetId });
  return Buffer.from(data, "base64");
}
