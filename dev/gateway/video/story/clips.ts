/**
 * NAME     clips: what a film's engine knows of each clip, and which moments of it are worth showing
 * PURPOSE  A clip that is dark, shaky or a copy is told by its measures. The engine never sees it.
 * SCOPE    clipOf a clip's facts, judge it by its summary, and eventsOf all clips by time
 */
import { type ClipSummary, unpackClipSummary } from "#main/editing/analysis/summary.ts";
import type { ClipFact } from "#main/shared/story-wire.ts";
import type { SkipReason } from "#main/shared/video-wire.ts";

export interface StoryClip {
  id: string;
  camera: string;
  file: string;
  duration: number;
  fps: [num: number, den: number] | null;
  width: number;
  height: number;
  tc: number;
  channels: number;
  rate: number;
  /** When it was filmed, in seconds since 1970 by its camera's clock. */
  at: number | null;
  /** The hour where it was filmed, and the day. */
  hour: number | null;
  day: string | null;
  model: string | null;
  encoding: string | null;
  /** Two files with one print are copies. */
  print: string | null;
  skip: SkipReason | null;
  /** Where someone speaks. */
  talk: Spans;
}

export type Spans = [from: number, to: number][];

/** A moment of a clip, in its own seconds. */
export interface Shot {
  id: string;
  clip: string;
  from: number;
  to: number;
  /** From 0 to 1. */
  score: number;
  /** How lively it is, from 0 to 1. */
  energy: number;
  /** What is said in it. */
  said?: string;
}

export function clipOf(fact: ClipFact): StoryClip {
  const { id, camera, file, duration_s, fps, width, height, time, key } = fact;
  const local = time?.local ?? time?.created_utc ?? null;
  const at = Date.parse(time?.created_utc ?? (time?.local ? `${time.local}Z` : ""));
  const isComplete = fps !== null && (width ?? 0) > 0 && (duration_s ?? 0) > 0;
  return {
    id,
    camera,
    file,
    duration: duration_s ?? 0,
    fps,
    width: width ?? 0,
    height: height ?? 0,
    tc: fact.tc_start_s,
    channels: fact.has_audio ? (fact.audio_channels ?? 2) : 0,
    rate: fact.audio_rate ?? 48_000,
    at: Number.isNaN(at) ? null : at / 1000,
    hour: local ? Number(/T(\d\d)/.exec(local)?.[1] ?? Number.NaN) : null,
    day: local?.slice(0, 10) ?? null,
    model: fact.model,
    encoding: fact.encoding,
    print: key && `${key.size}:${key.head}`,
    skip: fact.protected ? "protected" : isComplete ? null : "unreadable",
    talk: [],
  };
}

const WINDOW_S = 6;
const SHORTEST_S = 1;
const MAX_SHOTS = 4;
const DARK_LUMA = 32;
const SHAKY = { image: 0.25, gyro: 0.8 };
const BLURRY = 4;
const MOSTLY = 0.5;

const meanOf = (values: readonly number[]): number =>
  values.length === 0 ? 0 : values.reduce((sum, value) => sum + value, 0) / values.length;

/** Returns what is wrong with the clip, or its best moments. */
export function judge(
  { id, duration }: StoryClip,
  packed: ClipSummary | undefined,
): { skip: SkipReason } | { shots: Shot[]; talk: Spans } {
  const { q, s } = packed ? unpackClipSummary(packed) : {};
  if (!q) return { skip: "unreadable" };
  if (q.bright_median < DARK_LUMA || meanOf(q.black) > MOSTLY) return { skip: "dark" };
  if (meanOf(q.covered) > MOSTLY) return { skip: "obstruction" };
  if (meanOf(q.clipHi) > MOSTLY) return { skip: "clipped" };
  if (q.jitter_rms > SHAKY[q.jitter_from]) return { skip: "shaky" };
  if (q.sharp_median < BLURRY) return { skip: "blurry" };

  const [first, last] = [q.handling.head_s, duration - q.handling.tail_s];
  if (last - first < SHORTEST_S) return { skip: "too-short" };
  const count = Math.max(1, Math.floor((last - first) / WINDOW_S));
  const length = (last - first) / count;
  const shots = Array.from({ length: count }, (_, at): Shot => {
    const [from, to] = [first + at * length, first + (at + 1) * length];
    const during = (values: readonly number[], rate: number) =>
      meanOf(values.slice(Math.floor(from * rate), Math.max(1, Math.ceil(to * rate))));
    const subject = during(q.subject, q.rate);
    const detail = Math.min(1, Math.log10(1 + during(q.sharp, q.sharp_rate)) / 3);
    const light = 1 - Math.min(1, Math.abs(during(q.bright, q.sharp_rate) - 120) / 120);
    const steady = 1 / (1 + 8 * during(q.jitter, q.rate));
    const loud = s ? 1 + during(s.level, s.level_rate) / 60 : 0;
    const energy = Math.min(1, Math.max(0, subject * 2 + Math.max(0, loud) / 2));
    const score = (detail + light + steady + Math.min(1, subject * 4)) / 4;
    return { id: `${id}.${at + 1}`, clip: id, from, to, score, energy };
  });
  const best = shots.toSorted((a, b) => b.score - a.score).slice(0, MAX_SHOTS);
  const talk = s ? spokenSpans(s.speech, s.win_rate, duration) : [];
  return { shots: shots.filter((shot) => best.includes(shot)), talk };
}

const SPOKEN = 0.4;
const MAX_SPANS = 40;

/** Words that are less than a second apart belong together. */
function spokenSpans(speech: readonly number[], rate: number, duration: number): Spans {
  const spans: Spans = [];
  for (const [at, value] of speech.entries()) {
    const [from, to] = [at / rate, Math.min(duration, (at + 1) / rate)];
    const last = spans.at(-1);
    if (value < SPOKEN || to <= from) continue;
    if (last && from - last[1] <= 1) last[1] = to;
    else spans.push([from, to]);
  }
  return spans.slice(0, MAX_SPANS);
}

export interface StoryEvent {
  id: string;
  title: string;
  clips: string[];
}

/** A longer break begins a new event. */
const BREAK_S = 10 * 60;
const MAX_EVENTS = 12;

/** All clips, in the order in which they were filmed. `clocks` has what each camera's clock is ahead. */
export function eventsOf(
  clips: readonly StoryClip[],
  clocks: Readonly<Record<string, number>>,
): StoryEvent[] {
  let known = 0;
  const placed = clips
    .map((clip) => {
      // A clip without a time stays with the one before it in the pile.
      const at = clip.at === null ? known : clip.at - (clocks[clip.camera] ?? 0);
      known = at + clip.duration;
      return { clip, at, end: known };
    })
    .toSorted((a, b) => a.at - b.at || a.clip.id.localeCompare(b.clip.id));
  let end = -Infinity;
  const breaks = placed.map(({ at, end: next }) => {
    const gap = at - end;
    end = Math.max(end, next);
    return gap;
  });
  const longest = breaks.slice(1).toSorted((a, b) => b - a);
  const least = Math.max(BREAK_S, (longest[MAX_EVENTS - 1] ?? 0) + 1);
  const groups: StoryClip[][] = [];
  for (const [index, { clip }] of placed.entries()) {
    if (index === 0 || (breaks[index] ?? 0) >= least) groups.push([]);
    groups.at(-1)?.push(clip);
  }
  const days = new Set(clips.map(({ day }) => day).filter(Boolean)).size;
  const names = groups.map(([clip]) => nameOf(clip, days > 1));
  return groups.map((group, at) => {
    const name = names[at] ?? null;
    const isOnly = names.indexOf(name) === names.lastIndexOf(name);
    const title = name && isOnly ? name : `${name ? `${name}, part` : "Part"} ${at + 1}`;
    return { id: `e${at + 1}`, title, clips: group.map(({ id }) => id) };
  });
}

function nameOf(clip: StoryClip | undefined, hasDay: boolean): string | null {
  const { hour, day } = clip ?? {};
  if (hour === null || hour === undefined || Number.isNaN(hour)) return null;
  const time =
    hour < 5 || hour >= 21 ? "Night" : hour < 12 ? "Morning" : hour < 17 ? "Afternoon" : "Evening";
  if (!hasDay || !day) return time;
  const date = new Date(`${day}T00:00Z`);
  const weekday = date.toLocaleDateString("en-GB", { weekday: "long", timeZone: "UTC" });
  return `${weekday} ${time.toLowerCase()}`;
}
