/**
 * NAME     sheet-plan: chooses the frames for a movie's contact sheets
 * PURPOSE  The model judges each cut by the frames on both sides of it, so these always stand on one sheet.
 * SCOPE    planSheetFrames. Pure.
 */
import { NO_RATE, type Refused } from "./decode-run.ts";
import { SHEET_MAX_TILES } from "./sheet-layout.ts";
import { type FrameRateOptions, frameCountOf, frameDurationOf, steadyFrames } from "./timing.ts";

export interface PlanTile {
  frame: number;
  role: "overview" | "before-cut" | "after-cut";
  /** Only beside a cut: its first frame. */
  cut?: number;
}

export interface SheetPlan {
  ok: true;
  /** Overview frames a second. */
  rate: number;
  /** The rate was lowered to fit. */
  thinned: boolean;
  sheets: PlanTile[][];
}

/** `rate` counts the overview frames a second, so give the frame rate as `frameDuration`. */
export interface SheetPlanOptions extends FrameRateOptions {
  durationFrames?: number;
  duration_s?: number;
  cuts?: readonly number[];
  /** Frames either side of a cut, at most 4. */
  burst?: number;
  maxTiles?: number;
  maxSheets?: number;
}

const OVERVIEW_RATE = 1;
const BURST = 1;
const MAX_BURST = 4;
const SHEETS = 8;
const MAX_SHEETS = 64;
const MIN_RATE = 0.0001;

export function planSheetFrames(
  options: SheetPlanOptions,
): SheetPlan | (Refused & { cuts?: number }) {
  const fd = frameDurationOf(options);
  if (!fd) return NO_RATE;
  const total = frameCountOf(options, fd);
  if (total < 1) return { ok: false, why: "the length is unknown" };

  const maxTiles = held(options.maxTiles, {
    fallback: SHEET_MAX_TILES,
    low: 2,
    high: SHEET_MAX_TILES,
  });
  const maxSheets = held(options.maxSheets, { fallback: SHEETS, low: 1, high: MAX_SHEETS });
  const burst = held(options.burst, { fallback: BURST, low: 0, high: MAX_BURST });
  const isCut = (cut: number) => Number.isSafeInteger(cut) && cut > 0 && cut < total;
  const cuts = [...new Set(options.cuts?.filter(isCut))].toSorted((a, b) => a - b);
  const groups = burstGroups(cuts, burst, total);
  const tooMany = {
    ok: false,
    why: "too many cuts for the sheets allowed",
    cuts: cuts.length,
  } as const;
  const tiles = groups.flat().length;
  if (groups.some((group) => group.length > maxTiles) || tiles > maxTiles * maxSheets)
    return tooMany;

  const taken = new Set(groups.flat().map(({ frame }) => frame));
  const { rate: asked } = options;
  let rate = typeof asked === "number" && asked > 0 ? asked : OVERVIEW_RATE;
  let thinned = false;
  for (;;) {
    const overview = overviewFrames(fd.den / (rate * fd.num), total, taken);
    const sheets = pagesOf([...overview.map((tile) => [tile]), ...groups], maxTiles);
    if (sheets.length <= maxSheets) return { ok: true, rate, thinned, sheets };
    if (overview.length === 0 || rate < MIN_RATE) return tooMany;
    rate /= 2;
    thinned = true;
  }
}

function held(
  value: number | undefined,
  { fallback, low, high }: { fallback: number; low: number; high: number },
): number {
  const whole = value !== undefined && Number.isSafeInteger(value) ? value : fallback;
  return Math.min(high, Math.max(low, whole));
}

/** A frame that two close cuts share is shown once, with the first. */
function burstGroups(cuts: readonly number[], burst: number, total: number): PlanTile[][] {
  const taken = new Set<number>();
  const groups = cuts.map((cut) => {
    const frames = Array.from({ length: 2 * burst }, (_, i) => cut - burst + i);
    const own = frames.filter((frame) => frame >= 0 && frame < total && !taken.has(frame));
    for (const frame of own) taken.add(frame);
    return own.map((frame): PlanTile => {
      return { frame, role: frame < cut ? "before-cut" : "after-cut", cut };
    });
  });
  return groups.filter((group) => group.length > 0);
}

function overviewFrames(step: number, total: number, taken: ReadonlySet<number>): PlanTile[] {
  return [...steadyFrames(step, 0, total - 1)]
    .filter((frame) => !taken.has(frame))
    .map((frame) => ({ frame, role: "overview" }));
}

/** A cut's group is never split over two pages. */
function pagesOf(items: readonly PlanTile[][], maxTiles: number): PlanTile[][] {
  const pages: PlanTile[][] = [];
  for (const item of items.toSorted((a, b) => firstFrame(a) - firstFrame(b))) {
    const page = pages.at(-1);
    if (page && page.length + item.length <= maxTiles) page.push(...item);
    else pages.push([...item]);
  }
  return pages;
}

const firstFrame = ([first]: readonly PlanTile[]): number => first?.frame ?? 0;
