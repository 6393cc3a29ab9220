/**
 * NAME     free-time: what the Moxels do when there is no work
 * PURPOSE  The office lives by the user's own hour, and the five spread out.
 * SCOPE    freeActsFor, choosePlay. Pure.
 */
import type { Random } from "./prng.ts";
import type { ActId, HqSpot } from "./spots.ts";

const NIGHT: readonly ActId[] = ["dozing", "stars", "reading"];
/** Each band ends before its hour. */
const BANDS: readonly (readonly [until: number, acts: readonly ActId[]])[] = [
  [6, NIGHT],
  [8, ["waking", "coffee", "coffeepour", "cooking", "exercise", "sweep"]],
  [
    11,
    [
      "coffee",
      "coffeepour",
      "watering",
      "mist",
      "reading",
      "sketching",
      "whiteboard",
      "wave",
      "music",
    ],
  ],
  [
    14,
    [
      "lunch",
      "reading",
      "sketching",
      "music",
      "call",
      "watering",
      "present",
      "pingpong",
      "juggle",
      "plane",
    ],
  ],
  [
    18,
    [
      "reading",
      "whiteboard",
      "thinking",
      "gaming",
      "arcade",
      "pingpong",
      "juggle",
      "call",
      "mist",
      "plane",
      "sweep",
    ],
  ],
  [21, ["lunch", "tv", "gaming", "arcade", "dance", "music", "call", "pingpong"]],
  [23, ["tv", "stars", "reading", "dozing", "music", "dance"]],
];

export function freeActsFor(hour: number): readonly ActId[] {
  const wrapped = wrapHour(hour);
  return BANDS.find(([until]) => wrapped < until)?.[1] ?? NIGHT;
}

/** Returns an hour from 0 up to 24. */
export function wrapHour(hour: number): number {
  return ((hour % 24) + 24) % 24;
}

export interface PlayChoice {
  spots: readonly HqSpot[];
  allowed: readonly ActId[];
  /** What the other four do now. */
  busy: ReadonlySet<string>;
  last: string | null;
  /** The spot that the Moxel holds now. */
  here: string | null;
  random: Random;
}

/** `spots` are the play spots that are free to take. */
export function choosePlay(choice: PlayChoice): { spot: HqSpot; act: ActId } | null {
  const { spots, allowed, busy, last, here, random } = choice;
  const options = spots.flatMap((spot) =>
    spot.acts
      .filter((act) => allowed.includes(act))
      .map((act) => {
        const weight =
          (act === last ? 0.15 : 1) * (busy.has(act) ? 0.35 : 1) * (spot.id === here ? 0.5 : 1);
        return { spot, act, weight };
      }),
  );
  if (options.length === 0) return null;
  let left = random() * options.reduce((sum, { weight }) => sum + weight, 0);
  for (const option of options) {
    left -= option.weight;
    if (left <= 0) return option;
  }
  return options.at(-1) ?? null;
}
