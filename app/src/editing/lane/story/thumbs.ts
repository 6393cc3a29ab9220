/**
 * NAME     thumbs: the storyboard's pictures, cut from the sheets that were drawn on this computer
 * PURPOSE  They are the user's own frames. Only the storyboard of the same film ever reads them.
 */
import { chmod, mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { StorySheet } from "#main/editing/story/story-sheet.ts";
import type { Refused } from "#main/jobs/runner/types.ts";
import { createLog } from "#main/shared/log.ts";
import { isCount, isNumber, isPositiveCount, isRecord, parseRecord } from "#main/shared/values.ts";
import type { Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { storyOf } from "./pile.ts";

const log = createLog("editing");

const SHEET_ID = /^[A-Za-z\d.-]{1,32}$/;
const ALL_DOTS = /^\.+$/;
const MAX_SHOTS = 80;
const MAX_SHEETS = 12;

/** Each film has its own. Another film of the same clips shares what was read of them, and its sheets have the same ids. */
function sheetsFolder(lane: Lane, run: EditRun): string | null {
  const { storyId, id = "" } = storyOf(lane, run) ?? {};
  return storyId && lane.deps.story ? join(lane.deps.story.storyDir(storyId), "sheets", id) : null;
}

const isSheetId = (id: unknown): id is string =>
  typeof id === "string" && SHEET_ID.test(id) && !ALL_DOTS.test(id);

/** A sheet that can't be kept only costs the storyboard its pictures. */
export async function keepSheet(
  lane: Lane,
  run: EditRun,
  id: string,
  { fact, layout }: StorySheet,
): Promise<void> {
  const folder = sheetsFolder(lane, run);
  if (!folder || !isSheetId(id)) return;
  const { width, height } = fact;
  const files = [
    [`${id}.jpg`, Buffer.from(fact.b64, "base64")],
    [`${id}.json`, JSON.stringify({ layout, width, height })],
  ] as const;
  try {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    for (const [name, data] of files) {
      await writeFile(join(folder, name), data, { mode: 0o600 });
      await chmod(join(folder, name), 0o600); // one that was there keeps its own mode
    }
  } catch (error) {
    log.warn("a storyboard's pictures were not kept:", error);
  }
}

interface Sheet {
  /** A data URL. */
  src: string;
  layout: Layout;
  width: number | null;
  height: number | null;
}
interface Layout {
  columns: number;
  tile: [width: number, height: number];
  gutter: number;
  order: unknown[];
}
type Box = [x: number, y: number, width: number, height: number];

export async function storyThumbs(
  lane: Lane,
  runId: string,
  shots: readonly unknown[],
): Promise<
  | {
      ok: true;
      sheets: Record<string, Sheet>;
      tiles: Record<string, { sheet: string; box: Box }>;
    }
  | Refused
> {
  const run = lane.runs.get(runId);
  const folder = run && sheetsFolder(lane, run);
  if (!run?.board || !folder) return { ok: false, error: "no-storyboard" };
  const { thumbs = {} } = run.board;
  const sheets = new Map<string, Sheet | null>();
  const tiles = new Map<string, { sheet: string; box: Box }>();
  for (const shot of shots.filter((id) => typeof id === "string").slice(0, MAX_SHOTS)) {
    const [id, tile] = (Object.hasOwn(thumbs, shot) && thumbs[shot]) || [];
    if (!isSheetId(id)) continue;
    if (!sheets.has(id)) {
      if (sheets.size >= MAX_SHEETS) continue;
      sheets.set(id, await readSheet(folder, id));
    }
    const box = boxOf(sheets.get(id)?.layout, tile);
    if (box) tiles.set(shot, { sheet: id, box });
  }
  return {
    ok: true,
    sheets: Object.fromEntries([...sheets].flatMap(([id, sheet]) => (sheet ? [[id, sheet]] : []))),
    tiles: Object.fromEntries(tiles),
  };
}

async function readSheet(folder: string, id: string): Promise<Sheet | null> {
  try {
    const kept = parseRecord(await readFile(join(folder, `${id}.json`), "utf8"));
    const layout = layoutOf(kept?.["layout"]);
    if (!kept || !layout) return null;
    const picture = await readFile(join(folder, `${id}.jpg`), "base64");
    const { width, height } = kept;
    return {
      src: `data:image/jpeg;base64,${picture}`,
      layout,
      width: isNumber(width) ? width : null,
      height: isNumber(height) ? height : null,
    };
  } catch {
    return null;
  }
}

function layoutOf(given: unknown): Layout | null {
  const { columns, tile, gutter, order } = isRecord(given) ? given : {};
  const [width, height] = Array.isArray(tile) ? tile : [];
  if (!isPositiveCount(columns) || !isPositiveCount(width) || !isPositiveCount(height)) return null;
  if (!isCount(gutter) || !Array.isArray(order)) return null;
  return { columns, tile: [width, height], gutter, order };
}

/** In the sheet's pixels. */
function boxOf(layout: Layout | undefined, id: unknown): Box | null {
  const at = layout?.order.indexOf(id) ?? -1;
  if (!layout || at < 0) return null;
  const { columns, tile, gutter } = layout;
  const [width, height] = tile;
  const x = gutter + (at % columns) * (width + gutter);
  const y = gutter + Math.floor(at / columns) * (height + gutter);
  return [x, y, width, height];
}
