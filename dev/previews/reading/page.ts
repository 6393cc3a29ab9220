/**
 * NAME     page: draws what the app extracts from a screenshot
 * PURPOSE  For reviewing free areas, words, rows and edges over the page.
 * SCOPE    node dist/dev/previews/reading/page.js FOLDER [scene or picture …], after a build.
 * NOTES    Busy cells are grey, free regions green, words blue, horizontal edges red, vertical edges orange,
 *          colour steps and list rows violet.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { openDesktop } from "#dev/desktop/port.ts";
import { isSceneName } from "#dev/desktop/scenes.ts";
import { readPicture } from "#dev/shell/pixels.ts";
import { writePng } from "#dev/shell/png.ts";
import { freeRegions } from "#main/screen/capture/occupancy/free-regions.ts";
import { type Colour, fill, outline } from "./outline.ts";
import { readPage } from "../read-page.ts";

const GREY: Colour = [90, 90, 90];
const GREEN: Colour = [0, 150, 70];
const BLUE: Colour = [0, 92, 230];
const RED: Colour = [220, 0, 40];
const ORANGE: Colour = [240, 120, 0];
const VIOLET: Colour = [150, 0, 220];

const [folder = "sheets", ...wanted] = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
for (const name of wanted.length ? wanted : ["morning", "evening"]) {
  if (!isSceneName(name)) {
    await drawPage(basename(name).replace(/\.\w+$/, ""), readFileSync(name), 2);
    continue;
  }
  const desk = await openDesktop({ scene: name });
  for (const { id, scaleFactor } of desk.port.displays()) {
    const shot = await desk.port.picture(id);
    if (shot) await drawPage(`${name}-${id}`, writePng(shot), scaleFactor);
  }
  await desk.close();
}
process.exit(0);

async function drawPage(name: string, png: Uint8Array, displayScale: number): Promise<void> {
  const picture = readPicture(png);
  if (!picture) throw new Error(`${name} is no picture.`);
  const slices: number[] = [];
  let started: number | null = null;
  const page = await readPage(png, displayScale, {
    now: () => {
      const now = performance.now();
      started ??= now;
      return now;
    },
    later(operation) {
      if (started !== null) slices.push(performance.now() - started);
      started = null;
      setImmediate(operation);
    },
  });
  const [took, longest] = [slices.reduce((sum, ms) => sum + ms), Math.max(...slices)];
  console.log(
    `${name}: ${Math.round(took)} ms in ${slices.length} slices, the longest ${longest.toFixed(1)} ms`,
  );

  const { cols, cellPx } = page;
  for (let i = 0; i < page.cells.length; i++)
    if (page.cells[i])
      fill(
        picture,
        { x: (i % cols) * cellPx, y: Math.floor(i / cols) * cellPx, w: cellPx, h: cellPx },
        GREY,
        0.12,
      );
  for (const box of freeRegions(page)) {
    fill(picture, box, GREEN, 0.12);
    outline(picture, box, GREEN);
  }
  for (const box of page.words ?? []) outline(picture, box, BLUE);
  const lines = [
    [page.edges, RED],
    [page.vedges, ORANGE],
    [page.cedges, VIOLET],
  ] as const;
  for (const [boxes, colour] of lines)
    for (const box of boxes ?? [])
      fill(picture, { ...box, w: Math.max(2, box.w), h: Math.max(2, box.h) }, colour, 0.8);
  writeFileSync(join(folder, `page-${name}.png`), writePng(picture));
}
