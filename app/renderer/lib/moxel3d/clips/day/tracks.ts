/**
 * NAME     tracks: builds the clips of the day from their loops
 * PURPOSE  A clip runs from rest into the activity, plays one loop, and returns to rest.
 * SCOPE    Exports DAY_FRAMES, dayClip, inPercent, shown and the beats' types. Beats are in seconds
 *          of the loop.
 */
import { deepFreeze } from "../../../common/deep-freeze.ts";
import { type ChannelName, CHANNELS } from "../../rig/channels.ts";
import { r4 } from "../../rig/maths.ts";
import type { ChannelKeys, ChannelSpec, Clip, Key, Keys, Oscillation } from "../../rig/types.ts";
import type { LoopFrame } from "../rhythm.ts";

export interface Frame {
  /** When the loop starts. */
  readonly c0: number;
  /** The loop's length: the same as in the 2D day. */
  readonly L: number;
  readonly dur: number;
}

export const DAY_FRAMES = deepFreeze({
  waking: { c0: 0.8, L: 7, dur: 8.6 },
  coffee: { c0: 0.7, L: 6, dur: 7.4 },
  cooking: { c0: 0.7, L: 6.4, dur: 7.8 },
  reading: { c0: 0.8, L: 8.6, dur: 10.2 },
  sketching: { c0: 0.8, L: 7.4, dur: 9 },
  typing: { c0: 0.7, L: 8.4, dur: 9.8 },
  thinking: { c0: 0.3, L: 10, dur: 10.7 },
  call: { c0: 0.5, L: 12.6, dur: 13.7 },
  deskstretch: { c0: 0.3, L: 6, dur: 6.7 },
  walking: { c0: 0.6, L: 8.4, dur: 9.6 },
  // The arms' circles run on clip time. This start puts them in step with the rope.
  exercise: { c0: 0.78, L: 6.4, dur: 7.9 },
  watering: { c0: 0.7, L: 5, dur: 6.4 },
  music: { c0: 0.6, L: 9.6, dur: 10.8 },
  lunch: { c0: 0.7, L: 6, dur: 7.4 },
  tv: { c0: 0.7, L: 12, dur: 13.4 },
  dozing: { c0: 0.8, L: 12, dur: 13.6 },
  gaming: { c0: 0.7, L: 7.2, dur: 8.6 },
  stars: { c0: 0.8, L: 9, dur: 10.6 },
} satisfies Record<string, Frame>);
export type DayClipId = keyof typeof DAY_FRAMES;

interface Track {
  /** The last beat repeats the first, so that the loop closes. */
  readonly loop: Keys;
  /** Keys on the way into the loop, in clip seconds. */
  readonly pre?: Keys;
  /** Keys on the way out of the loop, in clip seconds. */
  readonly post?: Keys;
  /** When the channel is back at rest, if not only at the clip's end. */
  readonly home?: number;
  readonly inEase?: Key[2];
  readonly osc?: Oscillation | readonly Oscillation[];
}
/** A number is held for the whole loop. */
export type Beats = number | Keys | Track;

interface Script extends Pick<Clip, "name" | "note" | "props" | "items" | "events" | "breath"> {
  readonly layers?: Clip["layers"];
  readonly beats: Readonly<Partial<Record<ChannelName, Beats>>>;
  /** Channels that are not at rest at the clip's ends, in clip seconds. */
  readonly keys?: ChannelKeys;
}

const DAY = { breath: true, blink: true };
/** When a clip's first and second prop begin to grow. */
const GROWS_AT = [0.08, 0.12];
const SHOW = { l: "propL.show", r: "propR.show", head: "propH.show" } as const;

export function dayClip(id: DayClipId, { beats, keys: given, ...script }: Script): Clip {
  const frame: Frame = DAY_FRAMES[id];
  const keys: Partial<Record<ChannelName, ChannelSpec>> = { ...given };
  for (const [name, spec] of Object.entries(beats) as [ChannelName, Beats][])
    keys[name] = channel(frame, CHANNELS[name].def, spec);
  script.props?.forEach(({ hand }, i) => (keys[SHOW[hand]] ??= grow(frame, GROWS_AT[i])));
  return deepFreeze({
    id,
    category: "day",
    duration: frame.dur,
    loop: true,
    cycle: [frame.c0, r4(frame.c0 + frame.L)],
    layers: DAY,
    keys,
    ...script,
  });
}

/** Writes a loop's beats in percent of its length. */
export function inPercent(id: DayClipId): (frames: readonly LoopFrame[]) => Keys {
  const { L } = DAY_FRAMES[id];
  return (frames) =>
    frames.map(([percent, value, ease]): Key => {
      const s = r4((L * percent) / 100);
      return ease ? [s, r4(value), ease] : [s, r4(value)];
    });
}

/** The size of a held prop that is put away just before the clip ends, `until` seconds after the loop. */
export function shown(id: DayClipId, from: number, full: number, until: number): Track {
  const { c0, L, dur } = DAY_FRAMES[id];
  return {
    pre: [
      [from, 0, "outBack"],
      [full, 1],
    ],
    loop: [
      [0, 1],
      [L, 1],
    ],
    post: [
      [r4(c0 + L + until), 1, "in"],
      [r4(dur - 0.1), 0],
    ],
  };
}

function channel(frame: Frame, rest: number, beats: Beats): ChannelSpec {
  if (typeof beats === "number")
    return track(frame, rest, {
      loop: [
        [0, beats],
        [frame.L, beats],
      ],
    });
  if (!("loop" in beats)) return track(frame, rest, { loop: beats });
  const keys = track(frame, rest, beats);
  return beats.osc ? { keys, osc: beats.osc } : keys;
}

function track(
  { c0, dur }: Frame,
  rest: number,
  { loop, pre = [], post = [], home = dur, inEase = "inOut" }: Track,
): Keys {
  const moved = loop.map(([s, value, ease]): Key => {
    const t = r4(c0 + s);
    return ease ? [t, value, ease] : [t, value];
  });
  const [t, value] = moved.pop() ?? [c0, rest];
  return [[0, rest, inEase], ...pre, ...moved, [t, value, "inOut"], ...post, [home, rest]];
}

/** The size of a held prop: it overshoots as it comes, and is gone before the clip ends. */
function grow({ c0, L }: Frame, at = 0.08): Keys {
  return [
    [0, 0],
    [at, 0, "outBack"],
    [r4(Math.min(c0 - 0.04, at + 0.45)), 1],
    [r4(c0 + L + 0.06), 1, "inBack"],
    [r4(c0 + L + 0.5), 0],
  ];
}
