/**
 * NAME     active: the week's rides, fitness and outdoors
 * PURPOSE  The props and choreography of each activity, tuned together.
 * SCOPE    One builder per group. The track notation is described in `art/motion.ts`.
 */
import { prop } from "../art/activity.ts";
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
  shape,
  SKY,
  SLATE,
  sparkle,
  STEEL,
  WOOD,
  YELLOW,
} from "../art/shapes.ts";
import { type Group, helmet, MOTO_BODY, puff, sweatband, wheel, wind } from "./shapes.ts";

/**
 * The pale tint of the balloon's two clouds and of the runner's dust, so a change here shows in
 * both wheels and fitness. The clouds pass STEEL to puff as well; the dust passes no second
 * colour.
 */
const CLOUD = "#D9E6EE";

/**
 * Builds five rides as plain data, keyed by activity id; a call makes fresh objects and plays
 * nothing. A track moves what its key names: either a group of Moxel's body, such as rig or armL,
 * or a part drawn in the props, such as crank or bell. The two names must stay equal, since a part
 * renamed alone would lose its motion. The shapes here use the same glyph units as the rig, with y
 * downwards, so a vehicle has to be drawn around Moxel's own pivots.
 */
export function wheels(): Group<"wheels"> {
  // Used by the bike alone, and given no fill or tire. These wheels stand in floor-back while the
  // frame is in floor-front, and the frame's path has ends at the two axles, 22 131 and 108 131.
  // Moving a wheel therefore means moving that path too.
  const spoked = { rim: STEEL, mark: CORAL };
  // Shared by the scooter and the car. Their wheels sit at y 138 with size 12 and the bike's at
  // 131 with size 19; both add up to 150, which keeps the vehicles on one ground line. The
  // scooter's wheels are listed before its body and the car's after it, and that order decides
  // which overlaps the other.
  const solid = { fill: CREAM, tire: 4.5, rim: STEEL, mark: CORAL };
  // Cyclic motions divide their loop evenly, so they end it where they began: in the bike's 4.8,
  // legs of 1.2 run four times and the wheel's 0.8 six times. The scooter and car bodies bob as
  // parts, while their wheels stay outside those parts and keep to the ground. On the skateboard,
  // board and rig leave the ground after 2.6 and are both down at 3.4. The balloon has two parts
  // named aloft, one behind Moxel and one in front, moved by one track; its y travels 3 in the
  // same period as the rig's, so Moxel stays in the basket.
  return {
    "wk-bike": {
      loop: 4.8,
      still: 1,
      props: [
        prop("head", helmet(CORAL)),
        prop(
          "floor-back",
          wheel("mw-wheel", 22, 131, 19, spoked),
          wheel("mw-wheel", 108, 131, 19, spoked),
        ),
        prop(
          "floor-front",
          line("M22 131L46 117L62 135H22M62 135L99 110M108 131L97 101", RED, 3.8),
          line("M97 101l-9-2", SLATE, 4),
          box(38, 113, 16, 5, 2.5, BROWN),
          part("crank", 62, 135, line("M62 128v14M58 128h8M58 142h8", SLATE, 2.6)),
          ball(62, 135, 4, STEEL),
          part("bell", 104, 96, sparkle(108, 96, 7)),
        ),
      ],
      tracks: {
        rig: swing(0.6, "y-10 r2", "y-11 r3"),
        legL: swing(1.2, "y-4 r10", "y1"),
        legR: swing(1.2, "y1", "y-4 r-10"),
        armR: "0 a75",
        armL: "0 a-55",
        eyes: "0,2.4 x8; 2.9,3.7; 4.2 x8",
        wheel: spin(0.8),
        crank: spin(1.2),
        bell: popIn(2.9, 3.5),
      },
    },
    "wk-moto": {
      loop: 4.8,
      still: 0.5,
      props: [
        prop("head", helmet(YELLOW)),
        prop(
          "floor-front",
          wheel("mw-wheel", 20, 138, 12, solid),
          wheel("mw-wheel", 119, 138, 12, solid),
          part("scooter", 62, 138, MOTO_BODY),
          part("exhaust", 0, 0, puff(-3, 139, 4.5, STEEL)),
        ),
      ],
      tracks: {
        rig: swing(0.4, "y-7", "y-8"),
        scooter: swing(0.4, "", "y-0.8"),
        trunk: "0,2.2 r2; 2.8,3.8 r-3",
        armR: "0 a42",
        armL: "0,2.3 a-50; 2.8,3.4 a100; 3.1,3.7 a70; 4.3 a-50",
        eyes: "0,2.2 x8; 2.7,3.8; 4.3 x8",
        wheel: spin(0.6),
        exhaust: drift(0.8, -5, -9),
      },
    },
    "wk-car": {
      loop: 6,
      still: 0.6,
      props: [
        prop(
          "torso",
          part("scarf", 44, 105, shape("M46 104q-16-8-36-4l5 4-5 6q18-4 36 0Z", YELLOW)),
        ),
        prop(
          "floor-front",
          part(
            "car",
            62,
            138,
            line("M96 116l4-12M96 101l8 6", SLATE, 3),
            shape("M108 115l2-20q8 6 13 20Z", SKY),
            shape(
              "M-6 132q0-19 18-19h22q4 5 10 5h44q6 0 10-5h20q24 2 24 19q0 7-7 7H1q-7 0-7-7Z",
              RED,
            ),
            line("M52 124h9", CREAM, 2.4),
            oval(137, 124, 3.6, 4.4, YELLOW),
            box(-9, 131, 12, 5, 2.5, STEEL),
            box(133, 131, 12, 5, 2.5, STEEL),
          ),
          wheel("mw-wheel", 24, 138, 12, solid),
          wheel("mw-wheel", 110, 138, 12, solid),
        ),
      ],
      tracks: {
        rig: swing(0.6, "y-4", "y-5.5"),
        car: swing(0.6, "", "y-1"),
        armR: swing(2, "a72", "a86"),
        armL: "0 a50",
        head: "0,2.6 r2; 3.3,4.6 r-5",
        eyes: "0,2.6 x8; 3.2,4.6 x-3 y-3; 5.3 x8",
        lids: "0,3; 3.4,4.5 sy0.4; 4.9",
        scarf: swing(0.5, "r-4", "r6"),
        wheel: spin(0.6),
      },
    },
    "wk-skate": {
      loop: 4.8,
      still: 0.9,
      props: [
        prop(
          "head",
          shape("M24 36C26 8 98 8 100 36Q62 27 24 36Z", PURPLE),
          shape("M30 29L4 31q-4 6 4 7l22-2Z", PURPLE),
        ),
        prop(
          "floor-back",
          wind(2, 108),
          part(
            "board",
            62,
            136,
            line("M20 130q4 5 11 5h62q7 0 11-5", ORANGE, 5),
            ball(39, 142, 5, PURPLE),
            ball(85, 142, 5, PURPLE),
            dot(39, 142, 1.8, CREAM),
            dot(85, 142, 1.8, CREAM),
          ),
        ),
      ],
      tracks: {
        rig: "0 y-5 r-3; 1.1 y-5 r4; 2.2 y-5; 2.6 y-5 sy0.93; 3 y-16 r-5; 3.4 y-5 sy0.94; 3.8 y-5",
        board: "0,2.6; 2.85 y-7 r-14; 3.1 y-9 r4; 3.4",
        armL: "0 a80; 1.1 a50; 2.6 a25; 3 a105; 3.7 a60",
        armR: "0 a50; 1.1 a80; 2.6 a25; 3 a105; 3.7 a60",
        eyes: "0 x7",
        wind: drift(0.6, -9, 0),
      },
    },
    "wk-balloon": {
      loop: 8,
      still: 1.5,
      props: [
        prop(
          "floor-back",
          part("cloud", 0, 0, puff(132, 96, 8, CLOUD, STEEL), puff(4, 122, 7, CLOUD, STEEL)),
          part(
            "aloft",
            62,
            60,
            line("M44 70L30 104l10 22M80 70l14 34-10 22", BROWN, 1.6),
            shape("M46 72C-12 40 12 3 62 3S136 40 78 72Z", CORAL),
            patch("M52 72C20 40 34 3 62 3S104 40 72 72Z", CREAM),
            patch("M58 72C46 40 50 3 62 3S78 40 66 72Z", CORAL),
            box(45, 69, 34, 6, 3, YELLOW),
          ),
        ),
        prop(
          "floor-front",
          part(
            "aloft",
            62,
            60,
            shape("M39 128h46l-4 21H43Z", WOOD),
            line("M42 136h40M43 143h38M52 130v18M62 130v18M72 130v18", BROWN, 0.9),
            box(36, 125, 52, 6, 3, BROWN),
          ),
        ),
      ],
      tracks: {
        rig: swing(4, "s0.56 y1", "s0.56 y-2"),
        aloft: swing(4, "y2", "y-1"),
        armR: "0,0.6; 1..2.6/0.8 a110; 1.4..3/0.8 a75; 3.6",
        eyes: "0,3.4; 4,5.2 x-8 y6; 5.8,7 x8 y5",
        cloud: drift(8, 0, 16, 1),
      },
    },
  };
}

/**
 * Builds five workouts, two of which share the running motion of stride. Moxel runs on the spot:
 * the sense of moving on comes from the wind, the dust and the finish line, which pass to the
 * left. The hand slots, l:front and r:front, take shapes drawn around 0 0, whereas the head, torso
 * and floor slots use the coordinates of the whole drawing. A shape moved from one kind of slot to
 * the other must have its coordinates shifted.
 */
export function fitness(): Group<"fitness"> {
  // A stride has two steps, so the body rises at half the period: with 0.6, the rig repeats after
  // 0.3 while the legs and arms take 0.6. The left leg starts lifted as the right starts planted,
  // and the second poses swap those roles with the turn's sign reversed; the arms trade a70 and
  // a-45 likewise. Giving both legs the same order would make Moxel hop. The period should divide
  // the loop: 0.6 fits 8 times into 4.8 and 12 times into 7.2.
  const stride = (period: number) => ({
    rig: swing(period / 2, "r5", "r5 y-4"),
    legL: swing(period, "y-5 r30", "r-12"),
    legR: swing(period, "r12", "y-5 r-30"),
    armL: swing(period, "a70", "a-45"),
    armR: swing(period, "a-45", "a70"),
  });
  // Centred on 0 0, so that one string serves both hands. The numbers in the lists are left edges,
  // which is why -18 pairs with 11 and not with 18: plates 7 wide cover -18 to -11 and 11 to 18.
  // The inner plates, 5 wide, cover -12 to -7 and 7 to 12, overlapping the outer ones by 1 so that
  // no gap shows. Shapes are strings of markup, and join with an empty separator keeps commas out
  // of them.
  const dumbbell =
    line("M-20 0H20", STEEL, 3.4) +
    [-18, 11].map((x) => box(x, -12, 7, 24, 3, PURPLE)).join("") +
    [-12, 7].map((x) => box(x, -8, 5, 16, 2, PURPLE)).join("");
  // In the marathon, armL and armR come after the spread of stride and so replace its arms; placed
  // before it, they would be lost. Their keys keep the 0.6 beat, hold the arms up from 3.3 to 6
  // while the cup shows, and resume at 6.6. The tape springs back after 6.8, when finish, the part
  // around it, is already at o0. The lifter raises the left weight around 1, the right around 2.8,
  // and both from 4.6. In the jacks the body rises at 0.2 and 0.6, twice in a 0.8 cycle of the
  // arms.
  return {
    "wk-run": {
      loop: 4.8,
      still: 1.5,
      floaters: "sweat",
      props: [
        prop("head", sweatband(CORAL)),
        prop("floor-back", wind(4, 106), part("dust", 0, 0, puff(32, 136, 4, CLOUD))),
      ],
      tracks: {
        ...stride(0.6),
        eyes: "0 x8",
        lids: "0 sy0.8",
        wind: drift(0.6, -10, 0),
        dust: drift(0.6, -16, -3),
      },
    },
    "wk-marathon": {
      loop: 7.2,
      still: 3.6,
      props: [
        prop("head", sweatband(BLUE)),
        prop("torso", box(50, 110, 24, 17, 2, CREAM), line("M55 116l2-2v9M62 114h7l-4 9", INK, 2)),
        prop(
          "floor-back",
          part(
            "finish",
            0,
            0,
            line("M122 139V84", SLATE, 2.6),
            box(122, 84, 24, 18, 1, CREAM),
            patch(
              "M122 84h6v6h-6zM134 84h6v6h-6zM128 90h6v6h-6zM140 90h6v6h-6zM122 96h6v6h-6zM134 96h6v6h-6z",
              INK,
            ),
            part("tape", 122, 118, line("M122 118q-14 6-30 2", RED, 3)),
          ),
        ),
        prop(
          "l:front",
          part(
            "cup",
            0,
            0,
            line("M-8-20q-8 0-6 6t8 5M8-20q8 0 6 6t-8 5", ORANGE, 2.2),
            shape("M-9-23H9q0 14-7 17v5h5v4H-7v-4h5v-5q-7-3-7-17Z", YELLOW),
          ),
        ),
      ],
      tracks: {
        ...stride(0.6),
        armL: "0..2.4/0.6,6.6 a65; 0.3..2.7/0.6,6.9 a-40; 3.3,6 a88 t-28",
        armR: "0..2.4/0.6,6.6 a-40; 0.3..2.7/0.6,6.9 a65; 3.3,6 a108",
        eyes: "0,2.9 x8; 3.4,6.2; 6.8 x8",
        lids: "0,3 sy0.8; 3.4,6 sy0.35; 6.5 sy0.8",
        finish: "0,0.8 x12 o0; 2.2,5.6; 6.4 x-10 o0",
        tape: "0,2.8; 3.2,6.8 r-55 s0.7",
        cup: popIn(3.1, 6),
      },
    },
    "wk-lift": {
      loop: 6.4,
      still: 1.1,
      floaters: "sweat",
      props: [
        prop("head", sweatband(PURPLE)),
        prop("l:front", dumbbell),
        prop("r:front", dumbbell),
      ],
      tracks: {
        armL: "0,1.8,3.6 a38; 0.9,1.2 a105; 4.6,5.4 a112; 6.1 a38",
        armR: "0,1.8,3.6 a38; 2.7,3 a105; 4.6,5.4 a112; 6.1 a38",
        trunk: "0,1.8,3.6; 1 r3; 2.8 r-3",
        rig: "0,3.5; 4 sy0.93 sx1.02; 4.6,5.4 sy1.03; 6",
        lids: "0,1.8,3.6 sy0.8; 1,2.8,4.6,5.3 sy0.3",
        legs: "0 r7",
      },
    },
    "wk-yoga": {
      loop: 12,
      still: 4,
      props: [
        prop(
          "floor-back",
          shape("M14 133h98l10 11H4Z", PURPLE),
          ball(119, 138, 6.5, PURPLE),
          line("M119 138q3-2 0-3.5t-3.5 3 5 4", CREAM, 1),
        ),
        prop(
          "head",
          part(
            "calm",
            62,
            22,
            shape("M62 24q-16 1-19-11q13-1 19 11q6-12 19-11q-3 12-19 11Z", PINK),
            shape("M62 24q-11-10 0-19q11 9 0 19Z", CORAL),
          ),
        ),
      ],
      tracks: {
        arms: "0,1.4 a-68; 3,5.4 a95; 6.6,9.8 a88; 11.2 a-68",
        legL: "0,2; 3,5.4 y-5 r52; 6.4",
        rig: "0,2; 3,5.4 r4; 4.2 r6; 6.4",
        trunk: "0,6.4; 7.3,7.9 r-9; 9,9.6 r9; 10.6",
        lids: "0 sy0.16",
        calm: swing(4, "s0.9", "y-1"),
      },
    },
    "wk-jacks": {
      loop: 4.8,
      still: 0.4,
      floaters: "sweat",
      props: [
        prop("head", sweatband(YELLOW)),
        prop(
          "floor-back",
          part(
            "swish",
            62,
            108,
            line(
              "M12 102q-4 14 8 26M3 104q-3 12 5 23M112 102q4 14-8 26M121 104q3 12-5 23",
              ORANGE,
              2.2,
            ),
          ),
        ),
      ],
      tracks: {
        rig: "every 0.8: 0 sy0.96; 0.2,0.6 y-8; 0.4 y-2",
        arms: swing(0.8, "a6", "a112"),
        legs: swing(0.8, "", "x-2 r28"),
        swish: swing(0.8, "s0.9 o0", ""),
      },
    },
  };
}

/**
 * Builds five outings, several of which depend on tracks that meet at shared times. Parts can
 * nest, and an inner part adds its motion to the outer one's: the fish rises with the float, and
 * the tail sways within the swinging kite. The two numbers after a part's name are the point it
 * turns and scales about, so the kite swings from 86 111, where its string begins. The still value
 * is a moment inside the loop: 3.85 is the key at which the camera's flash is full, and 8.6 falls
 * while the catch is up.
 */
export function outdoors(): Group<"outdoors"> {
  // The fishing line is 68 long, from 66 to 134; at sy0.38 it ends near 92, where y-42 has lifted
  // the float, so those two values must change together. At the camp, the brown toast layer over
  // the cream box is back at o0 by 10.6, after the bite. The camera turns to show its picture: at
  // 5.9 and 9.5 it is squeezed to sx0.05, and there photo appears or vanishes, so the swap goes
  // unseen. Keys are grouped by pose, not by time, so 6.2 stands after 9.5. The flower is one
  // petal turned in steps of 72 about 128 112.
  return {
    "wk-trek": {
      loop: 7.2,
      still: 0.6,
      props: [
        prop(
          "floor-back",
          shape("M88 138l32-62 27 62Z", "#8FA3B8"),
          patch("M120 76l9 20-6-3-4 6-4-6-6 2Z", CREAM),
          shape("M-13 138l15-34 22 34Z", PINE),
        ),
        prop(
          "torso",
          box(19, 103, 23, 28, 7, ORANGE),
          box(17, 116, 10, 11, 3, CORAL),
          line("M50 105v20M74 105v20M50 115h24", BROWN, 3),
        ),
        prop(
          "head",
          shape("M34 30q2-18 28-18t28 18Z", WOOD),
          flat(35, 24, 54, 5, 1, PINE),
          oval(62, 31, 44, 4.5, WOOD),
        ),
        prop("r:back", line("M2-14L-1 22", BROWN, 3.4)),
      ],
      tracks: {
        rig: swing(0.6, "r2", "r2 y-2"),
        legL: swing(1.2, "y-4 r14", ""),
        legR: swing(1.2, "", "y-4 r-14"),
        armR: swing(1.2, "a48 t8", "a66 t-8"),
        armL: swing(1.2, "a-10", "a20"),
        eyes: "0,3 x7; 3.6,5.4 x8 y-7; 6.2 x7",
      },
    },
    "wk-camp": {
      loop: 12,
      still: 2,
      props: [
        prop(
          "floor-back",
          shape("M-13 138L14 88l34 50Z", ORANGE),
          patch("M3 138l11-30 12 30Z", BROWN),
          part(
            "flame",
            128,
            134,
            shape("M128 104q14 14 11 23q-3 8-11 8t-11-8q-1-7 5-13q1 4 3 4q3-6 3-14Z", CORAL),
            patch("M128 119q7 7 5 12t-10 0q-1-5 5-12Z", YELLOW),
          ),
          line("M115 139l26-5M115 134l26 5", BROWN, 4.4),
        ),
        prop(
          "r:front",
          line("M-3 2L26-14", WOOD, 2.2),
          place(
            25,
            -14,
            box(-5, -4.5, 10, 9, 3, CREAM) + part("toast", 0, 0, flat(-5, -4.5, 10, 9, 3, WOOD)),
            -28,
          ),
        ),
      ],
      tracks: {
        armR: "0,2,4,5.4 a52; 1,3,4.8 a58 t4; 6.4,9.4 a30 t-118; 10.8 a52",
        flame: swing(0.6, "r-3", "sy1.12 r3"),
        toast: "0,1.5 o0; 5,9.6; 10.6 o0",
        eyes: "0,5.4 x8 y4; 6.4,9.4 x2 y5; 10.6 x8 y4",
        head: "0,5.4 r4; 6.4,7,7.6; 6.7,7.3 y2; 8.3 r-4; 9.1 r4",
        lids: "0,7.7; 8.1,9.4 sy0.35; 9.9",
      },
    },
    "wk-fish": {
      loop: 12,
      still: 8.6,
      props: [
        prop(
          "floor-back",
          oval(122, 138, 24, 7, SKY),
          part("ripple", 132, 137, line("M123 138q9 4 18 0", CREAM, 1.4)),
        ),
        prop(
          "head",
          shape("M34 28q2-15 28-15t28 15l10 9q-38-8-76 0Z", PINE),
          line("M35 27q27-4 54 0", YELLOW, 2.4),
        ),
        prop("r:front", line("M-4 6Q22-26 45-52", BROWN, 2.8), ball(5, 0, 4, STEEL)),
        prop(
          "floor-front",
          part("line", 133, 66, line("M133 66v68", SLATE, 1)),
          part(
            "float",
            133,
            134,
            ball(133, 133, 3.8, RED),
            flat(129.4, 133, 7.2, 1.6, 0, CREAM),
            part(
              "fish",
              133,
              136,
              shape("M133 135q11 8 2 21l6 8h-16l6-8q-9-13 2-21Z", ORANGE),
              dot(131, 141, 1.4, INK),
            ),
          ),
        ),
      ],
      tracks: {
        rig: "0,6.6 x-10; 7.3,9.8 x-10 r-2; 10.8 x-10",
        armR: "0,6.6 a50; 7.3,9.8 a56 t1; 10.8 a50",
        armL: "0,7.2; 7.8,9.6 a95; 10.3",
        float: "0,2,4,4.8,5.6; 1,3 y1; 4.4,5.2,6,6.6 y4; 7.4,9.8 y-42; 10.8",
        line: "0,6.6; 7.4,9.8 sy0.38; 10.8",
        fish: "0,6.7 s0.3 o0; 7.2..9.6/0.6 r-14; 7.5..9.9/0.6 r14; 10.6 s0.3 o0",
        ripple: swing(2, "s0.7", "s1.2 o0.4"),
        eyes: "0,6.6 x8 y6; 7.4,9.8 x9",
        lids: "0,4 sy0.6; 4.5,9.6 s1.1; 10.8 sy0.6",
      },
    },
    "wk-kite": {
      loop: 8,
      still: 1,
      props: [
        prop(
          "floor-back",
          part(
            "kite",
            86,
            111,
            line("M86 111Q116 92 124 28", SLATE, 1),
            part(
              "tail",
              120,
              46,
              line("M120 46q12 8 9 18t7 18", PURPLE, 1.4),
              patch("M123 52l10 6v-7l-10 7ZM124 67l11 5v-7l-11 7Z", PURPLE),
            ),
            place(
              125,
              24,
              shape("M0-18L15-4 0 23-15-4Z", CORAL) + patch("M0-18L15-4H0ZM0 23L-15-4H0Z", YELLOW),
              12,
            ),
          ),
        ),
        prop("r:front", box(-3, -6, 6, 12, 2, WOOD)),
      ],
      tracks: {
        rig: "0 x-15",
        kite: "0,3.8,5.2 r-1; 1.3,6.6 r2; 2.6 r-4",
        tail: swing(1, "r-10", "r10"),
        armR: "0,3.6,4.4,5.2 a74; 4,4.8 a60",
        armL: "0 a28",
        head: swing(4, "r-5", "r-2"),
        eyes: "0 x8 y-9",
      },
    },
    "wk-photo": {
      loop: 10,
      still: 3.85,
      props: [
        prop(
          "floor-back",
          line("M128 138v-20", PINE, 2.4),
          shape("M128 133q1-9 11-8q-2 9-11 8Z", GREEN),
          [0, 72, 144, 216, 288]
            .map((turn) => place(128, 112, ball(0, -6, 4.6, PINK), turn))
            .join(""),
          dot(128, 112, 3.8, YELLOW),
        ),
        prop(
          "prop-front",
          part(
            "camera",
            62,
            116,
            part("shutter", 0, 0, box(73, 101, 7, 5, 1.5, RED)),
            box(53, 100, 16, 8, 2.5, SLATE),
            box(40, 105, 44, 26, 5, SLATE),
            flat(40, 112, 44, 13, 0, CORAL),
            ball(62, 118, 11, STEEL),
            ball(62, 118, 7.6, INK),
            dot(59.5, 115.5, 2.4, SKY),
            flat(43, 107, 7, 4, 1, CREAM),
            part("flash", 46, 108, sparkle(46, 108, 17), sparkle(46, 108, 9, CREAM)),
            part(
              "photo",
              62,
              118,
              box(40, 105, 44, 26, 5, SLATE),
              flat(44, 108, 36, 20, 2, SKY),
              line("M62 127v-9", PINE, 2),
              dot(62, 116, 5.4, PINK),
              dot(62, 116, 2, YELLOW),
            ),
          ),
        ),
      ],
      tracks: {
        camera: "0,0.8; 1.8,4.6 y-13 x3 r4; 5.6; 5.9,9.5 sx0.05; 6.2,9.2,9.8",
        arms: "0,0.8 a-10; 1.8,4.6 a-75; 5.6 a-10",
        shutter: "0,3.74; 3.8 y2; 3.96",
        flash: "0,3.79 s0.2 o0; 3.85; 4.05 s1.2 o0",
        photo: "0,5.88,9.52 o0; 5.9,9.5",
        eyeL: "0,1.6; 2,4.2 sy0.14; 4.6,6.3; 6.7,8.8 sy0.4; 9.2",
        eyeR: "0,6.3; 6.7,8.8 sy0.4; 9.2",
        eyes: "0,4.4 x5; 5.2",
        head: "0,4.6 r3; 6.6,8.8 r-5",
      },
    },
  };
}
