/**
 * NAME     xmeml: what a sequence that Premiere Pro exported shows of its own features
 * PURPOSE  A feature counts as run only when the sequence differs from the one before.
 * SCOPE    summarizeXmeml, diffXmeml, xmemlExported. Pure: the text is scanned, never evaluated.
 */
import { basename, dirname, isAbsolute, normalize } from "node:path/posix";
import { type Judged, MTIME_SLACK_MS, type Verdict } from "#main/editing/postconditions.ts";
import { decodeReferences } from "#main/shared/xml-references.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { OwnEffect } from "../features.ts";

/**
 * Bytes of UTF-8, and a text of exactly this size still passes. The readback compares the file's
 * size with it before reading.
 */
export const MAX_BYTES = 8 * 1024 * 1024;
const MAX_EFFECT_NAME = 120;
/** A sequence's name stands before its media, though other elements may come first. */
const HEAD = 4000;
/** A clip is called by its file. */
const MEDIA_FILE = /\.[a-z\d]{2,5}$/i;

export interface SequenceSummary {
  /** Of the first sequence, as are the clips. */
  sequence: string;
  clips: number;
  /** How many filters carry each effect. */
  filters: ReadonlyMap<string, number>;
  /**
   * Counted over the whole text, unlike the clips: elements whose names begin with caption or
   * subtitle, plus names that mention either and don't end like a media file.
   */
  captions: number;
  /** Keyframes that move the picture. */
  motionKeys: number;
}

const countOf = (text: string, pattern: RegExp): number =>
  Array.from(text.matchAll(pattern)).length;

/**
 * Null means there is nothing to judge: no string, too large, no xmeml element, or no sequence
 * with a name. The callers turn that into "no-readback" or "not-xmeml".
 */
export function summarizeXmeml(xml: unknown): SequenceSummary | null {
  if (typeof xml !== "string" || Buffer.byteLength(xml) > MAX_BYTES) return null;
  if (!/<xmeml[\s>]/.test(xml)) return null;
  const sequence = sequenceName(xml);
  if (sequence === null) return null;
  return {
    sequence,
    clips: videoClipItems(xml),
    filters: filtersIn(xml),
    captions:
      countOf(xml, /<(?:caption|subtitle)[^\s/>]*[\s/>]/gi) +
      Array.from(xml.matchAll(/<name>([^<]*)<\/name>/g)).filter(
        ([, name = ""]) => /caption|subtitle/i.test(name) && !MEDIA_FILE.test(name),
      ).length,
    motionKeys: countOf(
      xml,
      /<parameterid>(?:center|scale|position)<\/parameterid>(?=[\s\S]{0,400}?<keyframe[\s>])/g,
    ),
  };
}

/**
 * Takes the first opening tag that has a name before its media. Cutting the head at the media
 * keeps a clip's name from passing for the sequence's, and a self-closing tag is skipped because
 * the name after it belongs to something else. An empty name is still an answer, not null.
 */
function sequenceName(xml: string): string | null {
  for (const { 0: tag, index } of xml.matchAll(/<sequence(?:\s[^>]*)?>/g)) {
    const from = index + tag.length;
    const head = xml.slice(from, from + HEAD).split(/<media[\s>]|<\/sequence>/)[0] ?? "";
    const name = /<name>([^<]*)<\/name>/.exec(head)?.[1];
    if (!tag.endsWith("/>") && name !== undefined) return decodeReferences(name, "").trim();
  }
  return null;
}

/**
 * Two global patterns pass one position back and forth: filter finds an opening, effect searches
 * on from there, and filter resumes behind the effect. The text is thus walked once, front to
 * back.
 */
function filtersIn(xml: string): Map<string, number> {
  const filters = new Map<string, number>();
  const [filter, effect] = [/<filter[\s>]/g, /<effect(?:\s[^>]*)?>\s*<name>([^<]*)<\/name>/g];
  while (filter.test(xml)) {
    effect.lastIndex = filter.lastIndex;
    const found = effect.exec(xml);
    // Leaving here is needed: a failed exec resets lastIndex to 0, and copying that into filter
    // would start the walk over without end.
    if (!found) break;
    filter.lastIndex = effect.lastIndex;
    const name = decodeReferences(found[1] ?? "", "")
      .trim()
      .slice(0, MAX_EFFECT_NAME);
    if (name) filters.set(name, (filters.get(name) ?? 0) + 1);
  }
  return filters;
}

const CLIP_PATH = "sequence media video track clipitem";
/**
 * The bare "<" must come last, since it also matches the start of the other three.
 */
const MARKUP = [
  ["<!--", "-->"],
  ["<![CDATA[", "]]>"],
  ["<?", "?>"],
  ["<", ">"],
] as const;

/** Counts the video clips of the first sequence. A clip's own file has video of its own, which is none. */
export function videoClipItems(xml: string): number {
  const open: string[] = [];
  let sequences = 0;
  let clips = 0;
  let at = xml.indexOf("<");
  while (at >= 0) {
    const [start, end] = MARKUP.find(([opening]) => xml.startsWith(opening, at)) ?? ["<", ">"];
    // Searching behind the opening keeps its own characters from counting as the end. Tags inside
    // a comment or CDATA are passed over whole.
    const until = xml.indexOf(end, at + start.length);
    if (until < 0) break;
    const tag = start === "<" ? /^(\/?)([A-Za-z][\w.:-]*)/.exec(xml.slice(at + 1, until)) : null;
    // Moves on before any continue below, so each round makes progress.
    at = xml.indexOf("<", until + 1);
    const [, close, name = ""] = tag ?? [];
    if (!tag || xml[until - 1] === "/") continue;
    if (close) {
      // Also drops whatever was opened inside and never closed. A closing tag without an opening
      // one changes nothing.
      const from = open.lastIndexOf(name);
      if (from >= 0) open.length = from;
      continue;
    }
    // A sequence nested in a clip is not a new one, so its clips count towards the first.
    if (name === "sequence" && !open.includes("sequence")) sequences += 1;
    if (sequences > 1) break;
    open.push(name);
    // The last five open elements must match exactly. A clip in an audio track ends in "sequence
    // media audio track clipitem" and is left out.
    if (name === "clipitem" && open.slice(-5).join(" ") === CLIP_PATH) clips += 1;
  }
  return clips;
}

type Pair = readonly [before: number | string, after: number | string];
type Change = (
  before: SequenceSummary,
  after: SequenceSummary,
) => { isThere: boolean; detail: Readonly<Record<string, Pair>> };

/**
 * Adds up the filters whose name contains the effect. Only the name is lowercased, so the effect
 * must be given in lower case.
 */
function named({ filters }: SequenceSummary, effect: string): number {
  let count = 0;
  for (const [name, times] of filters) if (name.toLowerCase().includes(effect)) count += times;
  return count;
}
/**
 * Only a strict increase counts: from 1 to 2 is there, from 2 to 2 or to 1 is not.
 */
const grows =
  (key: string, of: (summary: SequenceSummary) => number): Change =>
  (before, after) => ({
    isThere: of(after) > of(before),
    detail: { [key]: [of(before), of(after)] },
  });

/**
 * Reframe needs two signs together, another sequence name and more motion keyframes or Auto
 * Reframe filters, so a mere rename doesn't pass.
 */
export const EFFECTS: ReadonlyMap<unknown, Change> = new Map<OwnEffect, Change>([
  ["captions", grows("captions", ({ captions }) => captions)],
  ["cuts", grows("clips", ({ clips }) => clips)],
  ["audio-enhance", grows("effect", (summary) => named(summary, "enhance speech"))],
  ["lumetri", grows("effect", (summary) => named(summary, "lumetri"))],
  [
    "reframe",
    (before, after) => ({
      isThere:
        before.sequence !== after.sequence &&
        (named(after, "auto reframe") > named(before, "auto reframe") ||
          after.motionKeys > before.motionKeys),
      detail: {
        sequence: [before.sequence, after.sequence],
        motion_keys: [before.motionKeys, after.motionKeys],
      },
    }),
  ],
]);

/** Whether one of Premiere Pro's own features landed, by the sequence before and after it. */
export function diffXmeml(effect: unknown, beforeXml: unknown, afterXml: unknown): Judged {
  // Looked up before either text is scanned, so an unknown effect is reported even when the texts
  // are unusable too.
  const change = EFFECTS.get(effect);
  const failed = (why: string): Judged => ({ verdict: "failed", why, evidence: {} });
  if (!change) return failed("unknown-effect");
  const [before, after] = [summarizeXmeml(beforeXml), summarizeXmeml(afterXml)];
  if (!before || !after) return failed("no-readback");
  const { isThere, detail } = change(before, after);
  return {
    verdict: isThere ? "verified" : "unverified",
    why: isThere ? null : "no-change-in-readback",
    evidence: { effect, ...detail },
  };
}

/** Whether an export of a sequence landed, judged by the file. */
export function xmemlExported(given: unknown): Judged {
  const read: UnknownRecord = isRecord(given) ? given : {};
  const { file, dir, since, mtimeMs, text } = read;
  const answer = (verdict: Verdict, why: string | null, evidence: UnknownRecord = {}): Judged => ({
    verdict,
    why,
    evidence,
  });
  // The file must lie directly in the folder. The added slash makes "/out" and "/out/" equal,
  // while "/out/deeper" differs.
  const isThere =
    typeof file === "string" &&
    typeof dir === "string" &&
    isAbsolute(file) &&
    isAbsolute(dir) &&
    normalize(`${dirname(file)}/`) === normalize(`${dir}/`);
  if (!isThere) return answer("unverified", "no-file");
  // Without a modification time the file counts as stale, but without a start time its age isn't
  // checked.
  if (!isNumber(mtimeMs) || (isNumber(since) && mtimeMs < since - MTIME_SLACK_MS)) {
    return answer("unverified", "stale");
  }
  if (!summarizeXmeml(text)) return answer("failed", "not-xmeml");
  return answer("verified", null, { file_name: basename(file) });
}
