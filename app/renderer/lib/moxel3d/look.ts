/**
 * NAME     look: decides whether a page draws Moxel in 3D or in 2D
 * PURPOSE  3D is the default, and gives way to 2D where this computer cannot draw it well.
 * SCOPE    Exports MoxelLook. A fallback lasts for the life of the page and never changes the setting.
 */
import type { MoxelLook as Look } from "#bridge/types/settings.ts";
import { attempt } from "../common/attempt.ts";

const LOOKS: readonly Look[] = Object.freeze(["3d", "2d"]);
const DEFAULT: Look = "3d";

const BUDGET = Object.freeze({
  /** The highest 95th percentile of a frame's CPU cost. */
  p95Ms: 4,
  /** The number of frames that are judged. */
  frames: 120,
  pct: 0.95,
  /** A frame that comes later than this after the one before is slow. */
  slowGapMs: 50,
  /** The highest share of slow frames. */
  slowShare: 0.5,
  /** This many failed frames within `windowMs` are too many. */
  errors: 3,
  windowMs: 60_000,
});

/** The names of renderers that draw in software. */
const SOFTWARE = /swiftshader|llvmpipe|softpipe|software|basic render/i;

export interface LookFacts {
  setting?: unknown;
  webgl?: boolean;
  gpu?: string;
  /** Why 3D failed earlier on this page. */
  failed?: string | null;
}

export interface LookVerdict {
  look: Look;
  reason: "setting" | `failed:${string}` | "no-webgl" | "software" | "ok";
}

export type BudgetVerdict = "slow" | "errors";
export type BudgetOptions = Partial<Record<keyof typeof BUDGET, number>> & { now?: () => number };
export type FrameBudget = ReturnType<typeof createBudget>;

function normalize(value: unknown): Look {
  return LOOKS.find((look) => look === value) ?? DEFAULT;
}

/** Reads the look from the query of the overlay's address. A missing one means 2D. */
function fromQuery(search: string): Look {
  return new URLSearchParams(search).get("moxelLook") === "3d" ? "3d" : "2d";
}

function choose({ setting, webgl, gpu = "", failed }: LookFacts): LookVerdict {
  if (normalize(setting) === "2d") return { look: "2d", reason: "setting" };
  if (failed) return { look: "2d", reason: `failed:${failed}` };
  if (webgl === false) return { look: "2d", reason: "no-webgl" };
  if (SOFTWARE.test(gpu)) return { look: "2d", reason: "software" };
  return { look: "3d", reason: "ok" };
}

/** Every GPU context of the character is made with these, so that the probe stands for them all. */
export const CONTEXT_OPTIONS: Readonly<WebGLContextAttributes> = Object.freeze({
  failIfMajorPerformanceCaveat: true,
  powerPreference: "low-power",
});

/** Tries to make a GPU context, and releases it at once. */
function probe(doc: Document): { webgl: boolean; gpu: string } {
  const context = attempt(() => {
    const canvas = doc.createElement("canvas");
    canvas.width = canvas.height = 4;
    return canvas.getContext("webgl2", CONTEXT_OPTIONS);
  });
  if (!context) return { webgl: false, gpu: "" };
  const gpu = gpuName(context);
  releaseContext(context);
  return { webgl: true, gpu };
}

/** Returns the renderer's name, or an empty text if it cannot be read. */
export function gpuName(context: WebGL2RenderingContext): string {
  const read = () => {
    const info = context.getExtension("WEBGL_debug_renderer_info");
    return context.getParameter(info ? info.UNMASKED_RENDERER_WEBGL : context.RENDERER);
  };
  return String(attempt(read) ?? "");
}

export function releaseContext(context: WebGL2RenderingContext): void {
  attempt(() => context.getExtension("WEBGL_lose_context")?.loseContext());
}

/** Judges the frames that a host draws. It gives a verdict once, and the host then goes 2D. */
function createBudget({ now = Date.now, ...limits }: BudgetOptions = {}) {
  const { p95Ms, frames, pct, slowGapMs, slowShare, errors, windowMs } = { ...BUDGET, ...limits };
  const costs = new Float64Array(frames);
  const slow = new Uint8Array(frames);
  let noted = 0;
  let failures: number[] = [];
  let tripped: BudgetVerdict | null = null;

  const trip = (verdict: BudgetVerdict) => (tripped = verdict);
  const measure = () => {
    const k = Math.min(noted, frames);
    const sorted = costs.slice(0, k).toSorted();
    const late = slow.subarray(0, k).reduce((sum, flag) => sum + flag, 0);
    return {
      p95Ms: sorted[Math.min(k - 1, Math.floor(k * pct))] ?? 0,
      slowShare: k > 0 ? late / k : 0,
    };
  };

  return {
    /** Notes a drawn frame. `gapMs` is 0 for the first frame of a run, so that pauses never count. */
    note(costMs: number, gapMs: number): BudgetVerdict | null {
      if (tripped) return null;
      const at = noted++ % frames;
      costs[at] = Number.isFinite(costMs) ? Math.max(0, costMs) : 0;
      slow[at] = gapMs > slowGapMs && Number.isFinite(gapMs) ? 1 : 0;
      if (noted < frames) return null;
      const window = measure();
      return window.p95Ms > p95Ms || window.slowShare > slowShare ? trip("slow") : null;
    },
    /** Notes a failed frame. */
    error(): BudgetVerdict | null {
      if (tripped) return null;
      const t = now();
      failures = [...failures, t].filter((at) => t - at < windowMs);
      return failures.length >= errors ? trip("errors") : null;
    },
    stats: () => ({ frames: noted, ...measure(), tripped }),
  };
}

export const MoxelLook = Object.freeze({
  LOOKS,
  DEFAULT,
  BUDGET,
  SOFTWARE,
  normalize,
  fromQuery,
  choose,
  probe,
  createBudget,
});
