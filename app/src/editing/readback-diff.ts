/**
 * NAME     readback-diff: whether one of Final Cut Pro's own features has landed in a timeline
 * PURPOSE  Only the timeline before and after the run tells. What the run says of itself never counts.
 * SCOPE    readbackDiff, and the summary that it compares. Pure: the text is scanned, never evaluated.
 * NOTES    It asks only whether there is more than before. What a run removed is not looked at.
 */
import { sha256 } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

/** Of UTF-8. The video engine takes no longer timeline either. */
export const MAX_BYTES = 8 * 1024 * 1024;
const MAX_FILTER_NAME = 120;

export interface ReadbackSummary {
  clips: number;
  captions: number;
  audio_adjust: number;
  masks: number;
  /** How many video filters carry each name. */
  filters: ReadonlyMap<string, number>;
  /** A digest of every transform, fit and crop. */
  transforms: string;
}

/** The opening tags of these elements, also at the start of a longer hyphenated name. */
const tagsOf = (xml: string, names: string): string[] =>
  Array.from(xml.matchAll(new RegExp(`<(?:${names})(?!\\w)[^>]*>?`, "g")), ([tag]) => tag);

const attribute = (tag: string, name: string): string | null =>
  new RegExp(`\\s${name}="([^"]*)"`).exec(tag)?.[1] ?? null;

export function summarize(xml: unknown): ReadbackSummary | null {
  if (typeof xml !== "string" || Buffer.byteLength(xml) > MAX_BYTES) return null;
  if (!/<fcpxml(?!\w)/.test(xml)) return null;
  const effects = new Map(
    tagsOf(xml, "effect").map((tag) => [attribute(tag, "id"), attribute(tag, "name") ?? ""]),
  );
  const filters = new Map<string, number>();
  for (const tag of tagsOf(xml, "filter-video")) {
    const ref = attribute(tag, "ref");
    const name = attribute(tag, "name") || (ref === null ? "" : (effects.get(ref) ?? ""));
    const short = cutText(name, MAX_FILTER_NAME);
    if (short) filters.set(short, (filters.get(short) ?? 0) + 1);
  }
  const audio =
    "adjust-voiceIsolation|adjust-noiseReduction|adjust-humReduction|adjust-EQ|adjust-matchEQ|adjust-loudness";
  const transforms = tagsOf(xml, "adjust-transform|adjust-conform|adjust-crop").join("\n");
  return {
    clips: tagsOf(xml, "asset-clip|clip|ref-clip|sync-clip|mc-clip").length,
    captions: tagsOf(xml, "caption").length,
    audio_adjust: tagsOf(xml, audio).length,
    masks: tagsOf(xml, "filter-video-mask").length + named(filters, /mask/i),
    filters,
    transforms: sha256(transforms).slice(0, 16),
  };
}

const named = (filters: ReadbackSummary["filters"], pattern: RegExp): number =>
  [...filters].reduce((sum, [name, count]) => (pattern.test(name) ? sum + count : sum), 0);

type Detail = (summary: ReadbackSummary) => number | string;
/** What each effect changes, under its name in the evidence. */
export const EFFECTS: ReadonlyMap<unknown, readonly [detail: string, of: Detail]> = new Map<
  unknown,
  readonly [string, Detail]
>([
  ["captions", ["captions", ({ captions }) => captions]],
  ["cuts", ["clips", ({ clips }) => clips]],
  ["audio-enhance", ["audio_adjust", ({ audio_adjust }) => audio_adjust]],
  ["mask", ["masks", ({ masks }) => masks]],
  ["light-color", ["effect", ({ filters }) => named(filters, /enhance light/i)]],
  ["match-color", ["effect", ({ filters }) => named(filters, /match colou?r|shot match/i)]],
  ["reframe", ["transforms", ({ transforms }) => transforms]],
]);

export interface DiffVerdict {
  status: "verified" | "unverified" | "failed";
  why?: "no-change-in-readback" | "unknown-effect" | "no-readback";
  evidence?: Record<string, unknown>;
}

export function readbackDiff(effect: unknown, beforeXml: unknown, afterXml: unknown): DiffVerdict {
  const [detail, read] = EFFECTS.get(effect) ?? [];
  if (!detail || !read) return { status: "failed", why: "unknown-effect" };
  const [before, after] = [summarize(beforeXml), summarize(afterXml)];
  if (!before || !after) return { status: "failed", why: "no-readback" };
  const [was, is] = [read(before), read(after)];
  const hasChanged = typeof is === "number" && typeof was === "number" ? is > was : is !== was;
  const evidence = { effect, [detail]: [was, is] };
  return hasChanged
    ? { status: "verified", evidence }
    : { status: "unverified", why: "no-change-in-readback", evidence };
}
