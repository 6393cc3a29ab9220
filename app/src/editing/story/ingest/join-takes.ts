/**
 * NAME     join-takes: finds the files that one long recording was cut into
 * PURPOSE  Cameras start a new file every few gigabytes. Only files that surely follow each other are joined.
 * SCOPE    Pure
 */
import { filenameClock } from "../../media/probe-clip/index.ts";
import { groupBy } from "./group-by.ts";

export interface TimedClip {
  name: string;
  dir: string;
  duration_s: number | null;
  created_utc: string | null;
}

export interface CounterTakes {
  /** Indices of the clips, two or more in each group. */
  groups: number[][];
  splits: { clips: [number, number]; reason: string }[];
}

const COUNTER_NAME = /^DJI_(?:(\d{14})_)?(\d{4})(?:_([A-Z]))?\.(?:mp4|mov)$/i;
/** Clocks in names tick in whole seconds. */
const BACK_TO_BACK_S = 2;

interface Counted extends TimedClip {
  index: number;
  counter: number;
  suffix: string;
}

/** Joins files that are numbered one after the other and were recorded back to back. */
export function joinCounterTakes(clips: readonly TimedClip[]): CounterTakes {
  const numbered = clips.flatMap((clip, index): Counted[] => {
    const [match, , counter, suffix = ""] = COUNTER_NAME.exec(clip.name) ?? [];
    return match ? [{ ...clip, index, counter: Number(counter), suffix }] : [];
  });
  const series = groupBy(numbered, ({ dir, suffix }) => `${dir}\n${suffix.toUpperCase()}`);

  const takes: CounterTakes = { groups: [], splits: [] };
  for (const files of series.values()) {
    let run: Counted[] = [];
    const close = () => {
      if (run.length > 1) takes.groups.push(run.map(({ index }) => index));
    };
    for (const file of files.toSorted((a, b) => a.counter - b.counter)) {
      const last = run.at(-1);
      const isNext = last !== undefined && file.counter === last.counter + 1;
      const reason = isNext ? gapReason(last, file) : null;
      if (isNext && reason === null) run.push(file);
      else {
        if (last && reason !== null) takes.splits.push({ clips: [last.index, file.index], reason });
        close();
        run = [file];
      }
    }
    close();
  }
  return takes;
}

/** Returns null when the second file goes on where the first one ends. */
function gapReason(first: TimedClip, second: TimedClip): string | null {
  if (!first.duration_s) return "the first file has no length";
  const starts = startTimes(first, second);
  if (!starts) return "no start times to compare";
  const gap = (starts[1] - starts[0]) / 1000 - first.duration_s;
  if (Math.abs(gap) <= BACK_TO_BACK_S) return null;
  const side = gap > 0 ? "after" : "before";
  return `the next file starts ${Math.round(Math.abs(gap))} s ${side} the last one ends`;
}

/** Both times come from the same kind of clock. */
function startTimes(first: TimedClip, second: TimedClip): [number, number] | null {
  const named = [first, second].map(({ name }) => Date.parse(`${filenameClock(name)}Z`));
  const written = [first, second].map(({ created_utc }) => Date.parse(created_utc ?? ""));
  for (const [a = Number.NaN, b = Number.NaN] of [named, written])
    if (Number.isFinite(a) && Number.isFinite(b)) return [a, b];
  return null;
}
