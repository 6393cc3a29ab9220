/**
 * NAME     sheets: draws one contact sheet for each clip that the engine looks at
 * PURPOSE  The engine gets pictures and ids. Where each picture lies stays here, for the chooser.
 * SCOPE    createBrollNeeds, once. Its sheets are kept in memory only.
 */
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { round3 } from "#page/lib/common/numbers.ts";
import { buildContactSheet, type FrameDeps, SHEET_MAX_TILES } from "../frames/index.ts";
import { VIDEO_EXT } from "../locate/library.ts";
import { isPlainPath } from "./roots.ts";

const SHEET_TILES = 12;
/** The engine holds the same bound. */
const SHEET_BYTES = 90_000;
const KEPT_JOBS = 4;
/** Sheets kept for one job. */
const KEPT_SHEETS = 32;
const CLIP_ID = /^b\d{1,4}$/;

interface Tile {
  id: string;
  /** Seconds of the clip. */
  at_s: number;
}

/** One clip, as the engine sees it. */
export interface BrollSheetFact {
  v: 1;
  kind: "broll-sheet";
  clip: string;
  mime: "image/jpeg";
  b64: string;
  bytes: number;
  width: number;
  height: number;
  tiles: Tile[];
}

export interface Thumb {
  /** A data URL. */
  src: string;
  sheet: { width: number; height: number };
  crop: { left: number; top: number; width: number; height: number };
}

interface KeptSheet extends Pick<Thumb, "src" | "sheet"> {
  pictures: { at_s: number; crop: Thumb["crop"] }[];
}

export interface ClipNeed {
  clip: string;
  file: string;
}

export interface BrollNeeds {
  drawSheet: (
    need: UnknownRecord,
    context: { jobId: string; signal: AbortSignal },
  ) => Promise<BrollSheetFact>;
  /** The picture nearest to a moment of the clip. */
  thumb: (jobId: string, clip: string, at_s: number) => Thumb | null;
  forget: (jobId: string) => void;
}

/** Each tile lies in the middle of its share of the clip. A clip's first and last frames are often black. */
export function planLibrarySheet(duration_s: number): Tile[] {
  if (!(duration_s > 0)) return [];
  const count = Math.max(1, Math.min(SHEET_TILES, SHEET_MAX_TILES, Math.ceil(duration_s)));
  return Array.from({ length: count }, (_, at) => ({
    id: `T${at + 1}`,
    at_s: round3(((at + 0.5) * duration_s) / count),
  }));
}

export function readClipNeed({ clip, file }: UnknownRecord): ClipNeed | null {
  const isClip = typeof clip === "string" && CLIP_ID.test(clip);
  return isClip && isPlainPath(file) && VIDEO_EXT.test(file) ? { clip, file } : null;
}

export function createBrollNeeds(deps: FrameDeps): BrollNeeds {
  /** By job and clip. The first of each map goes first. */
  const jobs = new Map<string, Map<string, KeptSheet>>();

  function keep(jobId: string, clip: string, sheet: KeptSheet): void {
    const sheets = jobs.get(jobId) ?? new Map<string, KeptSheet>();
    jobs.set(jobId, sheets);
    sheets.delete(clip);
    sheets.set(clip, sheet);
    dropOldest(sheets, KEPT_SHEETS);
    dropOldest(jobs, KEPT_JOBS);
  }

  return {
    async drawSheet(need, { jobId, signal }) {
      const asked = readClipNeed(need);
      if (!asked) throw new Error("the engine asked for a sheet of something that is not a clip");
      const { clip, file } = asked;
      const { duration_s, fps, width, height } = need;
      const tiles = planLibrarySheet(isNumber(duration_s) ? duration_s : 0);
      const wanted = Array.isArray(need["tiles"]) ? need["tiles"] : [];
      const isPlanned =
        wanted.length === tiles.length &&
        tiles.every(({ id }, at) => isRecord(wanted[at]) && wanted[at]["id"] === id);
      if (!isPlanned) throw new Error("the engine asked for other tiles than this clip has");
      const sheet = await buildContactSheet(
        file,
        tiles.map(({ id, at_s }) => ({ id, t: at_s })),
        deps,
        { fps, width: Number(width), height: Number(height), maxBytes: SHEET_BYTES, signal },
      );
      if (!sheet.ok) throw new Error(`the clip's pictures could not be read: ${sheet.why}`);
      const b64 = sheet.jpeg.toString("base64");
      const size = { width: sheet.width, height: sheet.height };
      keep(jobId, clip, {
        src: `data:image/jpeg;base64,${b64}`,
        sheet: size,
        pictures: sheet.tiles.flatMap(({ error, box: [left, top, across, down] }, at) =>
          error === undefined
            ? [{ at_s: tiles[at]?.at_s ?? 0, crop: { left, top, width: across, height: down } }]
            : [],
        ),
      });
      return {
        v: 1,
        kind: "broll-sheet",
        clip,
        mime: "image/jpeg",
        b64,
        bytes: sheet.bytes,
        ...size,
        tiles,
      };
    },
    thumb(jobId, clip, at_s) {
      const kept = jobs.get(jobId)?.get(clip);
      const [nearest] = (kept?.pictures ?? []).toSorted(
        (a, b) => Math.abs(a.at_s - at_s) - Math.abs(b.at_s - at_s),
      );
      return kept && nearest ? { src: kept.src, sheet: kept.sheet, crop: nearest.crop } : null;
    },
    forget: (jobId) => void jobs.delete(jobId),
  };
}

function dropOldest<Value>(map: Map<string, Value>, max: number): void {
  for (const key of map.keys()) {
    if (map.size <= max) return;
    map.delete(key);
  }
}
