/**
 * NAME     indoors: the week's making and learning
 * PURPOSE  The props and choreography of each activity, tuned together.
 * SCOPE    One builder per group. The track notation is described in `art/motion.ts`.
 */
import { enlarged, prop } from "../art/activity.ts";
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
  sparkle,
  STEEL,
  WOOD,
  YELLOW,
} from "../art/shapes.ts";
import { type Group, puff } from "./shapes.ts";

/**
 * Builds five activities as plain data. parts() in index.ts reuses each key as the state's id, its
 * motion and its held-props name, and plan.ts picks by the same string, so a renamed key must
 * change there too; an id that no plan lists is never chosen by nextFor. The groups are merged
 * with Object.fromEntries, where a repeated id keeps just the last entry, so ids must stay unique
 * across all the groups. Props in the `l:` and `r:` slots are drawn around their own origin, while
 * those for head, torso and floor use the coordinates of the whole figure, centred near x 62.
 */
export function making(): Group<"making"> {
  // Where an arm works on a prop, their tracks share times and must be edited together. In
  // wk-bake, `0..3.2/0.8,3.6,4` stands for 0, 0.8, 1.6, 2.4, 3.2, 3.6 and 4; armR and `batter`
  // both use it, with 0.4, 1.2, 2, 2.8, 3.4 and 3.8 in between, so the batter mirrors with sx-1 on
  // each return stroke. In wk-paint, sun, stem and bloom start at 1, 2.8 and 4.4 but share the end
  // 8.4, ahead of the restart at 9. The swing values in wk-guitar, 0.6, 0.15 and 2.4, divide its
  // loop of 4.8 exactly.
  return {
    "wk-paint": {
      loop: 9,
      still: 6.2,
      props: [
        prop("head", place(50, 27, oval(0, 0, 30, 9, RED) + line("M0-9v-4", RED, 3), -10)),
        prop(
          "floor-back",
          line("M124 78l-15 60M124 78l16 60", WOOD, 3.2),
          box(105, 85, 39, 35, 2, CREAM),
          box(102, 119, 45, 4, 2, BROWN),
          part("sun", 136, 93, dot(136, 93, 4.6, YELLOW)),
          part("stem", 119, 117, line("M119 117v-13M119 113l6-4", GREEN, 2.4)),
          part("bloom", 119, 100, dot(119, 100, 6.4, CORAL), dot(119, 100, 2.4, YELLOW)),
        ),
        prop(
          "l:front",
          shape("M-20-2q0-10 15-10t15 8q0 4-5 4t-3 4q0 4-8 4q-14 0-14-10Z", WOOD),
          dot(-14, -3, 2.8, RED),
          dot(-7, -7, 2.8, BLUE),
          dot(1, -6, 2.8, YELLOW),
          dot(-7, 3, 2.8, GREEN),
        ),
        prop("r:front", line("M-4 2L17-7", BROWN, 2.8), shape("M16-10q7-3 11-2q-3 7-9 7Z", CORAL)),
      ],
      tracks: {
        rig: "0,5.4 x-12; 6,7.6 x-12 r-3; 8.3 x-12",
        armL: "0 a42",
        armR: "0,1,2 a84 t-14; 0.5,1.5 a96 t-22; 2.5,3.3 a58 t12; 2.9,3.7 a78; 4.2,5 a76 t-8; 4.6 a86; 6,7.8 a32 t-30",
        sun: popIn(1, 8.4),
        stem: popIn(2.8, 8.4),
        bloom: popIn(4.4, 8.4),
        eyes: "0 x9 y3",
        head: "0,5.4 r3; 6.2,7.6 r-5",
        lids: "0,6.4; 6.8,7.6 sy0.4; 8",
      },
    },
    "wk-guitar": {
      loop: 4.8,
      still: 1,
      floaters: "notes",
      props: [
        prop(
          "torso",
          place(
            54,
            123,
            box(12, -3, 46, 6, 1, BROWN) +
              box(55, -4.5, 12, 9, 3, ORANGE) +
              shape(
                "M-21 0q0-15 13-15q6 0 10 4q3-1 7-1q10 1 10 12T9 12q-4 0-7-1q-4 4-10 4q-13 0-13-15Z",
                ORANGE,
              ) +
              dot(5, 0, 5, INK) +
              flat(-12, -5, 3, 10, 1, BROWN) +
              part("strings", 0, 0, line("M-10-1.5H60M-10 1.5H60", CREAM, 0.7)),
            -12,
          ),
        ),
      ],
      tracks: {
        armL: swing(0.6, "a-28", "a-62"),
        armR: "0,1 a42; 1.2,2.2 a62; 2.4,3.4 a30; 3.6,4.6 a58",
        strings: swing(0.15, "", "sy1.5"),
        trunk: swing(2.4, "r-3", "r2"),
        head: swing(0.6, "y1.5", ""),
        legR: swing(0.6, "", "y-2 r-8"),
        lids: "0,2.4 sy0.35; 2.8,4.2",
        eyes: "0,2.4; 2.8,4.2 x7 y5",
      },
    },
    "wk-drums": {
      loop: 4,
      still: 0.25,
      props: [
        prop(
          "floor-back",
          line("M124 104v28l-8 7M124 132l8 7", SLATE, 2.2),
          part("cymbal", 124, 104, shape("M105 106q19-11 38 0q-19 4-38 0Z", YELLOW)),
        ),
        prop(
          "floor-front",
          part(
            "drum",
            62,
            146,
            shape("M39 125v16q23 10 46 0v-16Z", RED),
            line("M41 130l7 13 7-11 7 13 7-13 7 11 7-13", CREAM, 1.5),
            oval(62, 125, 23, 5.5, CREAM),
          ),
        ),
        prop("l:front", line("M-4 0H22", WOOD, 3), dot(23, 0, 2.8, WOOD)),
        prop("r:front", line("M4 0H-22", WOOD, 3), dot(-23, 0, 2.8, WOOD)),
      ],
      tracks: {
        armL: swing(0.5, "a40 t2", "a70 t-42"),
        armR: "0..2.5/0.5 a70 t42; 0.25..2.3/0.5 a40 t-2; 2.8 a105 t110; 3 a75 t158; 3.5 a90 t120",
        drum: swing(0.25, "sy0.97", ""),
        cymbal: "0,2.95; 3.05 r14; 3.3 r-9; 3.55 r5; 3.8",
        head: swing(0.5, "y2", "y-1"),
        eyes: "0,2.4 y5; 2.8,3.4 x8 y2",
      },
    },
    "wk-sing": {
      loop: 8,
      still: 5,
      floaters: "notes",
      props: [
        enlarged(
          1.3,
          "r:front",
          place(
            0,
            0,
            line("M0 8q2 12 12 12", SLATE, 1.4) +
              shape("M-4-10h8L2.5 9h-5Z", PURPLE) +
              ball(0, -15, 8, CREAM) +
              line("M-6-18h12M-7-14h14M-2-22v13M2-22v13", SLATE, 0.7) +
              flat(-5, -10, 10, 3, 1.5, YELLOW),
            -28,
          ),
        ),
        prop("floor-back", part("glitter", 62, 100, sparkle(4, 104, 7), sparkle(124, 108, 8))),
      ],
      tracks: {
        armR: "0,3.8 a22; 4.5,6.4 a34 t-8; 7.2 a22",
        armL: "0,2 a20; 1,3 a60; 4.5,6.4 a98",
        trunk: "0,2 r-3; 1,3 r3; 4.5,6.4 r-4 sy1.03",
        head: "0..3.5/0.5 y1; 0.25..3.3/0.5 y-1; 4.5,6.4 r-6 y-2",
        lids: "0,3.6 sy0.6; 4.3,6.5 sy0.2",
        glitter: popIn(4.4, 6.4),
      },
    },
    "wk-bake": {
      loop: 8,
      still: 1,
      props: [
        prop(
          "head",
          ball(42, 16, 11, CREAM),
          ball(82, 16, 11, CREAM),
          ball(62, 14, 13, CREAM),
          box(38, 20, 48, 13, 3, CREAM),
        ),
        enlarged(
          1.15,
          "l:front",
          oval(20, -5, 20, 5.5, CREAM),
          part("batter", 20, -5, line("M10-5q10-5 18 0q-6 3-11 0", WOOD, 1.6)),
          shape("M-1-4q21 7 42 0q-1 18-21 18T-1-4Z", PINK),
        ),
        prop(
          "r:back",
          place(
            0,
            0,
            line("M6 0H-8", PURPLE, 4) + line("M-8 0q-18-11-20 0q2 11 20 0h-20", STEEL, 1.7),
            -18,
          ),
        ),
      ],
      tracks: {
        armL: "0 a-8",
        armR: "0..3.2/0.8,3.6,4 a-60 x10 y-3; 0.4..2.8/0.8,3.4,3.8 a-40 x10 y-5 t-12; 5,6.6 a70 t95; 7.4 a-60 x10 y-3",
        batter: "0..3.2/0.8,3.6,4; 0.4..2.8/0.8,3.4,3.8 sx-1",
        eyes: "0,4.2 y6; 5,6.6 x7",
        lids: "0,5.4; 5.8,6.6 sy0.35; 7",
        head: "0,4.2 y1; 5.2,6.6 r4",
      },
    },
  };
}

/**
 * Prepares the chess pieces and board squares as locals, then returns four activities. A track key
 * has to match either the name given to a `part` in the same activity or a piece of the body such
 * as armR or lids. wk-journal makes some of those names in a loop: i of 0, 1 and 2 gives words0,
 * words1 and words2 at y 115, 122 and 129. A fourth line would therefore need its own words3
 * track, and a new position for `stop`, which sits at y 129 to end the last line.
 */
export function learning(): Group<"learning"> {
  // Draws a pawn around its own foot and then places it at the given x, with y fixed at 119, so
  // pawns differ just in column and colour. The cream one at 51 is placed directly and has no
  // track. The slate one at 69 is wrapped in a part named "pawn" with origin 0, 0, which lets the
  // track shift it: x-8 y3 takes its foot from 69, 119 to 61, 122, about one square to the left.
  // The part name and this helper's name are independent of each other.
  const pawn = (x: number, colour: string) =>
    place(x, 119, shape("M-5 0q3-3 3-9h4q0 6 3 9Z", colour) + ball(0, -11, 3.8, colour));
  // Makes two rows of eight squares, each 9 wide and 6 high, to fit the cream 72 by 12 flat that
  // is drawn just before them. Adding the row number to i shifts the pattern by one square in the
  // second row: i = 1 gives 1 + 0, odd, so brown at x 35, y 117, while i = 8 gives 8 + 1, odd, so
  // brown at x 26, y 123. Even sums give an empty string, which leaves the cream visible and adds
  // nothing when the array is joined. Changing the square size means changing that flat as well.
  const squares = Array.from({ length: 16 }, (_, i) =>
    (i + Math.floor(i / 8)) % 2
      ? flat(26 + (i % 8) * 9, 117 + Math.floor(i / 8) * 6, 9, 6, 0, BROWN)
      : "",
  );
  // In wk-journal the arm sweeps across during 0.45 to 2.2, 2.6 to 4.2 and 4.6 to 6.2, and words0,
  // words1 and words2 widen from sx0 over the same spans. They are nested in `leaf`, so they turn
  // with the page when it narrows to sx0.02 at 9.1, uncovering the blank page drawn beneath it. In
  // wk-map the sheet starts at r180, stands upright at r360 and ends at r540; 540 is 180 plus a
  // full turn, so the restart of the loop shows no jump. Keep that difference a multiple of 360.
  return {
    "wk-science": {
      loop: 7.2,
      still: 3,
      props: [
        prop(
          "head",
          line("M17 44q45-14 90 0", SLATE, 4),
          [48, 76].map((x) => ball(x, 36, 11, SKY) + ring(x, 36, 11, ORANGE, 3)).join(""),
        ),
        prop(
          "torso",
          shape("M40 101H54L62 115 70 101H84L86 131q0 2-2 2H40q-2 0-2-2Z", CREAM),
          line("M54 103L62 116 70 103M62 116v16", STEEL, 1.6),
          line("M69 118h9v8h-9Z", STEEL, 1.2),
          line("M73 118v-5", BLUE, 2.2),
          dot(58, 121, 1.2, SLATE),
          dot(58, 127, 1.2, SLATE),
        ),
        prop(
          "r:front",
          place(
            14,
            0,
            shape("M-4-20h8v11l11 19q2 6-4 6h-22q-6 0-4-6L-4-9Z", "#E3F3FA") +
              patch("M-9 1H9l5 9.5q1 4-3 4h-22q-4 0-3-4Z", GREEN) +
              box(-6, -22, 12, 4, 2, STEEL) +
              part(
                "fizz",
                0,
                -22,
                dot(2, -27, 3, GREEN),
                dot(8, -34, 2.2, GREEN),
                dot(3, -40, 2.6, GREEN),
              ) +
              part("poof", 4, -26, puff(9, -36, 9, PINK)),
          ),
        ),
      ],
      tracks: {
        armR: "0,2.2 a58; 0.4..1.6/0.6 a62 t10; 0.7..1.9/0.6 a54 t-10; 2.6..3.4/0.2 a62 t3; 2.7..3.5/0.2 a62 t-3; 4.2 a58",
        fizz: drift(0.9, 2, -9),
        poof: popIn(3.55, 4.5),
        rig: "0,3.5; 3.75 x-4 y-4 r-4; 4.3",
        armL: "0,3.5; 3.8 a70; 4.8",
        eyes: "0 x8 y3",
        lids: "0,2.2 sy0.75; 3,4.4 s1.15; 5.2,6.2 sy0.35; 6.8 sy0.75",
      },
    },
    "wk-journal": {
      loop: 9.6,
      still: 6,
      props: [
        prop(
          "torso",
          box(33, 106, 46, 32, 3, CORAL),
          flat(39, 108, 38, 28, 1.5, CREAM),
          part(
            "leaf",
            39,
            122,
            flat(39, 108, 38, 28, 1.5, CREAM),
            [0, 1, 2]
              .map((i) =>
                part(
                  `words${i}`,
                  44,
                  0,
                  line(`M44 ${115 + i * 7}q2-4 4 0t4 0 4 0 4 0 4 0 4 0`, BLUE, 1.5),
                ),
              )
              .join(""),
            part("stop", 72, 129, dot(72, 129, 1.4, BLUE)),
          ),
          line("M35 112h7M35 119h7M35 126h7M35 133h7", SLATE, 1.8),
        ),
        prop("r:front", line("M-9 4L12-11", PURPLE, 4.4), line("M-13 7l4-3", YELLOW, 2.4)),
      ],
      tracks: {
        armL: "0 a16",
        armR: "0.45 a-88 x-8; 2.2 a-50 y-10; 2.6 a-72 x-9; 4.2 a-30 y-6; 4.6 a-55 x-10; 6.2,6.8 a-12 y-2; 6.55 a-16 y-5; 7.4,8.2 a35; 8.6 a-15; 9.1,0 a-70",
        words0: "0,0.45 sx0; 2.2,9.1; 9.15 sx0",
        words1: "0,2.6 sx0; 4.2,9.1; 9.15 sx0",
        words2: "0,4.6 sx0; 6.2,9.1; 9.15 sx0",
        stop: popIn(6.6, 8.9),
        leaf: "0,8.6; 9.1 sx0.02; 9.2 sx0.02 o0; 9.3 o0",
        eyes: "0.45,2.6,4.6,0 x-5 y6; 2.2,4.2,6.6 x3 y6; 7.3,8.1 x5 y-6",
        head: "0,6.8 r-3 y2; 7.4,8.1 r5",
      },
    },
    "wk-chess": {
      loop: 12,
      still: 2,
      props: [
        prop(
          "floor-front",
          line("M32 131v12M92 131v12", BROWN, 4),
          box(23, 115, 78, 17, 2, WOOD),
          flat(26, 117, 72, 12, 0, CREAM),
          squares.join(""),
          place(
            34,
            121,
            shape("M-7 0q4-5 3-13l-2-6H6l-2 6q-1 8 3 13Z", CREAM) +
              line("M0-19v-8M-3-24h6", WOOD, 2.2),
          ),
          pawn(51, CREAM),
          part(
            "knight",
            0,
            0,
            place(
              88,
              121,
              shape("M-7 0q0-8 5-13l-6 2-3-4 8-8 1-4 3 3Q10-19 7 0Z", SLATE) +
                dot(-2, -19, 1, CREAM),
            ),
          ),
          part("pawn", 0, 0, pawn(69, SLATE)),
        ),
      ],
      tracks: {
        rig: "0 y-5",
        armL: "0,4 a-118; 4.8,8.6 a10; 9.2,10.4 a100; 11.3 a-118",
        armR: "0,4.4 a10; 5 a15; 5.6 a-25; 6.2 a-20; 7,8.6 a10; 9.2,10.4 a100; 11.3 a10",
        knight: "0,5; 5.6 x-5 y-9; 6.2,10.8 x-9 y4; 11.6",
        pawn: "0,7.2; 7.6 x-4 y-5; 8,10.8 x-8 y3; 11.6",
        eyes: "0,2.8 x-6 y6; 1.4,4.4,6 x6 y6; 7.6 y6; 9.2,10.4",
        head: "0,4 r-5 y1; 5,8.4 r3 y2; 9.2,10.4",
        lids: "0,8.4 sy0.7; 9.2,10.4 sy0.35",
      },
    },
    "wk-map": {
      loop: 9.6,
      still: 6,
      props: [
        prop(
          "prop-front",
          part(
            "map",
            62,
            120,
            shape("M30 104l21-3 22 4 21-3v33l-21 3-22-4-21 3Z", CREAM),
            patch("M33 108l18-3 8 9-9 9-17 4Z", "#A9DB9A"),
            patch("M64 132l9-12 18-2v14l-18 3Z", SKY),
            line("M51 101v33M73 105v33", STEEL, 0.8),
            patch("M38 119l5-10 5 10Z", PINE),
            line("M38 130l5-1M48 127l5-2M58 122l4-3M67 116l5-2", RED, 2.2),
            line("M79 108l7 7M86 108l-7 7", RED, 2.6),
            part("star", 82, 111, sparkle(82, 111, 10, ORANGE)),
          ),
        ),
      ],
      tracks: {
        map: "0,2.2 r180; 3 r270 s0.8; 3.85,8.9 r360; 9.6 r540",
        arms: "0,2.2,3.85 a38; 3 a10",
        star: "0,4.8 y-14 o0; 5.1,8.6; 9 o0",
        head: "0 r-4; 0.8,1.9 r-10; 3.9,8.6 r2 y1",
        eyes: "0,1.6,4 x-5 y6; 0.8,5,6.4 x5 y6; 7,8.2 x9 y-2",
        lids: "0,2 sy0.65; 4.8; 5.2,6 s1.12; 7",
      },
    },
  };
}
