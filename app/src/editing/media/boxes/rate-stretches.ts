/**
 * NAME     rate-stretches: finds where a recording changes its frame rate
 * PURPOSE  Phones slow down in the dark. Rounded clocks also make frames of uneven length, which is no change.
 * SCOPE    rateSegments takes the frame durations of a track. Pure.
 */
import { isPositiveCount } from "#main/shared/values.ts";

export interface RateStretch {
  /** Seconds on the track's clock, to six decimals. */
  from_s: number;
  to_s: number;
  frames: number;
  /** Frames a second, as measured. */
  fps: number;
}

interface Stretch {
  start: number;
  ticks: number;
  frames: number;
}

const SAME_RATE_SHARE = 0.02;
const WINDOW_S = 0.5;
const MIN_SEGMENT_S = 1;

export function rateSegments(
  entries: readonly (readonly [count: number, delta: number])[] | null | undefined,
  timescale: number | null | undefined,
): RateStretch[] {
  if (!entries || !isPositiveCount(timescale)) return [];
  const windows = windowsOf(entries, timescale * WINDOW_S);
  const seconds = (ticks: number) => Math.round((ticks / timescale) * 1e6) / 1e6;
  return withoutShort(joinSame(windows), timescale * MIN_SEGMENT_S).map(
    ({ start, ticks, frames }) => ({
      from_s: seconds(start),
      to_s: seconds(start + ticks),
      frames,
      fps: (frames * timescale) / ticks,
    }),
  );
}

/** Gathers runs of frames until they last long enough to measure a rate. */
function windowsOf(
  entries: readonly (readonly [count: number, delta: number])[],
  minTicks: number,
): Stretch[] {
  const windows: Stretch[] = [];
  let open: Stretch | null = null;
  let clock = 0;
  for (const [count, delta] of entries) {
    const ticks = count * delta;
    if (ticks === 0) continue;
    const run = { start: clock, ticks, frames: count };
    open = open ? joined(open, run) : run;
    clock += ticks;
    if (open.ticks >= minTicks) {
      windows.push(open);
      open = null;
    }
  }
  if (!open) return windows;
  const last = windows.pop();
  return [...windows, last ? joined(last, open) : open];
}

function joinSame(stretches: readonly Stretch[]): Stretch[] {
  const kept: Stretch[] = [];
  for (const stretch of stretches) append(kept, stretch);
  return kept;
}

function append(kept: Stretch[], stretch: Stretch): void {
  const last = kept.at(-1);
  if (last && isSameRate(stretch, last)) kept[kept.length - 1] = joined(last, stretch);
  else kept.push(stretch);
}

/**
 * Joins each short stretch to the neighbour whose rate is nearer, the first one first. One walk does it: all that lies
 * before the current stretch is long already.
 */
function withoutShort(stretches: readonly Stretch[], minTicks: number): Stretch[] {
  const isShort = ({ ticks }: Stretch) => ticks < minTicks;
  if (!stretches.some(isShort)) return [...stretches];

  const kept: Stretch[] = [];
  let carried: Stretch | null = null;
  for (const [i, stretch] of stretches.entries()) {
    const current: Stretch = carried ? joined(carried, stretch) : stretch;
    carried = null;
    const [previous, next] = [kept.at(-1), stretches[i + 1]];
    if (!isShort(current) || (previous && isSameRate(current, previous))) append(kept, current);
    else if (previous && (!next || distance(current, previous) <= distance(current, next))) {
      kept.splice(-1);
      append(kept, joined(previous, current));
    } else if (next) carried = current;
    else kept.push(current);
  }
  return kept;
}

function joined(first: Stretch, second: Stretch): Stretch {
  return {
    start: first.start,
    ticks: first.ticks + second.ticks,
    frames: first.frames + second.frames,
  };
}

/** In frames a tick. */
const rateOf = ({ frames, ticks }: Stretch): number => frames / ticks;

const distance = (a: Stretch, b: Stretch): number => Math.abs(rateOf(a) - rateOf(b));

function isSameRate(stretch: Stretch, reference: Stretch): boolean {
  return distance(stretch, reference) / rateOf(reference) < SAME_RATE_SHARE;
}
