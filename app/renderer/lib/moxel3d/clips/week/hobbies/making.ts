/**
 * NAME     making: painting, the guitar, the drums, singing and baking
 * PURPOSE  What Moxel makes during the week.
 * SCOPE    Clips. Loops are in percent.
 */
import { onCanvas, PAINT } from "../../../props/week/hobbies/painting.ts";
import { CYMBAL_Y, DRUM_HEAD_Y } from "../../../props/week/hobbies/music.ts";
import { BOWL_AT } from "../../../props/week/hobbies/kitchen.ts";
import { r4, smoothstep, TURN } from "../../../rig/maths.ts";
import { sampleKeys } from "../../../rig/sampling.ts";
import type { ChannelKeys, Key, Keys, SymbolEvent, Triple } from "../../../rig/types.ts";
import { palmFrame, transform, upright } from "../../reach.ts";
import type { LoopFrame } from "../../rhythm.ts";
import { sampled, weekClip } from "../keys.ts";
import { aimed, every } from "./aiming.ts";
import { carried, stageOf } from "./stage.ts";

/**
 * Used both to place the easel and to aim the brush, so moving it moves the picture and the
 * brush's targets together. The arm keys are set by hand and would still need a look, since the
 * grip can turn the brush but not bring the hand closer.
 */
const EASEL = { x: 0.63, z: 0.02 };

/**
 * The arm makes broad moves, near the canvas or down at the palette, and `aimed` turns the brush
 * onto the exact spot. Three sets of percents have to agree: the arm's keys, the brush's stops and
 * the times at which the parts of the picture appear.
 */
function paint() {
  const stage = stageOf("paint");
  const { loop, at, duration } = stage;
  // These are the keys `aimed` gets, so they hold what the aim should reckon with. The lean of the
  // body is among them, because the easel stands on the floor and does not lean along.
  const arms: ChannelKeys = {
    "armR.raise": loop([
      [0, 66],
      [26, 70],
      [29, 4],
      [33, 4],
      [37, 72],
      [50, 72],
      [53, 4],
      [56, 4],
      [60, 72],
      [78, 62],
      [84, 34],
      [92, 34],
      [100, 66],
    ]),
    "armR.swing": loop([
      [0, 34],
      [26, 26],
      [29, 62],
      [33, 62],
      [37, 26],
      [50, 26],
      [53, 62],
      [56, 62],
      [60, 24],
      [78, 18],
      [84, 62],
      [92, 62],
      [100, 34],
    ]),
    "body.roll": loop([
      [0, -3],
      [27, -4],
      [31, 2],
      [37, -4],
      [50, -4],
      [54, 2],
      [60, -4],
      [77, -6],
      [84, 5],
      [92, 5],
      [100, -3],
    ]),
  };
  /** The colours on the palette, in front of the chest. */
  const dip: Triple = [0.02, 0.34, 0.27];
  // A place on the canvas in floor space, shifted by `dx` and `dy` on the canvas before it is
  // converted. This keeps the dabs in the plane of the picture even if the canvas is tilted.
  const spot = (place: readonly [number, number], dx = 0, dy = 0): Triple => {
    const [x, y, z] = onCanvas([place[0] + dx, place[1] + dy]);
    return [EASEL.x + x, y, EASEL.z + z];
  };
  // The stem's four points, which the brush passes at 60, 63, 66 and 70 percent while the stem
  // grows at an even speed from 60 to 70.
  const [s0, s1, s2, s3] = PAINT.stem;
  // Where the brush points through the loop. Odd and even dabs fall on opposite sides of the
  // middle: the sun's go to -0.02 at 5 percent, 0.02 at 9, -0.02 at 13. The dips at 30 to 32 and
  // 54 to 56 come between two colours. The last stop is the first one again, which closes the
  // loop.
  const stops: readonly (readonly [percent: number, place: Triple])[] = [
    [0, spot(PAINT.sun)],
    ...[5, 9, 13, 17, 21].map(
      (p, i) => [p, spot(PAINT.sun, i % 2 ? 0.02 : -0.02, i % 2 ? -0.01 : 0.012)] as const,
    ),
    [26, spot(PAINT.sun)],
    [30, dip],
    [32, dip],
    [37, spot(PAINT.bloom)],
    ...[40, 43, 46].map(
      (p, i) => [p, spot(PAINT.bloom, i % 2 ? 0.018 : -0.018, i % 2 ? 0.014 : -0.014)] as const,
    ),
    [50, spot(PAINT.bloom)],
    [54, dip],
    [56, dip],
    [60, spot(s0)],
    [63, spot(s1)],
    [66, spot(s2)],
    [70, spot(s3)],
    [73, spot(PAINT.leaf)],
    [77, spot(PAINT.leaf, -0.02, -0.008)],
    [84, [0.4, 0.62, 0.2]],
    [92, [0.4, 0.62, 0.2]],
    [100, spot(PAINT.sun)],
  ];
  // One loop for each axis, since keys hold single numbers. The three share their percents, so
  // sampling them at one time gives one place.
  const path = ([0, 1, 2] as const).map((axis) =>
    loop(stops.map(([percent, place]): LoopFrame => [percent, place[axis]])),
  );
  const target = (t: number): Triple => {
    // `map` gives a plain array whose length the type does not tell. `path` has three entries, so
    // the zeros are not reached.
    const [x = 0, y = 0, z = 0] = path.map((keys) => sampleKeys(keys, t));
    return [x, y, z];
  };
  // Keys for a part of the picture: nothing up to `from`, whole at `to`, and gone again between 93
  // and 97 percent. The canvas is therefore empty when the next round starts. The sun, for one,
  // grows from 4 to 22, around the dabs at 5 to 21.
  const appears = (from: number, to: number): Keys => [
    [0, 0],
    [at(from), 0, "out"],
    [at(to), 1],
    [at(93), 1, "inBack"],
    [at(97), 0],
  ];
  return weekClip("wk-paint", {
    name: "Painting",
    note: "Paints a sunny flower, dipping for each colour, and leans back to admire it.",
    duration,
    cycle: stage.cycle,
    props: [
      { kind: "wk2-palette", hand: "l" },
      { kind: "wk2-paintbrush", hand: "r" },
    ],
    items: [
      {
        model: "wk2-easel",
        x: EASEL.x,
        z: EASEL.z,
        keys: {
          sun: appears(4, 22),
          bloom: appears(38, 49),
          stem: [
            [0, 0],
            [at(60), 0, "linear"],
            [at(70), 1],
            [at(93), 1],
            [at(97), 0],
          ],
          leaf: appears(73, 77),
        },
      },
    ],
    events: [{ t: at(82), sym: "sparkle", at: "headR", dur: 1, n: 2 }],
    keys: {
      ...arms,
      ...aimed(arms, "R", every(0.1, duration - 0.1), target),
      ...carried(stage, "L", [
        [0, 48, -6],
        [28, 50, -6],
        [31, 56, -8],
        [36, 48, -6],
        [54, 56, -8],
        [60, 48, -6],
        [100, 48, -6],
      ]),
      "propL.show": stage.show,
      "propR.show": stage.show,
      "head.yaw": loop([
        [0, 26],
        [26, 26],
        [30, -8],
        [33, -8],
        [38, 26],
        [50, 26],
        [54, -8],
        [57, -8],
        [62, 26],
        [78, 26],
        [84, 18],
        [100, 26],
      ]),
      "head.pitch": loop([
        [0, 3],
        [28, 3],
        [31, 8],
        [37, 4],
        [52, 8],
        [60, 5],
        [74, 8],
        [84, -5],
        [92, -5],
        [100, 3],
      ]),
      "head.roll": loop([
        [0, 3],
        [20, 6],
        [40, -3],
        [60, 4],
        [76, 7],
        [84, -8],
        [88, 6],
        [93, 6],
        [100, 3],
      ]),
      "eyes.x": loop(
        [
          [0, 0.07],
          [25, 0.07],
          [28, -0.03],
          [33, -0.03],
          [35, 0.07],
          [49, 0.07],
          [52, -0.03],
          [56, -0.03],
          [58, 0.07],
          [100, 0.07],
        ],
        [[0.3, 0.07]],
      ),
      "eyes.y": loop([
        [0, -0.03],
        [28, -0.05],
        [37, -0.035],
        [52, -0.05],
        [70, -0.06],
        [82, -0.01],
        [92, -0.01],
        [100, -0.03],
      ]),
      "eyes.lidB": loop([
        [0, 0],
        [79, 0],
        [84, 0.65],
        [92, 0.6],
        [96, 0],
        [100, 0],
      ]),
      "eyes.lidT": loop([
        [0, 0.12],
        [76, 0.16],
        [80, 0],
        [94, 0],
        [100, 0.12],
      ]),
    },
  });
}

/**
 * `STRUM` is in clip seconds while the rest of the guitar's body moves in percent, so this beat
 * and the eight of 12.5 percent agree only for a fitting loop length.
 */
const BEAT_S = 0.6;

/** One stroke over the strings on each of the first six beats, in clip seconds. */
const STRUM: Keys = Array.from({ length: 6 }, (_, k) => {
  // The beats fall at 0.8, 1.4, 2, 2.6, 3.2 and 3.8 seconds.
  const beat = 0.8 + BEAT_S * k;
  // Down over the strings in 0.12 s, then back up more slowly. A stroke takes 0.42 s of the 0.6 s
  // beat, so its keys end before the next one begins. The last ends at 4.22, ahead of the
  // windmill's first key at 4.5.
  const stroke: Key[] = [
    [beat, 72, "out"],
    [beat + 0.12, 58],
    [beat + 0.3, 63.4, "out"],
    [beat + 0.42, 73],
  ];
  return stroke;
}).flat();

/**
 * The R hand holds the guitar and the L arm strums. Its swing is written in clip seconds, with
 * `STRUM` for six beats and the windmill after them, while the raise that opens the arm for the
 * windmill is in percent, from 74 to 95.
 */
function guitar() {
  const stage = stageOf("guitar");
  const { loop, end, duration } = stage;
  // Eight beats from 0 to 87.5 percent. Head, crouch and foot each add a second key 6 or 6.25
  // after the beat, at 93.75 at the latest, so there is room for the closing key at 100. The foot
  // is down on the beat and up halfway to the next.
  const beats = Array.from({ length: 8 }, (_, i) => 12.5 * i);
  return weekClip("wk-guitar", {
    name: "Playing the guitar",
    note: "Strums along with a tapping foot, and ends each line with a windmill.",
    duration,
    cycle: stage.cycle,
    props: [{ kind: "wk2-guitar", hand: "r" }],
    events: [0, 1.2, 2.4, 3.6].map((s, i): SymbolEvent => ({
      t: r4(0.9 + s),
      sym: "notes",
      at: i % 2 ? "headL" : "headR",
      dur: 1.15,
    })),
    keys: {
      ...carried(stage, "R", [
        [0, 44, 42],
        [24, 44, 42],
        [27, 40, 34],
        [49, 40, 34],
        [52, 46, 50],
        [74, 46, 50],
        [77, 42, 38],
        [100, 44, 42],
      ]),
      "propR.show": stage.show,
      // A whole swing of the arm takes the last two beats.
      "armL.swing": [
        [0, 0],
        [0.5, 73],
        ...STRUM,
        [4.5, 76, "inOut2"],
        [4.85, 138, "inOut2"],
        [5.12, 96, "in"],
        [5.34, 52, "out"],
        [end, 72],
      ],
      "armL.raise": loop([
        [0, -8],
        [74, -8],
        [82, 32],
        [91, 6],
        [95, -8],
        [100, -8],
      ]),
      "body.roll": loop([
        [0, 3],
        [25, -3],
        [50, 3],
        [72, -3],
        [84, 7],
        [94, -4],
        [100, 3],
      ]),
      "head.pitch": loop([
        ...beats.flatMap((p): LoopFrame[] => [
          [p, 5, "out"],
          [p + 6, -1.5],
        ]),
        [100, 5],
      ]),
      "head.roll": loop([
        [0, -5],
        [25, 5],
        [50, -5],
        [74, 5],
        [84, -9],
        [95, 4],
        [100, -5],
      ]),
      "head.yaw": loop([
        [0, 10],
        [46, 10],
        [54, -4],
        [72, -4],
        [86, -10],
        [100, 10],
      ]),
      "eyes.x": loop(
        [
          [0, 0.05],
          [44, 0.05],
          [50, 0],
          [76, 0],
          [80, -0.06],
          [90, -0.06],
          [100, 0.05],
        ],
        [[0.3, 0.05]],
      ),
      "eyes.y": loop([
        [0, -0.04],
        [44, -0.04],
        [50, 0],
        [90, 0],
        [100, -0.04],
      ]),
      "eyes.lidB": loop([
        [0, 0],
        [46, 0],
        [52, 0.6],
        [74, 0.6],
        [79, 0],
        [100, 0],
      ]),
      "trunk.crouch": loop([
        ...beats.flatMap((p): LoopFrame[] => [
          [p, -0.016, "out"],
          [p + 6.25, 0.004],
        ]),
        [100, -0.016],
      ]),
      "legL.tilt": loop([
        ...beats.flatMap((p): LoopFrame[] => [
          [p, 0],
          [p + 6.25, -11],
        ]),
        [100, 0],
      ]),
      "legL.lift": loop([
        ...beats.flatMap((p): LoopFrame[] => [
          [p, 0],
          [p + 6.25, 0.022],
        ]),
        [100, 0],
      ]),
    },
  });
}

/**
 * Both stand and target: the drum is placed here and `over` aims the sticks from it. The same goes
 * for the cymbal below.
 */
const DRUM = { x: 0, z: 0.3 };
const CYMBAL = { x: 0.56, z: 0.2 };

/**
 * All of the drumming comes from one number for each stick, its height from 0 to 1. `raised` gives
 * it for a clip time, the arm's swing follows it, and `over` turns it into the point the stick is
 * aimed at. For the crash, the R stick is blended from the drum to the cymbal and back.
 */
function drums() {
  const stage = stageOf("drums");
  const { c0, end, duration, loop, at, show } = stage;
  /** 0 for a moment as a stick hits, 1 at the top of its swing. */
  const bounce = (s: number) => Math.max(0, Math.abs(Math.sin(TURN * s)) - 0.2) / 0.8;
  // The L stick hits at 0 and on each half second. The R stick does the same a quarter second
  // later, until it goes up for the crash.
  const lift = {
    L: bounce,
    // At 2.5 the bounce is just at its top, `bounce(2.25)` = 1, so holding 1 from there on makes
    // no jump.
    R: (s: number) => (s < 2.5 ? bounce(s - 0.25) : 1),
  };
  /** The R stick leaves the drum for one crash. */
  const crash = loop([
    [0, 0],
    [60, 0, "inOut2"],
    [68, 1],
    [86, 1, "inOut2"],
    [96, 0],
    [100, 0],
  ]);
  // Height of the stick over the cymbal. Its lowest point at 75 percent lies inside 68 to 86,
  // where `crash` is 1, so the blow is all cymbal and no drum. The cymbal's tilt starts at 74.5
  // and the sparkle comes at 75, so these move together.
  const fall = loop([
    [0, 1],
    [66, 1, "in2"],
    [75, 0, "out"],
    [84, 0.9],
    [100, 1],
  ]);
  // Seconds into the loop, held at 0 before it and at its full length after it, so that the sticks
  // do not go on beating while the clip comes in or goes out.
  const inLoop = (t: number) => Math.min(Math.max(t - c0, 0), end - c0);
  const raised = (side: "L" | "R") => (t: number) => {
    // 0 up to 0.2 s, 1 from `c0` to `end`, and 0 again a tenth before the clip is over. Without it
    // the R stick, which is at its top at loop second 0, would already be up at the clip's start.
    const settled = smoothstep(0.2, c0, t) * (1 - smoothstep(end, duration - 0.1, t));
    return lift[side](inLoop(t)) * settled;
  };
  // The share of the cymbal in the R arm: 0 is all drum, 1 is all cymbal. Swing and aim use the
  // same share, so they change over together.
  const onCrash = (t: number) => sampleKeys(crash, t);
  // On the drum the swing goes from 44 at a hit to 84 at the top. On the cymbal it goes from 80
  // down to 40, and the R arm mixes the two by `onCrash`. The swings are sampled over the whole
  // clip because they are computed and not keyed.
  const arms: ChannelKeys = {
    "armL.swing": sampled((t) => arrive(t) * (44 + 40 * raised("L")(t)), 0, duration),
    "armR.swing": sampled(
      (t) =>
        arrive(t) *
        ((44 + 40 * raised("R")(t)) * (1 - onCrash(t)) +
          (40 + 40 * sampleKeys(fall, t)) * onCrash(t)),
      0,
      duration,
    ),
    "armR.raise": loop([
      [0, 2],
      [60, 2],
      [68, 66],
      [75, 54, "out"],
      [84, 70],
      [96, 2],
      [100, 2],
    ]),
    "armL.raise": loop([
      [0, 2],
      [100, 2],
    ]),
    "body.roll": loop([
      [0, 0],
      [60, 0],
      [67, 6],
      [75, -7, "out"],
      [90, 0],
      [100, 0],
    ]),
  };
  // Brings the arms from hanging to playing within 0.6 s, and back after the end. As a function
  // declaration it can be called by `arms` above it. A constant here would not be set yet if
  // `sampled` ran its callback at once.
  function arrive(t: number): number {
    return smoothstep(0, 0.6, t) * (1 - smoothstep(end + 0.1, duration, t));
  }
  // The point over the drum head for a stick at a given height. L takes -1 and R takes 1, so the
  // tips land 0.124 apart and do not cross. A hit aims 0.02 above the head, the top of the swing
  // 0.34 above it.
  const over = (side: -1 | 1, height: number): Triple => [
    DRUM.x + 0.062 * side,
    DRUM_HEAD_Y + 0.02 + 0.32 * height,
    DRUM.z + 0.03 + 0.05 * height,
  ];
  // Both sticks together, 0 to 2.25 s: the even entries are L's and the odd ones R's. From 2.5 on,
  // L beats alone, so its last hits are added by hand where the drum is placed. They have to match
  // `lift`.
  const hits = Array.from({ length: 10 }, (_, i) => 0.25 * i);
  // Two keys a hit, full size and then 0 after 0.12 s. Hits are at least 0.25 s apart, so the keys
  // of one are over before the next.
  const beaten = (times: readonly number[], size: number): Key[] =>
    times.flatMap((s): Key[] => [
      [r4(c0 + s), size, "out"],
      [r4(c0 + s + 0.12), 0, "linear"],
    ]);
  return weekClip("wk-drums", {
    name: "Drumming",
    note: "Drums with both sticks, and lets the cymbal crash at the end of the bar.",
    duration,
    cycle: stage.cycle,
    props: [
      { kind: "wk2-drumstick", hand: "l" },
      { kind: "wk2-drumstick", hand: "r" },
    ],
    items: [
      {
        model: "wk2-drum",
        x: DRUM.x,
        z: DRUM.z,
        keys: { hit: [[0, 0], ...beaten([...hits, 2.5, 3, 3.5], 1)] },
      },
      {
        model: "wk2-cymbal",
        x: CYMBAL.x,
        z: CYMBAL.z,
        keys: {
          tilt: [
            [0, 0],
            [at(74.5), 0, "out"],
            [at(77), 22, "sine"],
            [at(82), -14, "sine"],
            [at(88), 8, "sine"],
            [at(93), -4, "sine"],
            [at(97), 0],
          ],
        },
      },
    ],
    events: [
      { t: at(75), sym: "sparkle", at: "headR", dur: 0.7, n: 2 },
      { t: at(4), sym: "notes", at: "headL", dur: 1.6 },
      { t: at(50), sym: "notes", at: "headL", dur: 1.6 },
    ],
    keys: {
      ...arms,
      ...aimed(arms, "L", every(0.1, duration - 0.1), (t) => over(-1, raised("L")(t))),
      ...aimed(arms, "R", every(0.1, duration - 0.1), (t) => {
        const k = onCrash(t);
        const drumming = over(1, raised("R")(t));
        const crashing: Triple = [
          CYMBAL.x,
          CYMBAL_Y + 0.035 + 0.3 * sampleKeys(fall, t),
          CYMBAL.z + 0.04,
        ];
        // A straight blend between the two aims, so the stick sweeps from drum to cymbal without a
        // jump in the grip.
        const mixed = (axis: 0 | 1 | 2) => drumming[axis] * (1 - k) + crashing[axis] * k;
        return [mixed(0), mixed(1), mixed(2)];
      }),
      "propL.show": show,
      "propR.show": show,
      "head.pitch": loop([
        ...[0, 12.5, 25, 37.5, 50].flatMap((p): LoopFrame[] => [
          [p, 7, "out"],
          [p + 6.25, 0],
        ]),
        [68, -4],
        [75, 8, "out"],
        [86, -2],
        [100, 7],
      ]),
      "head.yaw": loop([
        [0, 0],
        [58, 0],
        [66, 22],
        [82, 22],
        [92, 0],
        [100, 0],
      ]),
      "head.roll": loop([
        [0, -4],
        [12.5, 4],
        [25, -4],
        [37.5, 4],
        [50, -4],
        [66, 4],
        [76, -7],
        [88, 3],
        [100, -4],
      ]),
      "eyes.x": loop([
        [0, 0],
        [56, 0],
        [60, 0.07],
        [84, 0.07],
        [90, 0],
        [100, 0],
      ]),
      "eyes.y": loop(
        [
          [0, -0.05],
          [56, -0.05],
          [62, -0.01],
          [84, -0.01],
          [92, -0.05],
          [100, -0.05],
        ],
        [[0.3, -0.05]],
      ),
      "eyes.lidB": loop([
        [0, 0],
        [73, 0],
        [77, 0.7],
        [92, 0.6],
        [97, 0],
        [100, 0],
      ]),
      "trunk.crouch": loop([
        ...[0, 12.5, 25, 37.5, 50].flatMap((p): LoopFrame[] => [
          [p, -0.014, "out"],
          [p + 6.25, 0.002],
        ]),
        [68, 0.024],
        [75, -0.03, "out"],
        [86, 0.004],
        [100, -0.014],
      ]),
    },
  });
}

/**
 * The microphone is not aimed point by point. One arm pose is chosen, one grip is worked out for
 * it, and both stay as they are while the L arm, head and body act out the song.
 */
function sing() {
  const stage = stageOf("sing");
  const { loop, at, duration } = stage;
  // Swing and raise of the R arm while singing. The arm's keys and the grip both come from this
  // pair, so a change here keeps them matched.
  const MIC: readonly [number, number] = [86, -2];
  // Worked out for the singing pose alone. The grip stays the same during the bow, when the swing
  // drops to 62, so the microphone tips along with the arm there.
  const [rx, ry, rz] = upright(MIC, { tilt: [56, 44] });
  // The long note ties several channels together between 52 and 72 percent: the L arm climbs from
  // 84 to 106, the lids close and the trunk rises. The tremble swells and fades inside that span,
  // from 54 to 73. The bow follows at 80 to 87, with body and head pitching together.
  return weekClip("wk-sing", {
    name: "Singing",
    note: "Sings a verse with feeling, holds the long high note, and takes a bow.",
    duration,
    cycle: stage.cycle,
    props: [{ kind: "wk2-microphone", hand: "r" }],
    events: [
      { t: at(3), sym: "notes", at: "headL", dur: 1.7 },
      { t: at(25), sym: "notes", at: "headR", dur: 1.6 },
      { t: at(46), sym: "notes", at: "headL", dur: 1.9 },
      { t: at(52), sym: "notes", at: "headR", dur: 1.7 },
      { t: at(84), sym: "heart", at: "headL", dur: 1 },
    ],
    keys: {
      "armR.swing": loop([
        [0, MIC[0]],
        [74, MIC[0]],
        [80, 62],
        [92, 62],
        [100, MIC[0]],
      ]),
      "armR.raise": loop([
        [0, MIC[1]],
        [100, MIC[1]],
      ]),
      "propR.rx": loop([
        [0, rx],
        [100, rx],
      ]),
      "propR.ry": loop([
        [0, ry],
        [100, ry],
      ]),
      "propR.rz": loop([
        [0, rz],
        [100, rz],
      ]),
      "propR.show": stage.show,
      // To the heart, out to the hall, then up and up with the long note.
      "armL.swing": loop([
        [0, 60],
        [16, 60],
        [22, 20],
        [34, 20],
        [40, 62],
        [45, 62, "in"],
        [52, 18],
        [72, 14],
        [80, 70],
        [92, 70],
        [100, 60],
      ]),
      "armL.raise": loop([
        [0, -8],
        [16, -8],
        [22, 58],
        [28, 48],
        [34, 60],
        [40, -8],
        [45, -9, "in"],
        [52, 84, "out"],
        [60, 92],
        [66, 100],
        [72, 106],
        [80, -6],
        [92, -6],
        [100, -8],
      ]),
      "body.roll": loop([
        [0, -4],
        [12, 4],
        [25, -4],
        [38, 4],
        [46, -2],
        [54, 5],
        [72, 7],
        [80, 0],
        [94, 0],
        [100, -4],
      ]),
      "body.pitch": loop([
        [0, 0],
        [44, 3],
        [52, -3],
        [72, -6],
        [80, 18],
        [87, 18],
        [95, 0],
        [100, 0],
      ]),
      "head.roll": loop([
        [0, -7],
        [12, 6],
        [25, -7],
        [38, 6],
        [46, 0],
        [56, -8],
        [72, -10],
        [80, 0],
        [94, 0],
        [100, -7],
      ]),
      "head.pitch": {
        keys: loop([
          [0, 0],
          [44, 4],
          [52, -6],
          [72, -12],
          [80, 14],
          [87, 14],
          [95, 0],
          [100, 0],
        ]),
        // The voice trembles on the long note.
        osc: {
          f: 5,
          amp: [
            [at(54), 0],
            [at(58), 1.2],
            [at(70), 1.6],
            [at(73), 0],
          ],
        },
      },
      "head.yaw": loop([
        [0, 0],
        [12, 8],
        [25, -8],
        [38, 8],
        [50, 0],
        [100, 0],
      ]),
      "eyes.lidB": loop([
        [0, 0.2],
        [10, 0],
        [20, 0],
        [26, 0.6],
        [36, 0.6],
        [42, 0],
        [76, 0],
        [90, 0.7],
        [96, 0.4],
        [100, 0.2],
      ]),
      "eyes.lidT": loop([
        [0, 0],
        [46, 0],
        [54, 0.82],
        [72, 0.9],
        [78, 0.4],
        [88, 0],
        [100, 0],
      ]),
      "eyes.sy": loop([
        [0, 1],
        [44, 1],
        [48, 1.12],
        [53, 1],
        [100, 1],
      ]),
      "trunk.crouch": loop([
        [0, -0.01],
        [6, 0.006],
        [12, -0.01],
        [19, 0.006],
        [25, -0.01],
        [32, 0.006],
        [38, -0.01],
        [45, -0.032, "out"],
        [53, 0.02],
        [72, 0.034],
        [78, -0.01],
        [100, -0.01],
      ]),
    },
  });
}

/**
 * The bowl moves with the L arm, so the whisk is aimed at the bowl as the hand holds it at that
 * moment and not at a fixed place. `rounds` leads the whisk around in it, and `tasting` takes it
 * out to be tried and back again.
 */
function bake() {
  const stage = stageOf("bake");
  const { loop, at, duration, c0 } = stage;
  // Kept apart from the whisk arm's keys, because `target` needs the L palm from it.
  const bowlArm = carried(stage, "L", [
    [0, 50, -7],
    [40, 50, -7],
    [45, 54, -8],
    [52, 48, -7],
    [60, 46, -7],
    [86, 50, -7],
    [100, 50, -7],
  ]);
  const arms: ChannelKeys = {
    "armR.swing": loop([
      [0, 86],
      [50, 86],
      [56, 92],
      [74, 92],
      [82, 86],
      [100, 86],
    ]),
    "armR.raise": loop([
      [0, -9],
      [50, -9],
      [58, 8],
      [74, 8],
      [82, -9],
      [100, -9],
    ]),
  };
  /** Four rounds, then two quick ones. */
  const rounds = (t: number) => {
    // How far into an eight-second span from `c0` the time is, in percent. It lines up with the
    // other percents of this clip as long as the loop lasts eight seconds.
    const u = ((t - c0) / 8) * 100;
    // One round per 10 percent up to 40, then one per 5. So 25 percent is 2.5 rounds, 45 is 5, and
    // from 50 on it stays at 6. Both halves give 4 at 40, so the whisk does not jump, and a whole
    // number at the end puts it where the next loop begins.
    return u < 40 ? u / 10 : Math.min(6, 4 + (u - 40) / 5);
  };
  // 0 is in the bowl, 1 is at the tasting point. It leaves 0 at 50 percent, just when the last
  // round is done.
  const tasting = loop([
    [0, 0],
    [50, 0],
    [57, 1],
    [72, 1],
    [81, 0],
    [100, 0],
  ]);
  const target = (t: number): Triple => {
    // The x is turned round because the L hand's frame is mirrored and `BOWL_AT` is not.
    const [x, y, z] = transform(palmFrame(bowlArm, "L", t), [-BOWL_AT[0], BOWL_AT[1], BOWL_AT[2]]);
    // Before `c0` the rounds would count below zero and the whisk would stir on its way in, so the
    // time is held at `c0`.
    const angle = -TURN * rounds(Math.max(c0, t));
    const k = sampleKeys(tasting, t);
    const mixed = (from: number, to: number) => from * (1 - k) + to * k;
    // In the bowl the whisk circles 0.035 from the middle and 0.02 below it. As `tasting` rises,
    // the circle shrinks along with the bowl's share, and at 1 the aim is the fixed point alone.
    return [
      mixed(x + 0.035 * Math.cos(angle), 0.08),
      mixed(y - 0.02, 0.62),
      mixed(z + 0.035 * Math.sin(angle), 0.4),
    ];
  };
  // The body sways at 1.25, the pace of the first four rounds: 3.2 s for four is 0.8 s each. The
  // puff at 46 percent falls in the quick rounds, and the sway is gone by 54, before the tasting.
  return weekClip("wk-bake", {
    name: "Baking",
    note: "Stirs the batter, faster and faster, tastes it, and finds it perfect.",
    duration,
    cycle: stage.cycle,
    props: [
      { kind: "wk2-mixing-bowl", hand: "l" },
      { kind: "wk2-whisk", hand: "r" },
      { kind: "wk2-chef-hat", hand: "head" },
    ],
    events: [
      { t: at(46), fx: "puff", at: "chest", power: 0.5 },
      { t: at(66), sym: "heart", at: "headL", dur: 1.5 },
    ],
    keys: {
      ...bowlArm,
      ...arms,
      ...aimed(arms, "R", every(0.1, duration - 0.1), target),
      "propL.show": stage.show,
      "propR.show": stage.show,
      "propH.show": stage.show,
      "body.roll": {
        keys: loop([
          [0, 0],
          [100, 0],
        ]),
        osc: {
          f: 1.25,
          amp: [
            [0.5, 0],
            [c0, 1.6],
            [at(40), 1.6],
            [at(50), 3],
            [at(54), 0],
            [at(84), 0],
            [at(100), 1.6],
            [duration - 0.2, 0],
          ],
        },
      },
      "head.pitch": loop([
        [0, 7],
        [38, 7],
        [44, 9],
        [52, 2],
        [58, 4],
        [63, 6],
        [68, -6],
        [80, -4],
        [90, 7],
        [100, 7],
      ]),
      "head.roll": loop([
        [0, 3],
        [12, -3],
        [25, 3],
        [38, -3],
        [50, 0],
        [60, -5],
        [68, 7],
        [74, -5],
        [80, 5],
        [90, 0],
        [100, 3],
      ]),
      "eyes.x": loop([
        [0, 0],
        [50, 0],
        [56, 0.03],
        [64, 0.03],
        [70, 0],
        [100, 0],
      ]),
      "eyes.y": loop(
        [
          [0, -0.055],
          [50, -0.055],
          [56, -0.03],
          [64, -0.03],
          [69, 0.01],
          [84, 0.01],
          [90, -0.055],
          [100, -0.055],
        ],
        [[0.3, -0.05]],
      ),
      "eyes.lidT": loop([
        [0, 0],
        [37, 0],
        [41, 0.28],
        [49, 0.28],
        [52, 0],
        [60, 0],
        [63, 0.8],
        [66, 0.8, "out"],
        [68, 0],
        [100, 0],
      ]),
      "eyes.lidB": loop([
        [0, 0],
        [66, 0],
        [69, 0.75],
        [84, 0.7],
        [89, 0],
        [100, 0],
      ]),
      "trunk.crouch": loop([
        [0, 0],
        [40, 0],
        [44, -0.02],
        [50, -0.02],
        [54, 0.006],
        [64, 0],
        [67, -0.02, "out"],
        [70, 0.024],
        [74, -0.01],
        [78, 0.014],
        [84, 0],
        [100, 0],
      ]),
    },
  });
}

/**
 * Built once as the module loads, so `EASEL`, `STRUM`, `DRUM` and `CYMBAL` have to be set above
 * this line.
 */
export const making = [paint(), guitar(), drums(), sing(), bake()];
