/**
 * NAME     moves: what the Moxels do only in their office
 * PURPOSE  They join the day's activities in the 2D world, with their props and choreography.
 * SCOPE    TeamWorldMoves. The track notation is described in `moxel/character/art/motion.ts`.
 * NOTES    Judge a change on the office sheet of `dev/previews/moxel/day.ts`. The office itself stands around them, so
 *          furniture is never a prop.
 */
import { type Activity, type DayState, enlarged, prop } from "../moxel/character/art/activity.ts";
import { drift, swing } from "../moxel/character/art/motion.ts";
import {
  ball,
  BLUE,
  box,
  CORAL,
  CREAM,
  dot,
  flat,
  INK,
  line,
  ORANGE,
  oval,
  part,
  patch,
  place,
  PURPLE,
  RED,
  shape,
  SKY,
  SLATE,
  sparkle,
  STEEL,
  TEAL,
  WOOD,
  YELLOW,
} from "../moxel/character/art/shapes.ts";
import { floaterLayer } from "../moxel/character/world/floaters.ts";
import { type Extension, MoxelWorld } from "../moxel/character/world/index.ts";
import { SHORT_CLIP_IDS } from "../moxel3d/clips/ids.ts";

/**
 * The order of these ids carries over to STATES, and each id is used again as the name of the
 * state, of its motion and, behind hq-, of its held props. Changing an id therefore changes all
 * three together, as long as the key in MOVES follows.
 */
const MOVE_IDS = SHORT_CLIP_IDS.office;
/**
 * Taken from the list itself, so that the record of MOVES is checked against it: an id without
 * choreography is a type error.
 */
export type MoveId = (typeof MOVE_IDS)[number];

/**
 * One entry feeds two places. The loop, the floaters and whether there are props go into STATES,
 * while still and tracks become the motion that install registers. The props themselves are handed
 * over through HELD.
 */
interface Move extends Activity {
  /** Seconds. */
  loop: number;
  /**
   * Name of a floater layer. The value "sparks" does more than the others: install also mixes the
   * SPARKS tracks into the motion of a move that has it.
   */
  floaters?: string;
}

/**
 * The box runs from x 44 to 80 and from y 101 to 128, so its middle is at x 62, which both moves
 * that use it take as their x. "carry" sets its part at y 128, the bottom edge, and "post" at y
 * 115, about the middle, around which the parcel shrinks as it leaves. The cream strips follow the
 * wood in the string so that they are painted over it.
 */
const PARCEL =
  box(44, 101, 36, 27, 3, WOOD) + flat(58, 101, 8, 27, 0, CREAM) + flat(47, 119, 9, 5, 1, CREAM);

/**
 * Track keys such as pong, stick or ball0 name a part drawn in the same move's props, so both have
 * to be renamed together; keys such as armR or rig belong to the figure. A repeat written with
 * "every" has to fit its loop a whole number of times, or the motion would jump where the loop
 * starts over: 3.2 holds two rounds of 1.6, and 4.8 holds four of 1.2. In "juggle" the three balls
 * share one path of 1.2 seconds and start 0.4 apart, a third of it, so they stay evenly spread.
 */
const MOVES: Readonly<Record<MoveId, Move>> = {
  pingpong: {
    loop: 3.2,
    still: 0.1,
    props: [
      enlarged(1.25, "r:front", line("M0 4V-6", WOOD, 4), oval(0, -13, 8.4, 9.4, RED)),
      prop("prop-front", part("pong", 117, 92, ball(117, 92, 3.6, CREAM))),
    ],
    tracks: {
      armR: "every 1.6: 0,1.5 a72; 0.16 a96; 0.5,1.1 a52",
      armL: swing(1.6, "a26", "a12"),
      pong: "every 1.6: 0; 0.3 x14 y-12; 0.6 x28 y10; 0.75 x30 y4; 1.05 x24 y-14; 1.35 x10 y-12",
      rig: "every 1.6: 0 x2 r2; 0.7,1 x-2 r-2",
      eyes: "every 1.6: 0,1.5 x5 y3; 0.7 x9 y4",
      legR: swing(0.8, "", "y-1.5 r-4"),
    },
  },
  arcade: {
    loop: 6.4,
    still: 0.9,
    props: [
      prop(
        "torso",
        shape("M38 113h48l5 17q0 3-3 3H36q-3 0-3-3Z", SLATE),
        part("stick", 47, 123, line("M47 123V110", STEEL, 3), ball(47, 108, 4.4, RED)),
        part("press", 0, 0, dot(70, 120, 3, YELLOW), dot(78, 125, 3, TEAL)),
      ),
    ],
    tracks: {
      stick: "0,4.9; 0.5,1.1,3.2 r-16; 0.8,1.9,3.7 r16; 2.6,4.2 r-8",
      armL: "0,4.9 a-12; 0.5,1.1,3.2 a-5; 0.8,1.9,3.7 a-22; 5.3,6 a104",
      armR: "0..4.8/0.4 a-18; 0.2..4.6/0.4 a-10; 5.3,6 a104",
      press: swing(0.4, "", "y0.8"),
      trunk: "0,4.8; 0.6,1.1 r-5; 1.7,2.2 r5; 3.2 r-5; 3.8 r4",
      rig: "0,4.9; 5.1 sy0.95; 5.4 y-7; 5.7",
      eyes: "0,4.9 y4; 0.7,3.2 x-4 y4; 1.9,3.8 x4 y4; 5.3,6 y-3",
      lids: "0,4.8 sy0.8; 5.3,6 sy0.3",
    },
  },
  whiteboard: {
    loop: 7.2,
    still: 3.1,
    props: [
      enlarged(1.2, "r:front", place(0, -2, box(-2.4, -13, 4.8, 17, 2, INK), 24)),
      prop(
        "prop-front",
        part("ink1", 112, 66, line("M112 66q8-7 14 0t12-2", INK, 2.6)),
        part("ink2", 112, 80, line("M112 80h20", INK, 2.6)),
      ),
    ],
    tracks: {
      armR: "0,4 a96; 0.5,1.3 a104; 0.9,1.7 a98; 2.3,3.1 a92; 2.7,3.5 a84; 4.6,6.4 a24",
      armL: "0,4 a8; 4.7,6.2 a-118",
      ink1: "0,0.3 sx0.05 o0; 0.4 sx0.1; 1.8,6.5; 7 o0",
      ink2: "0,2.1 sx0.05 o0; 2.2 sx0.1; 3.6,6.5; 7 o0",
      eyes: "0,3.9 x8 y-2; 4.6,6.4 x6 y-4",
      head: "0,3.9 r3; 4.8,5.5,6.2 r7; 5.1,5.9 r9",
      lids: "0; 4.8,6.2 sy0.75",
    },
  },
  present: {
    loop: 8,
    still: 1.2,
    props: [enlarged(1.15, "r:front", line("M-2 5L15-24", WOOD, 2.8), dot(15.5, -25, 2.8, RED))],
    tracks: {
      armR: "0,2.4 a88; 0.6,1.8 a100; 1.2 a92; 3.2,4.8 a30; 5.6,7.2 a92; 6.4 a104",
      armL: "0,2.6 a10; 3.2,4.6 a66; 3.9 a48; 5.4 a12",
      head: "0,2.4 r5; 3.2,4.6 r-5; 3.9 r-3 y2; 5.6,7.2 r5",
      eyes: "0,2.2 x8 y-4; 3.1,4.8; 5.7,7.3 x8 y-4",
      lids: "0; 3.4,4.5 sy0.4; 5",
    },
  },
  coffeepour: {
    loop: 6,
    still: 2.2,
    props: [
      enlarged(
        1.15,
        "l:front",
        part("steam", 0, -8, line("M-3-9q-3-3 0-6M3-9q-3-3 0-6", "#D5DCE0", 2)),
        box(-7, -8, 14, 14, 3, CREAM),
        part("fill", 0, 5, flat(-5.4, -6.5, 10.8, 3, 1.5, "#8D5A36")),
      ),
      enlarged(
        1.15,
        "r:front",
        line("M-9-13h-7", SLATE, 3),
        shape("M-13-16H5l3 19q0 3-3 3H-13q-3 0-3-3Z", STEEL),
        flat(-12, -4, 16, 8, 2, "#8D5A36"),
      ),
      prop("prop-front", part("stream", 55, 112, line("M55 104v12", "#8D5A36", 2.6))),
    ],
    tracks: {
      armL: "0 a-30",
      armR: "0,0.6,4.4 a-14; 1.2,3.4 a-58 t-34; 5,5.6 a4",
      stream: "0,1.1 o0; 1.3,3.2; 3.4 o0",
      head: "0,4.2 r-3 y2; 4.8,5.6 r2",
      eyes: "0,4 x-6 y6; 4.8,5.6",
      lids: "0,4.2; 4.7,5.6 sy0.35",
      steam: drift(2, 0, -6),
    },
  },
  carry: {
    loop: 2.1,
    still: 0.3,
    props: [prop("torso", part("parcel", 62, 128, PARCEL))],
    tracks: {
      rig: "every 1.05: 0 r-2.5; 0.26,0.79 y-3; 0.525 r2.5",
      legL: "every 1.05: 0; 0.26 y-1; 0.525 y-5 r16; 0.79 y-1",
      legR: "every 1.05: 0 y-5 r-16; 0.26 y-1; 0.525; 0.79 y-1",
      arms: "0 a-20",
      parcel: swing(0.525, "", "y-1.2"),
      lids: "0 sy0.5",
    },
  },
  post: {
    loop: 2.4,
    still: 0.5,
    props: [prop("prop-front", part("parcel", 62, 115, PARCEL))],
    tracks: {
      parcel: "0,0.3; 0.9 x34 y-14 s0.8; 1.3 x52 y-6 s0.55; 1.5 x58 s0.3 o0; 2.3 o0",
      armR: "0,0.3 a-20; 0.9,1.4 a88; 2 a24",
      armL: "0,0.3 a-20; 0.9 a-60; 1.5 a6",
      rig: "0; 0.9,1.4 r4; 1.8 y-3; 2.1",
      eyes: "0 y4; 0.9,1.4 x9 y2; 1.8,2.2",
      lids: "0,1.4; 1.7,2.3 sy0.3",
    },
  },
  cheer: {
    loop: 1.6,
    still: 0.45,
    floaters: "sparks",
    tracks: {
      rig: "every 0.8: 0 sy0.94; 0.16; 0.4 y-13; 0.66",
      arms: "every 0.8: 0 a86; 0.4 a118",
      legs: "every 0.8: 0,0.16; 0.4 r9; 0.64",
      head: swing(1.6, "r-4", "r4"),
      lids: "0 sy0.26",
    },
  },
  wave: {
    loop: 5.4,
    still: 0.6,
    tracks: {
      armR: "0,0.8,1.6 a122 t-14; 0.4,1.2,2 a96 t14; 2.6,4.8",
      armL: "0,2 a14; 2.6",
      head: "0,2 r-6; 2.8,4.6",
      rig: "0; 0.3 y-4; 0.6",
      lids: "0,2.2 sy0.28; 2.8,4.9",
    },
  },
  plane: {
    loop: 6,
    still: 1.5,
    props: [
      prop(
        "prop-front",
        part(
          "plane",
          112,
          78,
          place(
            112,
            78,
            shape("M-13 3L15-7L3 9L-1 4Z", CREAM) + patch("M-1 4L15-7L1 6.5L1 11Z", STEEL),
            0,
            1.1,
          ),
        ),
      ),
    ],
    tracks: {
      armR: "0,0.5 a84; 0.8 a58; 1.1 a112; 1.8,4.4 a20; 5,5.6 a84",
      plane:
        "0,0.5; 0.8 x-6 y6; 1.1 x6 y-10; 2 x30 y-40 r-18; 2.9 x-40 y-76 r-40 s0.8; 3.9 x-112 y-44 r30 s0.9; 4.6 x-60 y8 r8; 5.2 x-8 y2",
      eyes: "0,0.9 x7 y-1; 2 x8 y-8; 2.9 y-9; 3.9 x-9 y-3; 4.7 x2 y5; 5.3 x7",
      head: "0,1 r2; 2 r4 y-2; 3 y-3; 3.9 r-6; 5 r2",
      lids: "0; 1.8,4 s1.08; 4.8",
    },
  },
  juggle: {
    loop: 3.6,
    still: 0.25,
    props: [
      prop(
        "prop-front",
        ...[CORAL, YELLOW, TEAL].map((colour, i) =>
          part(`ball${i}`, 26, 104, ball(26, 104, 5.4, colour)),
        ),
      ),
    ],
    tracks: {
      ...Object.fromEntries(
        [0, 0.4, 0.8].map((start, i) => [
          `ball${i}`,
          `every 1.2 from ${start}: 0; 0.2 x10 y-66; 0.4 x36 y-100; 0.6 x62 y-66; 0.8 x72; 1 x36 y10`,
        ]),
      ),
      armL: swing(0.4, "a42", "a56"),
      armR: swing(0.4, "a56", "a42"),
      head: swing(1.2, "r-2 y-1", "r2 y-1"),
      eyes: "every 1.2: 0 x-5 y-6; 0.4 y-9; 0.8 x5 y-6",
      lids: "0 s1.05",
    },
  },
  sweep: {
    loop: 4.8,
    still: 0.5,
    props: [
      prop(
        "prop-front",
        part(
          "broom",
          98,
          100,
          line("M96 82L107 126", WOOD, 3.6),
          place(
            108,
            128,
            shape("M-9-3H9l5 13H-14Z", YELLOW) + flat(-9, -5, 18, 4, 1.5, CORAL),
            -14,
          ),
        ),
      ),
      prop(
        "floor-front",
        part("dust", 126, 136, dot(122, 137, 2.4, STEEL), dot(130, 134, 3.2, STEEL)),
      ),
    ],
    tracks: {
      broom: swing(1.2, "r8", "r-16"),
      armR: swing(1.2, "a30", "a48"),
      armL: swing(1.2, "a-44", "a-62"),
      rig: swing(1.2, "r-1.5", "r2.5"),
      dust: "every 1.2: 0 x-4 o0; 0.3 o0; 0.6 x2; 1.1 x12 y-6 s1.4 o0",
      eyes: "0 x7 y6",
      lids: "0,3.4; 3.7,4.4 sy0.35",
    },
  },
  dance: {
    loop: 4.8,
    still: 0.3,
    floaters: "notes",
    tracks: {
      rig: "every 1.2: 0 x-5 r-5; 0.3 y-5; 0.6 x5 r5; 0.9 y-5",
      trunk: swing(0.6, "", "sy0.96"),
      armL: "every 2.4: 0,0.6 a112; 0.3 a92; 1.2,1.8 a24; 1.5 a44",
      armR: "every 2.4: 0,0.6 a24; 0.3 a44; 1.2,1.8 a112; 1.5 a92",
      legL: "every 1.2: 0; 0.6 y-5 r14",
      legR: "every 1.2: 0 y-5 r-14; 0.6",
      head: swing(1.2, "r7", "r-7"),
      lids: "0,3.4 sy0.28; 3.7,4.4",
    },
  },
  mist: {
    loop: 4,
    still: 0.55,
    props: [
      enlarged(
        1.15,
        "r:front",
        box(-6, -8, 12, 17, 4, SKY),
        flat(-4, -1, 8, 7, 2, BLUE),
        shape("M-5-14H7v4H2v3H-3v-3Z", PURPLE),
        line("M7-12h4", SLATE, 2.4),
      ),
      prop(
        "prop-front",
        part(
          "puff",
          122,
          96,
          dot(124, 92, 2.4, SKY),
          dot(131, 97, 3, SKY),
          dot(133, 88, 2.4, BLUE),
        ),
      ),
    ],
    tracks: {
      armR: "0,1,2 a74; 0.3,1.3,2.3 a70; 2.9,3.5 a30",
      puff: "0,0.3,1,1.3,2,2.3 x-8 s0.4 o0; 0.5,1.5,2.5; 0.95,1.95,2.95 x8 s1.3 o0",
      armL: "0,2.6 a8; 3,3.6 a50",
      head: "0,2.4 r4; 3,3.6 r-4",
      eyes: "0,2.6 x8 y3; 3,3.6",
      lids: "0,2.4; 2.9,3.7 sy0.35",
    },
  },
};

/**
 * The keys match the part names in FLOATERS. The sparks on the left and right drift outwards as
 * they rise, and the middle one goes straight up. Their 0.8 seconds equal one jump of "cheer" and
 * fit its loop of 1.6 twice, while the last argument, 0.2 or 0.5, keeps them from moving in step.
 */
const SPARKS = {
  spark1: drift(0.8, -10, -22),
  spark2: drift(0.8, 10, -22, 0.2),
  spark3: drift(0.8, 0, -16, 0.5),
};

/**
 * Built once when the module loads, but the character's world knows nothing of these states until
 * install hands them over.
 */
const STATES: readonly DayState[] = MOVE_IDS.map((id) => {
  const { loop, floaters, props } = MOVES[id];
  // motion repeats the id because install files each motion under that same id. dur is 20 for each
  // move, whatever its loop. held stays undefined for a move without props, which is the case for
  // "cheer", "wave" and "dance".
  return Object.freeze({ id, motion: id, loop, dur: 20, floaters, held: props && `hq-${id}` });
});
/**
 * The hq- keys must be spelled exactly as in STATES, since the string is the only link between a
 * state and its props. A move without props gets an empty list here, though its state names no
 * held set.
 */
const HELD: NonNullable<Extension["held"]> = Object.fromEntries(
  MOVE_IDS.map((id) => [`hq-${id}`, MOVES[id].props ?? []]),
);
/**
 * The key is the value that "cheer" has in its floaters field. Two sparks stand at the same height
 * near the sides, at x 2 and 122, and the third sits higher up at x 62, midway between them. Each
 * part needs a track of the same name in SPARKS to move.
 */
const FLOATERS: NonNullable<Extension["floaters"]> = {
  sparks: floaterLayer(
    part("spark1", 2, 34, sparkle(2, 34, 8, ORANGE)),
    part("spark2", 122, 34, sparkle(122, 34, 8)),
    part("spark3", 62, 14, sparkle(62, 14, 7, CORAL)),
  ),
};

/** Returns the ids that it added: none on a repeat. */
function install(): string[] {
  // One motion for each move, filed under the id that its state gives as motion. The tracks of
  // MOVES are passed on as they are, except for a move with sparks, which gets a new object so
  // that MOVES is not changed.
  const motions = Object.fromEntries(
    MOVE_IDS.map((id) => {
      const { still, tracks, floaters } = MOVES[id];
      // The move's own tracks are spread last, so they would win over a spark track of the same
      // name. For "cheer" this gives eight tracks: three for the sparks and its own five.
      return [id, { still, tracks: floaters === "sparks" ? { ...SPARKS, ...tracks } : tracks }];
    }),
  );
  // All four go over in one call because they refer to each other by name: a state points to its
  // motion, its held props and its floaters, and the motion moves parts that the props and
  // floaters draw.
  return MoxelWorld.extend({ states: STATES, held: HELD, floaters: FLOATERS, motions });
}

/**
 * Importing this object registers nothing; a caller has to run install first for the world to know
 * the moves. The motions are not among the fields, as they are put together only inside install.
 * The freeze covers just this outer object, so HELD and FLOATERS are still the same changeable
 * objects that install passes on.
 */
export const TeamWorldMoves = Object.freeze({ STATES, HELD, FLOATERS, install });
