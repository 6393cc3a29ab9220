/**
 * NAME     leisure: the week's fun and home
 * PURPOSE  The props and choreography of each activity, tuned together.
 * SCOPE    One builder per group. The track notation is described in `art/motion.ts`.
 */
import { enlarged, prop } from "../art/activity.ts";
import { drift, popIn, spin, swing } from "../art/motion.ts";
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
  ring,
  shape,
  SKY,
  SLATE,
  steam,
  STEEL,
  WOOD,
  YELLOW,
} from "../art/shapes.ts";
import type { Group } from "./shapes.ts";

/**
 * Returns four activities whose props vanish and come back within a loop. A part that must travel
 * back to its start does so at o0: in wk-bubbles `big` ends at x2 y-62 with o0 and begins the next
 * loop at x-10 y12, also with o0, and in wk-movie `spill` falls to y26 and restarts small in the
 * same hidden way. Giving either end some opacity would show the jump. The drift values for the
 * small bubbles, 2.4 and 3.6, fit the loop of 7.2 three times and twice.
 */
export function fun(): Group<"fun"> {
  // Draws a bubble centred on x, y, the same point that is handed to `part`, so the scaling in the
  // `big` track works around the centre. Appending 55 to SKY adds an alpha of 85 out of 255, about
  // a third, which works just as long as SKY is a six-digit hex colour. The highlight is drawn for
  // a radius of 1 and enlarged by r, the last argument of `place`: with r = 12 its start at -.6,
  // -.1 lands 7.2 left and 1.2 above the centre, and its stroke of 0.18 becomes 2.16.
  const bubble = (name: string, x: number, y: number, r: number) =>
    part(
      name,
      x,
      y,
      dot(x, y, r, `${SKY}55`),
      ring(x, y, r, BLUE, 1.2),
      place(x, y, line("M-.6-.1Q-.5-.5-.1-.6", CREAM, 0.18), 0, r),
    );
  // In wk-yoyo the nesting carries the trick. `string` and `drop` sit side by side in `throw` and
  // must keep the same times: the 26-long string at sy0.3 is 7.8 long, while y-18 lifts the yoyo's
  // centre from 26 to 8, so the two still meet. `yoyo` lies inside `drop`, so its spin does not
  // bend that upward path, and `throw` swings everything together from 4 to 5.6 while the string
  // is out. In wk-pizza `tip` disappears at 2.5, within the arm's hold at the mouth from 2 to 2.8,
  // and returns by 7.
  return {
    "wk-pizza": {
      loop: 7.2,
      still: 0.6,
      props: [
        prop(
          "floor-back",
          box(-12, 106, 40, 26, 2, WOOD),
          dot(8, 117, 6, RED),
          box(-13, 131, 44, 8, 2, WOOD),
          oval(9, 131, 18, 5, ORANGE),
          oval(9, 130.6, 15, 3.6, YELLOW),
          dot(3, 130, 2, RED),
          dot(14, 131, 2, RED),
        ),
        enlarged(
          1.15,
          "r:front",
          place(
            0,
            -3,
            part("tip", -20, 0, shape("M-19-6L-34 0l15 6Z", YELLOW)) +
              shape("M0-13L-20-6V6L0 13Z", YELLOW) +
              line("M0-13q4 13 0 26", WOOD, 5.5) +
              dot(-8, -4.5, 3.1, RED) +
              dot(-8, 5, 3.1, RED) +
              dot(-16, 0, 2.8, RED),
            14,
          ),
        ),
      ],
      tracks: {
        armR: "0,1.2 a28; 2,2.8 a10 t26 y-3; 3.6 a34",
        tip: "0,2.4; 2.5,6.4 o0; 7",
        armL: "0,4 a8; 4.4,5.2 a-45; 4.8,5.6 a-25; 6.2 a8",
        head: "0,1.4; 2.2 y2; 2.5 y4; 3..5/0.5; 3.25..4.8/0.5 y2",
        eyes: "0,2.3 x3 y6; 3,6",
        lids: "0,2.2 s1.08; 2.6,5.6 sy0.3; 6.2",
      },
    },
    "wk-movie": {
      loop: 9.6,
      still: 0.3,
      props: [
        prop(
          "head",
          part(
            "glasses",
            62,
            72,
            line("M16 66h92", CREAM, 3),
            flat(33, 61, 58, 23, 5, CREAM),
            flat(36, 64, 24, 17, 3.5, RED),
            flat(64, 64, 24, 17, 3.5, BLUE),
            dot(52, 72.5, 4.6, "#FFFFFFAA"),
            dot(72, 72.5, 4.6, "#FFFFFFAA"),
          ),
        ),
        prop(
          "l:front",
          [
            [2, -11],
            [9, -14],
            [16, -13],
            [22, -10],
            [12, -9],
          ]
            .map(([x = 0, y = 0]) => ball(x, y, 4.6, "#FFEDB0"))
            .join(""),
          shape("M-2-8h28l-4 24H2Z", CREAM),
          patch("M1-8h4l2 24H4ZM10-8h4v24h-4ZM19-8h4l-3 24h-3Z", RED),
          part("spill", 12, -14, ball(-8, -22, 3, "#FFEDB0"), ball(30, -24, 3, "#FFEDB0")),
        ),
        prop("r:front", part("kernel", 0, 0, ball(-3, -3, 3.2, "#FFEDB0"))),
      ],
      tracks: {
        armL: "0 a-20",
        armR: "0,2.2,4.4 a-58; 1,1.4,3.2,3.6 a-125; 5.4,6.4 a70; 8 a10",
        kernel: "0,1.2,2.3,3.4; 1.4,2.1,3.6,9.3 o0",
        rig: "0,5.1; 5.4 y-7; 5.8",
        spill: "0,5.2 s0.3 o0; 5.5 y-4; 6.2 y26 s1.2 o0",
        head: "0,1.3,1.9,3.5,4.1; 1.6,3.8 y2; 5.4 y-2; 7,8.4 r4",
        glasses: "0,5.2; 5.5 y-7 r-4; 5.9",
      },
    },
    "wk-yoyo": {
      loop: 6.4,
      still: 0.8,
      props: [
        enlarged(
          1.3,
          "r:front",
          part(
            "throw",
            4,
            0,
            part("string", 4, 0, line("M4 0v26", SLATE, 1.2)),
            part(
              "drop",
              0,
              0,
              part(
                "yoyo",
                4,
                26,
                ball(4, 26, 9, RED),
                ring(4, 26, 5.4, YELLOW, 1.8),
                line("M4 26v-7", CREAM, 1.6),
                dot(4, 26, 2, CREAM),
              ),
            ),
          ),
        ),
      ],
      tracks: {
        armR: "0..3.2/1.6 a104; 0.8,2.4,4,5.6 a84",
        drop: "0..3.2/1.6 y-18; 0.8,2.4,4,5.6",
        string: "0..3.2/1.6 sy0.3; 0.8,2.4,4,5.6",
        throw: "0,3.8; 4.4 r-85; 4.9 r20; 5.3 r-25; 5.7",
        yoyo: spin(0.4),
        armL: "0 a22",
        head: "0 r4",
        eyes: "0..3.2/1.6,4.4 x8; 0.8,2.4,4,5.4 x7 y7",
      },
    },
    "wk-bubbles": {
      loop: 7.2,
      still: 3,
      props: [
        prop(
          "l:front",
          box(-7, -10, 14, 19, 3.5, PINK),
          box(-4, -14, 8, 5, 1.5, PURPLE),
          dot(0, 0, 3.6, CREAM),
        ),
        prop("r:front", line("M-2 4L9-10", PURPLE, 2.8), ring(13, -15, 6.4, PURPLE, 2.6)),
        prop(
          "floor-front",
          bubble("big", 128, 84, 12),
          bubble("small1", 126, 66, 6),
          bubble("small2", 130, 56, 8),
        ),
      ],
      tracks: {
        armL: "0 a26",
        armR: "0,6.8 a-35 t-95; 1,5.6 a72; 2,4 a80",
        head: "0 y1; 1.2,3 r5; 4.4,5.6 r-3",
        big: "0,1.2 x-10 y12 s0.2 o0; 1.4 x-10 y12 s0.3; 2.8; 5.4 x2 y-62; 5.55 x2 y-62 s1.3 o0",
        small1: drift(2.4, 12, -44, 0.9),
        small2: drift(3.6, -8, -44, 2.4),
        eyes: "0 y6; 1.2,2.8 x9 y2; 5.2,5.9 x8 y-10",
        lids: "0,1.2; 1.6,2.4 sy0.5; 3,5.4; 5.6 s1.15; 6.2",
      },
    },
  };
}

/**
 * Prepares the repeated drawings, then returns seven activities. Names passed to `part` are what
 * the tracks find, so the helpers take a name for every tulip and pin; two drawings under one name
 * would move as one. wk-hammock relies on this: both its floor-back and floor-front props contain
 * a part called `sling`, with the same point 67, 84, and the single `sling` track keeps the two
 * halves of the cloth together. Renaming just one of them would leave that half still while the
 * other sways.
 */
export function home(): Group<"home"> {
  // Draws a tulip upward from its foot and plants it at y 136. The same point goes to `part` and
  // to `place`, so a track scales the flower from the ground and not from its middle. The tallest
  // petal is 31 above the foot: at s0.3 that is 9.3, so the tip is near y 126.7, and at s1.1 it is
  // 34.1, near y 101.9, before it settles at 105. The brown mounds come after the tulips in the
  // prop and so cover the feet of the stems.
  const tulip = (name: string, x: number, colour: string) =>
    part(
      name,
      x,
      136,
      place(
        x,
        136,
        line("M0 0v-20M0-4l-6-7M0-6l6-6", PINE, 2.2) +
          shape("M-6-30l3.5 3.5L0-31l2.5 4.5L6-30q2 13-6 13t-6-13Z", colour),
      ),
    );
  // Draws a pin 28 high that stands on x, y, and hands `part` that same foot point, so the r
  // values in the pin tracks tip it over at the base. The positions are tied to the ball's track:
  // the ball is drawn at x 86 and reaches x42 at 2.8, which is 128, the column of pin1. Moving a
  // pin therefore means retiming or moving the ball too. The pins are upright again at 5.9, the
  // moment the ball is fully visible at its starting place.
  const pin = (name: string, x: number, y: number) =>
    part(
      name,
      x,
      y,
      place(
        x,
        y,
        shape("M-3.5 0q-5-11 1-19q-4-9 2.5-9t2.5 9q6 8 1 19Z", CREAM) + line("M-2-18h4", RED, 2.4),
      ),
    );
  // Builds the red checks of the picnic cloth, two for each i from 0 to 6, slanting by i - 3 so
  // that they fan out to both sides: -3 at the left, 0 in the middle, 3 at the right. The steps of
  // 16 and 17 belong together. An upper check ends at its lower right on 16 + 16i + i - 3, which
  // equals 13 + 17i, exactly where the lower check starts. For i = 0 the upper one runs from 8 to
  // 16 at y 130 and from 4 to 13 at y 138, and the lower one begins at 13.
  const checks = Array.from({ length: 7 }, (_, i) =>
    patch(`M${8 + i * 16} 130h8l${i - 3} 8h-9ZM${13 + i * 17} 138h9l${i - 3} 9h-10Z`, RED),
  );
  // Several props here follow an arm with a small delay. In wk-tea the arm holds the pot tilted
  // from 1.2 to 3, and `pour` is full from 1.4 to 2.8 and gone at 3.1, so no tea hangs in the air
  // once the pot goes back. In wk-garden the digging arm moves until 3; tulip1 then grows from 3.4
  // and tulip2 from 3.9, each overshooting to s1.1 before it settles. In wk-bowling the ball fades
  // out at 3.1, moves back at o0 by 5.4 and reappears by 5.9.
  return {
    "wk-garden": {
      loop: 8,
      still: 5.6,
      props: [
        prop(
          "head",
          shape("M36 30q2-19 26-19t26 19Z", YELLOW),
          flat(37, 23, 50, 5, 1, CORAL),
          oval(62, 31, 52, 5, YELLOW),
        ),
        prop(
          "floor-back",
          tulip("tulip1", 122, CORAL),
          tulip("tulip2", 138, PURPLE),
          tulip("tulip3", 4, PINK),
          shape("M104 140q20-13 43 0ZM-10 140q14-10 28 0Z", BROWN),
          part("soil", 0, 0, dot(110, 130, 2, BROWN), dot(115, 127, 1.6, BROWN)),
        ),
        prop(
          "r:front",
          place(0, 0, line("M-3 0H7", RED, 4) + shape("M7-5q12-1 17 5q-5 6-17 5Z", STEEL), 36),
        ),
      ],
      tracks: {
        armR: "0..3/1 a34 t14; 0.5..2.5/1 a58 t-22; 4.2,7 a48 t-100",
        trunk: "0,3.2 r5; 4.2,7 r-1",
        soil: "0..3/1 o0; 0.5..2.5/1 x3 y-7",
        tulip1: "0,3.4 s0.3; 4.2 s1.1; 4.5,7.4",
        tulip2: "0,3.9 s0.3; 4.7 s1.1; 5,7.4",
        tulip3: swing(4, "r-3", "r3"),
        eyes: "0,5 x8 y6; 5.8,7",
        lids: "0,5.6; 6,7 sy0.35; 7.4",
      },
    },
    "wk-picnic": {
      loop: 8,
      still: 0.6,
      props: [
        prop(
          "floor-back",
          shape("M6 130h114l16 17H-8Z", CREAM),
          checks.join(""),
          line("M104 120c0-22 28-22 28 0", BROWN, 2.8),
          line("M122 120l10-15", WOOD, 6),
          ball(112, 117, 5, RED),
          shape("M100 119h36l-4 19h-28Z", WOOD),
          line("M103 126h30M104 132h28M112 120v17M124 120v17", BROWN, 1),
          ball(12, 132, 6, GREEN),
          line("M12 126l1-3", BROWN, 1.4),
        ),
        prop(
          "l:front",
          shape("M-2 6L13-14 28 6Z", WOOD),
          patch("M5 3L13-8 21 3Z", "#FFE9BD"),
          line("M4 8.5h18", RED, 2.4),
          line("M-2 7q4 3 7.5 0t7.5 0 7.5 0 7.5 0", GREEN, 2.4),
          line("M0 10h26", WOOD, 3),
        ),
      ],
      tracks: {
        rig: "0 y4",
        legs: "0 y-3 r42",
        armL: "0,1.2 a-12; 2,2.8 a-72; 3.6 a-12",
        armR: "0 a24",
        head: "0,1.6; 2.4 y3; 3..4.5/0.5; 3.25..4.3/0.5 y1.5; 5.6,7 r-5",
        eyes: "0,2.2 x-2 y6; 3,4.8; 5.6,7 x-5 y-8",
        lids: "0,2.2; 2.6,4.6 sy0.35; 5.2",
      },
    },
    "wk-tea": {
      loop: 9.6,
      still: 2,
      props: [
        enlarged(
          1.25,
          "l:front",
          steam(14, -8),
          oval(14, 10, 14, 2.8, CREAM),
          line("M6-2q-8 0-5 5t6 2", CREAM, 2),
          shape("M4-4h20q0 13-10 13T4-4Z", CREAM),
          oval(14, -4, 10, 2.2, WOOD),
          dot(14, 3, 2.2, PURPLE),
        ),
        enlarged(
          1.3,
          "r:front",
          line("M-3-7q10-2 8 5t-8 5", PURPLE, 3),
          line("M-22 1q-6-1-9-9", PURPLE, 4.4),
          oval(-13, -1, 12.5, 10.5, PURPLE),
          oval(-13, -11, 6.5, 2.2, YELLOW),
          dot(-13, -14, 2.2, YELLOW),
          dot(-13, 0, 3.6, CREAM),
        ),
        prop("prop-front", part("pour", 60, 111, line("M60 111q-4 2-5 8", WOOD, 2.4))),
      ],
      tracks: {
        armR: "0,0.4 a60; 1.2,3 a96 t-20; 3.9 a60",
        pour: "0,1.1 sy0 o0; 1.4,2.8; 3.1 o0",
        armL: "0,4.4 a2; 5.3 a-78; 5.8,6.6 a-82 t-16; 7.6 a2",
        eyes: "0,5 y6; 5.6,8.6",
        lids: "0,5.1; 5.5,8.4 sy0.2; 9",
        head: "0,4.6 y1; 5.6,6.6 y2 r-2; 8 r4",
        steam: drift(2.4, 0, -5),
      },
    },
    "wk-knit": {
      loop: 7.2,
      still: 0.3,
      props: [
        prop(
          "floor-back",
          line("M72 128q16 16 42 6", PURPLE, 1.8),
          part(
            "yarn",
            120,
            129,
            ball(120, 128, 12, PURPLE),
            line("M112 125q9 1 15 9M115 121q9 2 14 9M112 133q3-3 6-4", CREAM, 1),
          ),
        ),
        prop(
          "prop-front",
          part(
            "scarf",
            62,
            115,
            box(49, 115, 26, 30, 2, PURPLE),
            line(
              "M51 123l3.7 3 3.6-3 3.7 3 3.7-3 3.6 3 3.7-3M51 135l3.7 3 3.6-3 3.7 3 3.7-3 3.6 3 3.7-3",
              CREAM,
              2.2,
            ),
            line("M52 145v5M58.7 145v5M65.3 145v5M72 145v5", PURPLE, 2.4),
          ),
        ),
        prop("l:front", line("M-15 7L36-18", YELLOW, 3), ball(-16, 7.5, 3.6, CORAL)),
        prop("r:front", line("M15 7L-36-18", YELLOW, 3), ball(16, 7.5, 3.6, CORAL)),
      ],
      tracks: {
        armL: swing(0.6, "a-8", "a-20 t-7"),
        armR: swing(0.6, "a-20 t7", "a-8"),
        scarf: "0 sy0.85; 6 sy1.05",
        yarn: swing(2.4, "r-14", "x-3 r20"),
        trunk: swing(3.6, "r-1.5", "r1.5"),
        eyes: "0,4.6 y6; 5.2,6.2",
        lids: "0 sy0.7",
      },
    },
    "wk-globe": {
      loop: 8,
      still: 5,
      props: [
        prop(
          "floor-back",
          line("M121 126v10", BROWN, 4),
          oval(121, 137, 13, 3, BROWN),
          line("M131 85a24 24 0 0 1-19 44", YELLOW, 3),
          ball(121, 107, 20, BLUE),
          part(
            "land",
            121,
            107,
            patch(
              "M108 96q7-7 12-4l-2 6-4 4 5 4 2 6-5 10-3-10-6-7ZM125 94q8 0 12 7l-4 3 2 6-5 9-3-9-4-4 4-5Z",
              GREEN,
            ),
          ),
          part("pin", 130, 104, shape("M130 104q-7-8-4-12t8 0-4 12Z", RED)),
        ),
      ],
      tracks: {
        rig: "0 x-12",
        armR: "0 a40; 0.5 a100; 0.9 a55; 1.6,3.6 a30; 4.2,6.4 a84",
        armL: "0,4.4; 5,6.2 a62; 6.9",
        land: "0,0.6,1.3,2.2,4; 0.95,1.7,2.9 sx-1",
        pin: popIn(4.2, 7),
        head: "0,4.2 r5; 5.6,6.6 r-3",
        eyes: "0,0.7..3.5/0.7 x9 y5; 1.05..3.2/0.7 x5 y5; 5.2 x9 y5; 5.8,6.8",
        lids: "0,4; 4.4,5.2 s1.12; 5.8,6.8 sy0.4; 7.2",
      },
    },
    "wk-bowling": {
      loop: 6.4,
      still: 2.05,
      props: [
        prop(
          "floor-back",
          shape("M76 134h68l4 9H68Z", WOOD),
          pin("pin1", 128, 135),
          pin("pin2", 141, 137),
          pin("pin3", 133, 141),
        ),
        prop(
          "floor-front",
          part(
            "ball",
            86,
            128,
            ball(86, 128, 11, PURPLE),
            dot(83, 123, 1.7, INK),
            dot(89, 123, 1.7, INK),
            dot(86, 129, 2, INK),
          ),
        ),
      ],
      tracks: {
        rig: "0,1 x-16; 1.4 x-18 r-4; 1.9,2.8 x-12 r6; 3.3,3.9,4.5 x-16; 3.6,4.2 x-16 y-7",
        armR: "0,0.8 a-20; 1.4 a-45; 1.9,2.8 a72; 3.4,4.6 a110; 5.4 a-20",
        armL: "0,0.8 a-45; 1.6,2.8 a60; 3.4,4.6 a110; 5.4 a-45",
        ball: "0,0.8 x-28 y-8; 1.4 x-36 y-4; 1.9 x4; 2.8 x42 r300; 3.1 x48 r360 o0; 5.4 x-28 y-8 o0; 5.9 x-28 y-8",
        pin1: "0,2.6; 3,5.2 x-2 y-2 r-75; 5.9",
        pin2: "0,2.7; 2.95 y-14 r-30; 3.3,5.2 x3 y-3 r-88; 5.9",
        pin3: "0,2.6; 2.9 y-10 r20; 3.3,5.2 x-12 r85; 5.9",
        eyes: "0,3 x8 y4; 3.5,4.8",
        lids: "0,2.6 sy0.7; 3 s1.1; 3.5,4.8 sy0.35",
      },
    },
    "wk-hammock": {
      loop: 8,
      still: 1,
      floaters: "zzz",
      props: [
        prop(
          "floor-back",
          line("M-6 139V70M140 139V70", BROWN, 5),
          ball(-4, 64, 10, GREEN),
          ball(138, 64, 10, GREEN),
          part("sling", 67, 84, shape("M-5 84Q67 140 139 84Q67 168-5 84Z", ORANGE)),
        ),
        prop(
          "floor-front",
          part(
            "sling",
            67,
            84,
            shape("M-5 84Q67 146 139 84Q112 136 67 136T-5 84Z", CORAL),
            line("M8 99Q67 152 126 99", CREAM, 2.6),
          ),
        ),
      ],
      tracks: {
        rig: swing(4, "x20 y-14 r-24 s0.86", "x25 y-14 r-21 s0.86"),
        sling: swing(4, "x-1", "x1 sy0.98"),
        legs: "0 r-4",
        arms: "0 a-50",
        lids: "0,5 sy0.14; 5.6,6.4 sy0.5",
        trunk: swing(4, "", "sy1.02"),
      },
    },
  };
}
