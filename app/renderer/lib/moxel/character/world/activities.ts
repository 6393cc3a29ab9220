/**
 * NAME     activities: the props and choreography of each state of Moxel's day
 * PURPOSE  A prop and the motion that handles it are tuned together, so they stand together.
 * SCOPE    Data only. The track notation is described in `art/motion.ts`.
 * NOTES    Judge a change on the sheets of `dev/previews/moxel/day.ts`.
 */
import type { DayId } from "../activity-ids.ts";
import { type Activity, type HeldPart, enlarged, prop } from "../art/activity.ts";
import { drift, popIn, swing } from "../art/motion.ts";
import {
  ball,
  BLUE,
  box,
  BROWN,
  CORAL,
  CREAM,
  dot,
  flat,
  GREEN,
  headphones,
  INK,
  line,
  ORANGE,
  oval,
  part,
  patch,
  PINE,
  PINK,
  place,
  PURPLE,
  RED,
  shape,
  SKY,
  SLATE,
  sparkle,
  steam,
  STEEL,
  WOOD,
  YELLOW,
} from "../art/shapes.ts";
import { type ClayPalette, moxelSkinPalette } from "../skins.ts";

/**
 * Upper half of the skipping rope, which `exercise` mounts behind Moxel as `rope-up`. The curve is
 * symmetric about x 62: it leaves (24, 116), peaks at y 16 and comes down to (100, 116).
 * `rope-down` is drawn between the same two points and both parts are given 62, 116, so the halves
 * join at the same ends; move an end here and the other path must move with it. The constant has
 * to stay above `DAY_ACTIVITIES`, whose initialiser reads it as the module loads.
 */
const ROPE = line("M24 116C-26 86-6 16 62 16S150 86 100 116", CORAL, 2.8);

/**
 * The `Record` type makes a missing or misspelt `DayId` a compile error, but track keys are plain
 * names that must match a rig part or a name given to `part`. Tracks of one state share a
 * timeline, so retiming one means retiming its partners. In `cooking` the egg leaves at 3.8, the
 * pan arm flicks to a-16 at 3.9, the eyes look up at 4.25, the egg peaks at 4.27 and is down at
 * 4.7. It then stays at r360, which looks like its start, so the loop can begin again without a
 * visible turn back.
 */
export const DAY_ACTIVITIES: Readonly<Record<DayId, Activity>> = {
  waking: {
    still: 1.05,
    props: [
      prop(
        "floor-back",
        part(
          "clock",
          6,
          138,
          line("M-1 133l-3 4M13 133l3 4M6 113v-4", SLATE, 2.6),
          place(-3, 113, shape("M-6 2a6 6 0 0 1 12 0Z", YELLOW), -35),
          place(15, 113, shape("M-6 2a6 6 0 0 1 12 0Z", YELLOW), 35),
          ball(6, 124, 12.5, CORAL),
          dot(6, 124, 9, CREAM),
          line("M6 118v6l4 3", INK, 1.8),
        ),
        part("ring", 6, 120, line("M-11 107q2-5 7-7M1 101q5-2 10 0M16 100q5 2 7 7", RED, 2.2)),
      ),
    ],
    tracks: {
      rig: "0,0.7; 0.88 y-7; 1.1; 1.4 x2 r4; 1.7 x-7 r-5; 2.4 x-7 r-5 sy0.96; 2.8; 3.1 sy0.93 sx1.02; 3.5 y-3 sy1.05 r-4; 4 y-3 sy1.05 r4; 4.35 sy0.97; 4.6; 4.85,5.15 r-2; 5,5.3 r2; 5.6",
      head: "0 r7 y2; 0.7 r8 y3; 0.85 y-2; 1.15,1.7 r-5; 2.4 r-6 y2; 3.1 y2; 3.6,4.2 y-1; 4.6..5.2/0.3 r-7; 4.75..5.35/0.3 r7; 5.6,6.3",
      eyes: "0,0.7 y3; 0.85; 1.1,2.4 x-7 y4; 2.9,6.3",
      eyeR: "0,0.72 sy0.14; 0.82,1.3 s1.15; 1.8; 2.3 sy0.5; 2.9; 3.4,5.3 sy0.16; 5.55,5.75,5.95; 5.65,5.85 sy0.1; 6.4 sy0.5; 6.7 sy0.14",
      eyeL: "0,0.82 sy0.14; 0.94,1.3 s1.15; 1.8; 2.3 sy0.5; 2.9; 3.4,5.3 sy0.16; 5.55,5.75,5.95; 5.65,5.85 sy0.1; 6.4 sy0.5; 6.7 sy0.14",
      armL: "0,0.7; 0.9 a55; 1.15 a35; 1.5 a130; 1.7,2.5 a72; 2.75 a105; 3.1 a-10; 3.5,4.1 a112; 4.4; 4.9,5.2 a20; 5.05,5.5",
      armR: "0,0.7; 0.9 a55; 1.3,2.6 a15; 3.1 a-10; 3.5,4.1 a112; 4.4; 5.05,5.35 a20; 4.9,5.2,5.6",
      clock:
        "0,0.7; 0.76..1.6/0.14 r-8; 0.83..1.6/0.14 r8; 1.7; 1.8,2.6 sy0.8 sx1.12; 2.75 sy1.1; 2.95",
      ring: "0,0.68 o0; 0.75..1.6/0.28; 0.89..1.6/0.28 s1.1; 1.75 o0",
    },
  },
  coffee: {
    still: 0.8,
    props: [
      enlarged(
        1.15,
        "r:front",
        line("M-6-7q9-1 8 5t-8 5", CREAM, 3.4),
        shape("M-27-12h22v15q0 7-7 7h-8q-7 0-7-7Z", CREAM),
        flat(-27, -3, 22, 5, 0, CORAL),
        oval(-16, -12, 11, 3.2, CREAM),
        part("brew", -16, -12, oval(-16, -11.8, 8.8, 2.2, BROWN)),
        steam(-16, -16),
      ),
    ],
    tracks: {
      armR: "0,1 a-8; 1.3 a4; 2 a-82; 2.2,2.7 a-88 t22; 2.45,2.95 a-92 t34; 3.2 a-82 t8; 3.8 a-4 t-6; 4.1 a-8",
      armL: "0,3.9 a8; 4.2,4.55,4.9 a-22; 4.38,4.72 a-48; 5.3 a8",
      trunk: "0,1; 1.35 r-2; 2,3.9; 4.3 sy1.04; 5 sy0.99; 5.4",
      head: "0,1.3; 2,2.7,3.1 r3 y2; 2.45,2.95 r1 y-0.5; 3.7; 4.4 r-4; 5.3",
      eyes: "0,1.9 x3 y5; 2.3,4.9; 5.3 x3 y5",
      lids: "0,1.1; 1.3 s1.1; 1.9; 2.1,3.2 sy0.14; 3.7; 4.1,4.9 sy0.5; 5.2,5.5; 5.35 sy0.1",
      brew: "0,3.3; 3.6 r-14; 3.9 r10; 4.2 r-5; 4.5",
      steam: drift(2, 0, -6),
    },
  },
  cooking: {
    still: 4.1,
    props: [
      enlarged(
        1.1,
        "l:front",
        line("M-3 0L14 2", BROWN, 5),
        shape("M11 0h46q-2 13-14 13H25q-12 0-14-13Z", SLATE),
        oval(34, 0, 23, 7, SLATE),
        oval(34, 0.4, 20, 5.2, INK),
        part(
          "egg",
          33,
          0,
          shape("M21 0q0-5 8-5q5-2 10 0q7 1 6 5q0 4-9 4q-6 2-10 0q-5 0-5-4Z", CREAM),
          oval(33, -1, 5, 3.6, ORANGE),
        ),
      ),
      prop(
        "r:front",
        place(
          0,
          0,
          line("M7 0H-12", WOOD, 3.6) +
            box(-25, -5, 14, 10, 2.5, STEEL) +
            line("M-22-1.8h7M-22 1.8h7", SLATE, 1),
          -28,
        ),
      ),
    ],
    tracks: {
      armL: "0,3.4 a4; 3.65 a10 t9; 3.9 a-16 t-16; 4.4 a4; 4.7 a4; 4.85 a8 t7; 5.2 a4",
      armR: "0..3.6/1.2 a58; 0.4..2.8/1.2 a74 t-10; 0.8..3.2/1.2 a44 t6; 3.9,5.1 a84 t100; 5.8 a58",
      egg: "0,3.8; 4.27 y-26 r180 s1.15; 4.7 r360; 4.82 r360 sy0.6 sx1.15; 5,6.4 r360",
      eyes: "0..3.6/1.2 x5 y5; 0.6..3/1.2 x1 y6; 4.25 x3 y-6; 4.75 x3 y6; 5.3",
      head: "0,3.7 r2; 4.25 y-2; 4.8,5.1,5.6 r2; 5.35 y3",
      lids: "0,3.8; 4.2 s1.1; 4.9; 5.2,5.5 sy0.45; 5.8",
    },
  },
  reading: {
    still: 1,
    props: [
      prop(
        "prop-front",
        shape("M33 107l29 3 29-3v26l-29 3-29-3Z", PURPLE),
        shape("M36 104q15-3 26 4v25q-11-6-26-3Z", CREAM),
        shape("M88 104q-15-3-26 4v25q11-6 26-3Z", CREAM),
        line(
          "M41 110q9-1 16 2M41 116q9-1 16 2M41 122q9-1 16 2M83 110q-9-1-16 2M83 116q-9-1-16 2M83 122q-9-1-16 2",
          STEEL,
          1.6,
        ),
        part("page", 62, 120, shape("M88 104q-15-3-26 4v25q11-6 26-3Z", CREAM)),
      ),
    ],
    tracks: {
      armL: "0 a24",
      armR: "0,6.4 a24; 6.8 a42; 7.4 a-45; 8.1 a24",
      page: "0,6.7 o0; 6.85; 7.6 sx-1; 7.9 sx-1 o0",
      eyes: "0,1.6 x-6 y5; 1.35,2.95 x-1 y6; 3.2,4.8 x1 y5; 4.55,6.2 x6 y6; 6.8 x6 y6; 7.7 x-5 y5",
      head: "0,2.9 r-3 y2; 3.6,6.8 r3 y2; 7.8 r-3 y1",
      lids: "0 sy0.85",
    },
  },
  sketching: {
    still: 3.9,
    props: [
      prop(
        "torso",
        box(37, 105, 38, 34, 3, WOOD),
        flat(40, 109, 32, 27, 1, CREAM),
        part(
          "sheet",
          56,
          109,
          flat(40, 109, 32, 27, 1, CREAM),
          part("ink1", 50, 128, line("M44 132l7-11 6 9", PURPLE, 2)),
          part("ink2", 62, 128, line("M57 130l5-6 6 8", PURPLE, 2)),
          part("ink3", 64, 116, dot(64, 116, 3.6, ORANGE)),
        ),
        box(49, 105, 14, 6, 2, STEEL),
      ),
      prop(
        "r:front",
        place(
          0,
          0,
          box(-9, -2.8, 22, 5.6, 0.5, YELLOW) +
            box(12, -2.8, 6, 5.6, 2, PINK) +
            patch("M-9-2.8L-17 0l8 2.8Z", WOOD) +
            patch("M-14-1.1L-17.5 0l3.5 1.1Z", INK),
          -32,
        ),
      ),
    ],
    tracks: {
      armL: "0 a4",
      armR: "0 a-25; 0.4 a-62 x-10 y4; 0.75 a-70 x-6 y-2; 1.1,1.4 a-50 x-2 y2; 1.8 a-40 y-5; 2.2 a-18; 2.6,3.1 a-38 t25 y-6; 2.85,3.35 a-30 t30 y-6; 3.9,5.2 a42; 5.6 a-30; 6 a-95; 6.8 a-25",
      ink1: popIn(0.6, 6.2),
      ink2: popIn(1.7, 6.2),
      ink3: popIn(2.8, 6.2),
      sheet: "0,5.6; 6.1 sy-0.2; 6.2,6.6 sy-0.2 o0; 6.7 o0; 6.9",
      trunk: "0,3.5; 4,5 r3; 5.5",
      head: "0..3.2/0.8 r-3 y2; 0.4..2.8/0.8 r-2 y3; 4.1,5 r5 y-1; 5.6 y2",
      eyes: "0,3.4 x-2 y6; 4.1,5 x-4 y4; 6 y3",
      lids: "0,4.1; 4.4,5 sy0.5; 5.3",
    },
  },
  typing: {
    still: 0.2,
    props: [
      prop(
        "torso",
        box(39, 104, 46, 24, 3, SLATE),
        flat(42, 107, 40, 18, 1.5, SKY),
        line("M53 112h18M53 116h12M53 120h16", CREAM, 1.8),
        shape("M39 127h46l10 11q1 2-2 2H31q-3 0-2-2Z", STEEL),
        line("M42 131h40M38 135.5h13M56 135.5h12M73 135.5h13", SLATE, 2),
      ),
    ],
    tracks: {
      armL: "0..1.6/0.4,2.3..3.5/0.3 a-14; 0.2..1.4/0.4,2.45..3.4/0.3 a-44; 4.1 a-14; 4.6,6.5 a28; 7.6 a-14; 8.1 a-40",
      armR: "0..1.6/0.4,2.3..3.2/0.3 a-44; 0.2..1.8/0.4,2.45..3.4/0.3 a-14; 3.75 a-85; 3.95 a-8; 4.7..6.2/0.3 a-22; 4.85..6.1/0.3 a-34; 6.6,7.2 a118; 7.8 a-14",
      rig: "0,3.8; 3.97 sy0.96; 4.2,6.3; 6.6 y-4; 6.9",
      head: "0,4.1 y2; 4.8,6.2 r-6; 6.6 y-2 r2; 7.6 y2",
      eyes: "0,2 x-3 y5; 1.8,3.9 x3 y5; 4.8,6.2 x-6 y-5; 6.6,7.1; 7.7 x-3 y5",
      lids: "0,6.2 sy0.85; 6.5,7.1 s1.15; 7.6 sy0.85",
    },
  },
  thinking: {
    still: 3.9,
    props: [
      prop(
        "head",
        part(
          "bulb",
          62,
          26,
          line("M46 12l-5-2M78 12l5-2M49 22l-4 2M75 22l4 2", ORANGE, 2),
          box(58, 20, 8, 6, 2, STEEL),
          ball(62, 14, 8.5, YELLOW),
        ),
      ),
    ],
    tracks: {
      armR: "0,2..4/0.5,7.2 a-122; 2.25..3.8/0.5 a-108; 7.7,8.8 a78; 9.6 a-122",
      armL: "0,7.2 a-52; 7.7,8.8 a78; 9.6 a-52",
      head: "0 r4; 2.4,4.4 r8; 5.2,6.6 r6 y3; 5.9,7.2 r6; 7.7,8.8",
      eyes: "0 x4 y-3; 2,4.4 x8 y-9; 5.4,7.1 x-5 y-8; 7.6,8.9 y-2",
      lids: "0,7.2 sy0.85; 7.6,8.6 s1.15; 9.3 sy0.85",
      rig: "0,7.1; 7.35 sy0.95; 7.65 y-4; 8",
      bulb: popIn(7.4, 9),
    },
  },
  call: {
    still: 4.2,
    props: [
      prop(
        "r:front",
        place(
          3,
          -2,
          box(-11, -35, 22, 38, 5, CORAL) +
            flat(-8.5, -31.5, 17, 30, 3, GREEN) +
            line("M-4.5-22Q-4-12.5 5-12", CREAM, 2.6) +
            line("M-5.2-22.6l2.4 2.2M5.6-11.4l-2.2-2.4", CREAM, 4.4),
          10,
        ),
        part("voice", 22, -24, line("M25-29q4 5 0 11M31-33q7 9 0 19", PURPLE, 2.2)),
      ),
    ],
    tracks: {
      armR: "0,9.4 a122; 10.1,11.7 a38 t-22; 12.4 a122",
      armL: "0,3.4; 3.8..6/0.7 a68; 4.15..6.3/0.7 a34; 6.8,8; 8.4,9 a72; 9.5",
      head: "0,0.8..3.2/0.8 r5; 1.2..2.8/0.8 r5 y2.5; 3.8..6/0.7 r2 y-1; 4.15..6.3/0.7 r5; 7,7.9 r-8; 8.4,9 y3; 10.1,11.7 r4 y2",
      eyes: "0,3.2 x6; 3.8,6.3 x-3 y-1; 7,7.9 x4 y-5; 8.5; 10.1,11.7 x7 y6",
      lids: "0,6.6; 7,9 sy0.7; 9.5",
      voice: "0..8.4/1.4; 0.7..7.7/1.4 s0.8 o0.4; 9.2,12.2 o0",
    },
  },
  deskstretch: {
    still: 2.4,
    props: [
      prop(
        "prop-front",
        part(
          "arcs",
          62,
          90,
          line("M9 95q-5 8 1 16M1 91q-8 12 1 25M115 95q5 8-1 16M123 91q8 12-1 25", ORANGE, 2.4),
          sparkle(4, 36, 8),
          sparkle(122, 32, 9),
        ),
      ),
    ],
    tracks: {
      rig: "0,0.3; 0.9,1.1 sy0.93 sx1.02; 1.7..3.5/0.24 y-4 sy1.06 r-0.8; 1.82..3.5/0.24 y-4 sy1.06 r0.8; 4 sy0.96; 4.3",
      arms: "0,0.3; 0.9,1.1 a-35; 1.7,3.5 a114; 4,4.4,4.8,5.3; 4.2,4.6,5 a28",
      head: "0,0.3; 1 y3; 1.7,3.5 y-1; 4.1 y2; 4.6",
      lids: "0,0.8; 1.5,3.6 sy0.2; 4.2 sy0.6; 5",
      eyes: "0,1.1; 1.7,3.5 y-5; 4.1",
      arcs: popIn(1.6, 3.4),
    },
  },
  walking: {
    still: 2.1,
    tracks: {
      rig: "every 1.05: 0 r-4; 0.26,0.79 y-3; 0.525 r4",
      legL: "every 1.05: 0 r-6; 0.26 y-1; 0.525 y-6 r26; 0.79 y-1",
      legR: "every 1.05: 0 y-6 r-26; 0.26 y-1; 0.525 r6; 0.79 y-1",
      armL: swing(1.05, "a62", "a-30"),
      armR: swing(1.05, "a-30", "a62"),
      head: "0,1; 1.6,3 r-4; 3.6,4.8; 5.4,7 r4; 7.6",
      eyes: "0,0.9; 1.3,3 x-8; 3.4,4.7; 5.1,7 x8; 7.4",
    },
  },
  exercise: {
    still: 0.8,
    props: [
      prop("floor-back", part("rope-up", 62, 116, ROPE)),
      prop(
        "floor-front",
        part("rope-down", 62, 116, line("M24 116C16 160 108 160 100 116", CORAL, 2.8)),
      ),
      prop("l:front", box(-3, -5, 6, 11, 3, YELLOW)),
      prop("r:front", box(-3, -5, 6, 11, 3, YELLOW)),
    ],
    tracks: {
      rig: "every 0.8: 0; 0.14 sy0.95; 0.4 y-10; 0.64 sy0.96",
      legs: "every 0.8: 0,0.16; 0.4 y-2 r8; 0.62",
      arms: swing(0.8, "a62", "a46"),
      "rope-down":
        "every 0.8 linear: 0,0.22 sy0 o0; 0.23 sy0.1; 0.34,0.46 y-6 sy0.85; 0.4 y-7; 0.57 sy0.1; 0.58 sy0 o0",
      "rope-up": "every 0.8 linear: 0; 0.08,0.72 sy0.88; 0.22,0.58 sy0.1; 0.23,0.57 sy0 o0",
      lids: "0 sy0.8",
    },
  },
  watering: {
    still: 2.2,
    props: [
      prop(
        "floor-back",
        part(
          "sprout",
          128,
          126,
          line("M128 126v-13", PINE, 2.4),
          shape("M128 117q-11 1-12-9q11-1 12 9Z", GREEN),
          shape("M128 114q0-11 13-10q-1 11-13 10Z", GREEN),
        ),
        shape("M119 127h18l-3 12h-12Z", CORAL),
        box(117, 124, 22, 5, 2, CORAL),
      ),
      prop(
        "prop-front",
        part(
          "can",
          76,
          120,
          line("M62 113c-13-3-13 16 0 15", ORANGE, 3.2),
          line("M86 126L106 103", YELLOW, 5),
          place(108, 101, box(-2.5, -6, 5, 12, 2, ORANGE), -45),
          box(61, 108, 29, 25, 5, YELLOW),
          oval(75.5, 109, 11, 2.6, ORANGE),
        ),
        part(
          "water",
          0,
          0,
          part(
            "drops",
            0,
            0,
            line("M118 104l3 3M124 103l4 2M122 111l2 3M129 109l3 3M116 112l1 3", BLUE, 2.4),
          ),
        ),
      ),
    ],
    tracks: {
      rig: "0 x-6",
      can: "0,0.4; 1.1,2.9 r14 x4 y-5; 3.6",
      armL: "0,0.4 a-48; 1.1,2.9 a-72; 3.6 a-48",
      armR: "0,0.4 a18; 1.1,2.9 a42; 3.6 a18",
      water: "0,0.9 o0; 1.2,2.8; 3.1 o0",
      drops: "every 0.5 linear: 0 y-2; 0.5 x2 y4 o0.5",
      sprout: "0,1.4 s0.7 r16; 2.8 s1.12 r-4; 3.2,4.4; 4.9 s0.7 r16",
      head: "0,3 r5 y1; 3.7,4.4 r-3 y-1",
      eyes: "0,3.1 x8 y5; 3.7,4.4",
      lids: "0,3.4; 3.7,4.4 sy0.45; 4.7",
    },
  },
  music: {
    still: 1.2,
    props: [
      prop(
        "head",
        headphones(CORAL),
        part("rings", 62, 70, line("M-4 60q-4 10 0 20M128 60q4 10 0 20", ORANGE, 2.4)),
      ),
    ],
    tracks: {
      trunk: swing(2.4, "r-3", "r3"),
      head: swing(0.6, "y2.5", "y-0.5"),
      legR: swing(0.6, "", "y-2 r-8"),
      armL: "0..4.8/0.6 a12; 0.3..4.5/0.6 a30; 5.4,6.6 a95; 6,7.2 a35; 7.8,8.9 a114",
      armR: "0..4.8/0.6 a30; 0.3..4.5/0.6 a12; 5.4,6.6 a35; 6,7.2 a95; 7.8,8.9 a114",
      lids: "0,7.2 sy0.3; 7.7,8.8; 9.3 sy0.3",
      rings: "every 0.6: 0; 0.55 s1.07 o0",
    },
  },
  lunch: {
    still: 2.3,
    props: [
      prop(
        "l:front",
        steam(4, -12),
        oval(17, -5, 17, 5, YELLOW),
        line("M5-6q3-3 6 0t6 0 6 0 6 0", ORANGE, 1.2),
        shape("M-2-5h38q0 16-13 18v2H11v-2Q-2 11-2-5Z", RED),
        line("M3 2h28", CREAM, 2),
      ),
      prop(
        "r:front",
        part(
          "noodles",
          -15,
          -3,
          line("M-18-3q-2 5 0 9t0 9M-15-3q-2 5 0 9t0 11M-12-3q-2 5 0 9t0 8", YELLOW, 2.2),
        ),
        line("M13-5L-21-1M13-10L-21-4", WOOD, 2.2),
      ),
    ],
    tracks: {
      armL: "0 a-16",
      armR: "0,0.8 a-22 t-14; 0.4,1.2 a-30 t-24; 2.1,3.5 a-52 y-12 x3; 4.4 a-22 t-14",
      noodles: "0,1.2 sy0.1 o0; 1.4 sy0.3; 2.1,2.5; 2.9 sy0.55; 3.1 sy0.6; 3.4 sy0.1; 3.5 sy0.1 o0",
      head: "0,1.4 y1; 2.2,2.6,3.1 y3; 2.9,3.4; 4,4.8 r-4; 4.4,5.2 r4",
      eyes: "0,2.3 y6; 2.8,5.2; 5.7 y6",
      lids: "0,2.4; 2.8,5.1 sy0.3; 5.5",
      steam: drift(2, 0, -6),
    },
  },
  tv: {
    still: 1,
    props: [
      prop(
        "floor-back",
        line("M10 101L1 86M10 101l10-14M-4 134l-2 4M28 134l2 4", SLATE, 2.2),
        box(-12, 100, 48, 35, 6, CORAL),
        box(-8, 104, 33, 27, 5, SKY),
        patch("M-8 124q9-9 17-2t16-2v6q0 5-5 5H-3q-5 0-5-5Z", GREEN),
        part("show", 3, 113, dot(3, 113, 4.4, YELLOW)),
        dot(30.5, 110, 2.4, CREAM),
        dot(30.5, 118, 2.4, CREAM),
      ),
      prop("l:front", place(0, 0, box(-12, -3, 15, 6, 2, SLATE) + dot(-8.5, 0, 1.4, RED), 8)),
    ],
    tracks: {
      rig: "0,5 x24; 5.3 x26 y-4 r3; 5.7,7.6 x24; 7.9..9.1/0.4 x24 sy0.96; 8.1..9.3/0.4 x24",
      head: "0,4.9 r-6 y1; 5.3 r2; 6.4,7.6 r-6; 8.4 r3; 9.8 r-6 y1",
      eyes: "0 x-9 y5",
      lids: "0,4.9; 5.2,6 s1.15; 6.6,7.5; 7.8,9.3 sy0.35; 9.7",
      armL: "0,10.2 a24; 10.6,11.2 a52; 10.9 a44; 11.7 a24",
      armR: "0,5; 5.3 a55; 6.2,7.5; 7.9,9.3 a-40; 9.9",
      show: "every 3: 0; 0.75,2.25 x6 y6; 1.5 x13 y-2",
    },
  },
  dozing: {
    still: 4.1,
    tracks: {
      trunk: swing(3, "", "sy1.025"),
      head: "0 r3 y1; 2 r5 y2; 4.4 r10 y4; 6.8 r13 y6; 7.05 y-2; 7.6,8 r-4; 8.5,8.9 r4; 9.5",
      rig: "0,6.8; 7 y-5; 7.3",
      arms: "0,6.8 a-4; 7.05 a48; 7.8",
      eyes: "0 y2; 3,6.8 y5; 7.05; 7.5,8 x-7; 8.4,8.9 x7; 9.3",
      lids: "0,0.8,1.5 sy0.45; 0.4,1.15,2,6.8 sy0.13; 7,7.4 s1.15; 8,9.3,9.6,9.9; 9.45,9.75 sy0.1; 11.2 sy0.5",
    },
  },
  gaming: {
    still: 1.1,
    props: [
      prop(
        "torso",
        shape("M48 109h28q11 0 13 11l2 10q0 7-7 6l-9-6H49l-9 6q-7 1-7-6l2-10q2-11 13-11Z", PURPLE),
        line("M48 118h9M52.5 113.5v9", CREAM, 3),
        dot(68, 120, 2.6, YELLOW),
        dot(73, 115, 2.6, CORAL),
      ),
      thumb("l"),
      thumb("r"),
    ],
    tracks: {
      arms: "0 a-14",
      trunk: "0; 0.8,1.5 r-6; 2.3,3 r6; 3.6,6",
      head: "0; 0.9,1.5 r-4; 2.4,3 r4; 3.6",
      rig: "0,3.8; 4.3,4.5 sy0.93 sx1.02; 4.9 y-11; 5.25 sy0.94; 5.5",
      eyes: "0; 0.7,1.5 x-6; 2.2,3 x6; 3.6,4.4; 4.9 y-5; 5.4",
      lids: "0,4.4 sy0.7; 4.8,5.3 s1.12; 5.7,6.4 sy0.4; 6.9 sy0.7",
      "game-thumbl": swing(0.6, "", "x1.5 y-1.5"),
      "game-thumbr": swing(0.3, "", "x-1 y-2"),
    },
  },
  rain: {
    still: 1.3,
    props: [
      prop(
        "torso",
        part(
          "canopy",
          102,
          107,
          line("M102 110L70 12", SLATE, 2.6),
          place(
            66,
            2,
            shape(
              "M-64 34C-56-9 56-9 64 34q-16-10-32-3q-16-9-32-2q-16-7-32 2q-16-7-32 3Z",
              YELLOW,
            ) +
              patch(
                "M0 1.8Q-26 6-32 31q16-9 32-2ZM0 1.8Q50 3 64 34q-16-10-32-3Q26 6 0 1.8Z",
                ORANGE,
              ),
          ),
        ),
      ),
      prop("r:front", line("M0-5L3 9q1 6 6 4.5t3-6", BROWN, 3.4)),
      prop("floor-back", part("puddle", 122, 140, oval(122, 140, 15, 3.4, SKY))),
    ],
    tracks: {
      armR: "0 a88",
      armL: "0,3.4; 4.1,5.6 a72; 4.8 a64; 6.3",
      canopy: swing(4, "", "r-1.2"),
      head: "0,3.2; 4,5.6 r-4; 6.4",
      eyes: "0,0.6; 1.1,2.6 x5 y-8; 3.8,5.6 x-8 y3; 6.4",
      puddle: swing(1, "", "s0.9"),
    },
  },
  stars: {
    still: 1.8,
    props: [
      prop(
        "floor-front",
        line("M113 98l-13 40M113 98l15 40M113 98l1 36", WOOD, 3),
        part(
          "scope",
          113,
          94,
          place(
            113,
            92,
            box(-30, -3.5, 12, 7, 2, SLATE) +
              box(-20, -6.5, 40, 13, 3, PURPLE) +
              box(17, -8.5, 9, 17, 3, YELLOW) +
              flat(-8, -6.5, 3.5, 13, 0, YELLOW),
            -34,
          ),
        ),
        ball(113, 99, 3.6, SLATE),
      ),
    ],
    tracks: {
      rig: "0 x-14",
      armR: "0,3.4,5.2 a86; 3.9,4.7 a98; 4.3 a80",
      armL: "0,5.8; 6.3,7.4 a118; 8.1",
      scope: "0,3.4; 4,4.4 r-6; 4.9,7.8 r-3",
      head: "0 r4; 1.2,2.8 r-5 y-1; 3.6,5.3 r6 y1; 6.2,7.5 r-6 y-2",
      eyes: "0 x7; 1.2,2.8 x8 y-9; 3.6,5.3 x9 y4; 6.1 x-3 y-10; 7.2 x8 y-9",
      lids: "0,3.6,5.4,8; 1.3,2.6,6.2,7.3 s1.12",
    },
  },
};

/**
 * Builds one thumb over the game pad for `gaming`. It returns the held part directly, since its
 * colour comes from a palette, while the other props here have fixed colours. `thumb("l")` gives
 * the mount `l:front`, the slot `limbL` and the class `mw-game-thumbl`; the track key
 * `game-thumbl` is that class without `mw-`, so the two have to be renamed together. Being a
 * function declaration it is hoisted, which is why the table above can call it while the module
 * loads; an arrow function in a `const` down here would throw there.
 */
function thumb(side: "l" | "r"): HeldPart {
  // The slot serves twice: it picks the colour in `skinned` and is handed on as `clay`, so the
  // first painting and a later recolouring can agree on the same limb. Both slots must hold a list
  // of stops, because `[0]` on a palette entry that is a plain string would yield its first
  // character, not a colour.
  const clay = side === "l" ? "limbL" : "limbR";
  // Top left corner of the thumb relative to the hand's mount. With a width of 4.6 the left thumb
  // covers x 0.5 to 5.1 and the right one x -6 to -1.4, so they lie on opposite sides of their
  // mounts. They are not exact mirror images: the right one also sits half a unit higher, at -7
  // against -6.5.
  const [x, y] = side === "l" ? [0.5, -6.5] : [-6, -7];
  // Kept as a function of the palette so that the same thumb can be drawn again for another skin.
  // It uses the first stop, the one `repaintClay` writes into each `rect` when the skin changes;
  // another stop here would make the colour jump at the first recolouring, and a shape other than
  // a `rect` would not be recoloured at all. The class `mw-part` is what `Blends` selects to ease
  // moving props to and from rest. The radius 2.3 is half the width, which rounds both ends fully.
  const skinned = (palette: ClayPalette) =>
    `<g class="mw-part mw-game-thumb${side}">${flat(x, y, 4.6, 6, 2.3, palette[clay][0])}</g>`;
  // `svg` is painted once, at module load, with the palette that `moxelSkinPalette` gives when no
  // skin is named, and it does not change afterwards. `skinned` travels beside it so that code
  // which knows the current skin can ask for the same markup in that skin's colours. Both come
  // from one closure, so position, size and class cannot drift apart between them. The call also
  // means that `skins.ts` must be ready before this module's table is built.
  return { at: `${side}:front`, clay, skinned, svg: skinned(moxelSkinPalette()) };
}
