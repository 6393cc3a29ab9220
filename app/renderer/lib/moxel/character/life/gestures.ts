/**
 * NAME     gestures: Moxel's short body gestures, as keyframes
 * PURPOSE  One vocabulary for the director, the job stage, the teaching cursor, the welcome and the
 *          3D figure.
 * SCOPE    Pure data; gesture-run.ts plays it.
 * NOTES    Values are offsets from rest. A negative turn lifts the screen-right arm outward, a
 *          positive one the screen-left arm.
 */
import type { Feeling } from "./tables.ts";

/** The mark "b" overshoots the value and comes back; without it the track eases in and out. */
export type TrackPoint = readonly [ms: number, value: number, ease?: "b"];
export type Track = readonly TrackPoint[];
type Tracks = Readonly<Record<string, Track>>;

export interface Gesture {
  tracks: Tracks;
  dur: number;
  /** A gesture with a higher priority is not interrupted. */
  prio: number;
  feel?: Feeling;
  /**
   * What plays while life does not own the arms. Null: nothing. Absent: the tracks that need no
   * arms.
   */
  fallback?: { id: string; strength?: number; feel?: Feeling } | null;
}

const PRIO = { beat: 1, small: 2, normal: 3, big: 4, reflex: 5 } as const;

/** Rises to a value and falls back. */
function pulse(value: number, peakMs: number, endMs: number, fromMs = 0): Track {
  return [
    [fromMs, 0],
    [peakMs, value],
    [endMs, 0],
  ];
}

/** Springs to a value, stays there, and eases back. */
function held(value: number, inMs: number, untilMs: number, endMs: number, fromMs = 0): Track {
  return [
    [fromMs, 0],
    [inMs, value, "b"],
    [untilMs, value],
    [endMs, 0],
  ];
}

/** Passes through values at an even pace, starting from rest and returning to it. */
function swings(firstMs: number, everyMs: number, values: number[], endMs: number): Track {
  return [[0, 0], ...values.map((value, i) => [firstMs + i * everyMs, value] as const), [endMs, 0]];
}

function scaled(track: Track, factor: number): Track {
  return track.map(([ms, value, ease]) =>
    ease ? [ms, value * factor, ease] : [ms, value * factor],
  );
}

/** `lift` is how far both arms swing outward. */
function bothArms(lift: Track): Tracks {
  return { "arm-l.r": lift, "arm-r.r": scaled(lift, -1) };
}

function bothNubs(ty: Track): Tracks {
  return { "nub-l.ty": ty, "nub-r.ty": ty };
}

/** The face dips further than the head, which reads as the head pitching forward. */
function nodding(dip: Track): Tracks {
  return {
    "head.ty": dip,
    "head.sy": scaled(dip, -0.012),
    "face.ty": scaled(dip, 0.5),
    "eyes.ty": scaled(dip, 0.7),
    "eyes.sy": scaled(dip, -0.05),
  };
}

/** The shadow shrinks as the body rises. */
function jumping(ty: Track): Tracks {
  return { "rig.ty": ty, "shadow.sx": scaled(ty, 0.033), "shadow.sy": scaled(ty, 0.033) };
}

/** The body sinks between the feet, which stay on the floor. */
function squatting(depth: Track): Tracks {
  return {
    "trunk.ty": scaled(depth, 1.5),
    "head.ty": scaled(depth, 2),
    "head.sx": scaled(depth, 0.025),
    "head.sy": scaled(depth, -0.035),
    "torso.sx": scaled(depth, 0.03),
  };
}

function beat(side: "l" | "r"): Gesture {
  const out = side === "l" ? 1 : -1;
  const tracks = {
    [`arm-${side}.r`]: pulse(34 * out, 160, 560),
    [`hand-${side}.r`]: pulse(14 * out, 200, 560),
  };
  return { tracks, dur: 560, prio: PRIO.beat, fallback: null };
}

function point(side: "l" | "r"): Gesture {
  const toward = side === "l" ? -1 : 1;
  const tracks = {
    "eyes.tx": held(2.2 * toward, 110, 1150, 1400),
    "head.r": held(3 * toward, 320, 1150, 1500, 50),
    "trunk.r": held(2.5 * toward, 380, 1150, 1500, 80),
    [`arm-${side}.r`]: held(-82 * toward, 420, 1150, 1500, 100),
  };
  return { tracks, dur: 1500, prio: PRIO.normal };
}

export const GESTURES = Object.freeze({
  "beat-l": beat("l"),
  "beat-r": beat("r"),
  "nod-small": { dur: 420, prio: PRIO.small, tracks: nodding(pulse(1.8, 160, 420)) },
  "double-nod": {
    dur: 700,
    prio: PRIO.small,
    tracks: nodding(swings(150, 155, [2.1, 0, 1.5], 700)),
  },
  nod: { dur: 620, prio: PRIO.normal, tracks: nodding(swings(110, 190, [-0.8, 3], 620)) },
  perk: {
    dur: 560,
    prio: PRIO.normal,
    tracks: {
      ...jumping(pulse(-2.2, 170, 420, 30)),
      ...bothNubs(held(-1.6, 160, 320, 560)),
      "head.ty": pulse(-1.2, 200, 560, 40),
      "eyes.sx": pulse(0.07, 110, 560),
      "eyes.sy": pulse(0.14, 110, 560),
    },
  },
  startle: {
    dur: 640,
    prio: PRIO.reflex,
    feel: "surprised",
    tracks: {
      ...jumping(swings(140, 190, [-6, 0.6], 480)),
      ...bothArms(held(26, 150, 300, 640)),
      "head.r": pulse(-3, 160, 560),
    },
  },
  tilt: {
    dur: 1300,
    prio: PRIO.small,
    feel: "curious",
    tracks: {
      "head.r": held(-5, 340, 950, 1300),
      "trunk.r": held(-1.5, 420, 950, 1300, 60),
    },
  },
  shrug: {
    dur: 1200,
    prio: PRIO.normal,
    feel: "sorry",
    tracks: {
      ...bothArms(held(48, 320, 780, 1200, 60)),
      "trunk.ty": held(-1.4, 300, 740, 1100),
      "head.ty": held(1.6, 300, 740, 1100),
      "head.r": held(5, 360, 780, 1200),
    },
  },
  wave: {
    dur: 1800,
    prio: PRIO.big,
    feel: "happy",
    fallback: { id: "nod", feel: "happy" },
    tracks: {
      "arm-r.r": swings(340, 180, [-112, -76, -112, -76, -112, -76, -108], 1800),
      "hand-r.r": swings(380, 180, [-18, 18, -18, 18, -18, 18, -12], 1800),
      "head.r": held(-6, 340, 1400, 1800),
      "trunk.r": held(-2, 400, 1400, 1800, 40),
    },
  },
  "wave-small": {
    dur: 1100,
    prio: PRIO.normal,
    feel: "happy",
    fallback: { id: "nod", strength: 0.6, feel: "happy" },
    tracks: {
      "arm-r.r": swings(270, 150, [-92, -64, -92, -68], 1100),
      "hand-r.r": swings(300, 150, [-14, 14, -14, 10], 1100),
      "head.r": held(-4, 280, 750, 1100),
    },
  },
  cheer: {
    dur: 1500,
    prio: PRIO.big,
    feel: "excited",
    tracks: {
      ...jumping(swings(130, 210, [1.2, -7, 1, -6, 0.8], 1200)),
      ...bothArms(swings(130, 210, [-8, 112, 78, 112, 92], 1500)),
      "head.r": swings(340, 420, [-3, 3], 1200),
    },
  },
  hop: {
    dur: 640,
    prio: PRIO.normal,
    tracks: {
      ...jumping(swings(110, 190, [1.2, -7, 1], 640)),
      ...bothArms(swings(110, 210, [-6, 38], 640)),
      "leg-l.r": pulse(8, 300, 480, 140),
      "leg-r.r": pulse(-8, 300, 480, 140),
    },
  },
  crouch: {
    dur: 440,
    prio: PRIO.normal,
    tracks: { ...squatting(pulse(1, 260, 440)), ...bothArms(pulse(16, 260, 440)) },
  },
  land: {
    dur: 420,
    prio: PRIO.normal,
    tracks: {
      ...squatting(swings(90, 170, [1, -0.2], 420)),
      ...bothNubs(pulse(1.6, 130, 380)),
    },
  },
  open: {
    dur: 1400,
    prio: PRIO.normal,
    tracks: {
      ...bothArms(held(68, 400, 950, 1400)),
      "head.ty": held(-1.2, 360, 950, 1400),
      "face.ty": held(-0.8, 300, 950, 1400),
    },
  },
  bashful: {
    dur: 1600,
    prio: PRIO.normal,
    feel: "shy",
    tracks: {
      ...bothArms(held(-34, 420, 1200, 1600, 80)),
      "head.r": held(-6, 380, 1200, 1600),
      "head.ty": held(1.6, 380, 1200, 1600),
      "trunk.r": swings(400, 380, [-2.5, 1, -2], 1600),
      "leg-r.r": swings(500, 260, [-10, -3, -10], 1400),
    },
  },
  bow: {
    dur: 1400,
    prio: PRIO.big,
    tracks: {
      ...nodding(swings(420, 460, [3, 3], 1400)),
      "head.sy": swings(420, 460, [-0.06, -0.06], 1400),
      "trunk.ty": swings(460, 420, [1.5, 1.5], 1400),
      "lidL.up": swings(380, 520, [0.6, 0.6], 1250),
      "lidR.up": swings(380, 520, [0.6, 0.6], 1250),
      "arm-r.r": swings(440, 460, [58, 58], 1400),
      "arm-l.r": swings(440, 460, [36, 36], 1400),
    },
  },
  point: point("r"),
  "point-l": point("l"),
} satisfies Record<string, Gesture>);
export type GestureId = keyof typeof GESTURES;
