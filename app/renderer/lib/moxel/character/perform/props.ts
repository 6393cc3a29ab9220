/**
 * NAME     props: the props and choreography with which Moxel acts out a video job
 * PURPOSE  Each kind of work is told apart at a glance, and none of them shows progress.
 * SCOPE    Exports PERFORMED. The track notation is described in `art/motion.ts`.
 */
import { type Activity, prop } from "../art/activity.ts";
import { swing } from "../art/motion.ts";
import {
  ball,
  BLUE,
  box,
  CORAL,
  CREAM,
  dot,
  flat,
  GREEN,
  headphones,
  INK,
  line,
  part,
  patch,
  pivoted,
  place,
  PURPLE,
  ring,
  shape,
  SKY,
  SLATE,
  STEEL,
  TEAL,
  WOOD,
  YELLOW,
} from "../art/shapes.ts";
import type { PerformedId } from "./tables.ts";

/**
 * The distance from the left edge of one frame to that of the next. A frame is 13.5 wide, which
 * leaves a gap of 2.35.
 */
const FRAME_PITCH = 15.85;
/** The row repeats after this many frames, which is how far one loop winds it. */
const TINTS = [CORAL, YELLOW, SKY];
/**
 * Gives the shift to the left as a track value: one frame is x-15.85, three are x-47.55. After
 * three frames each place shows the same tint as at the start, so the jump back to 0 at the end of
 * a loop cannot be seen. Another number of tints needs another last wind in the tracks.
 */
const wound = (frames: number) => `x${(-frames * FRAME_PITCH).toFixed(2)}`;

/**
 * Half of a pair of scissors, drawn around the point 0 0 with the tip at -24 and the ring at 14.
 * The cut uses it twice, the second time flipped, and turns the halves by opposite angles about
 * that shared point.
 */
const blade = (colour: string) =>
  shape("M4-2.5L-24 0Q-12 5 4 2.5Z", STEEL) +
  line("M3 0L9 2", colour, 3.4) +
  ring(14, 3.5, 5, colour, 3.2);
/**
 * Height and corners are fixed, so only place, width and colour vary. In the project file both
 * rows run from 50 to 76.
 */
const clip = (x: number, y: number, w: number, colour: string) => flat(x, y, w, 5, 1.5, colour);

/**
 * The Record type demands an entry for each id. The index of this folder uses the key as state id,
 * motion and held props at once. Track names must match the part names in the props, or the class
 * names inside the strip. Times stay within the loop, and the first number of each swing fits into
 * it a whole number of times: 4.8 holds 0.6 eight times, 0.8 six times and 0.48 ten times.
 */
export const PERFORMED: Readonly<Record<PerformedId, Activity & { loop: number }>> = {
  "pf-film": {
    loop: 6.4,
    still: 4.6,
    props: [prop("prop-front", strip(6, true))],
    tracks: {
      arms: "0,3.6 a46; 4.2,5.4 a62; 6 a46",
      "pf-strip-lift": "0,3.6; 4.2,5.4 y-4; 6",
      "pf-strip-frames": `0,0.4; 0.9,1.5 ${wound(1)}; 2,2.6 ${wound(2)}; 3.1,6.4 ${wound(3)}`,
      "pf-strip-pick": "0,3.7 o0; 4,5.3; 5.7 o0",
      eyes: "0.4,1.5,2.6 x5 y6; 0,0.9,2,3.1 x-3 y6; 3.8,5.5 y6",
      head: "0,3.5 y1; 4.2,4.7,5.3 r3 y2; 5 r3 y4",
      lids: "0,3.6; 4.1,5.2 sy0.65; 5.7",
    },
  },
  "pf-listen": {
    loop: 4.8,
    still: 1.3,
    props: [
      prop("head", headphones(PURPLE)),
      prop(
        "prop-front",
        box(36, 111, 48, 23, 6, INK),
        [8, 14, 10, 17, 9, 13]
          .map((h, i) =>
            part(
              `bar${i % 3}`,
              0,
              122.5,
              flat(42 + i * 6.4, 122.5 - h / 2, 3.8, h, 1.9, i % 2 ? YELLOW : CREAM),
            ),
          )
          .join(""),
      ),
    ],
    tracks: {
      armR: "0 a126",
      armL: "0 a18",
      head: "0,1.2,2.4 r5; 0.6,1.8 r5 y2; 3.2,4 r8",
      eyes: "0,2.4 x4 y-2; 3,4.1 x8 y-4",
      lids: "0,2.5 sy0.45; 3,4.1; 4.6 sy0.45",
      bar0: swing(0.6, "", "sy0.45"),
      bar1: swing(0.8, "sy0.5", ""),
      bar2: swing(0.48, "", "sy0.55"),
    },
  },
  "pf-cut": {
    loop: 4.2,
    still: 0.75,
    props: [
      prop("torso", place(-15, 0, strip(9, false))),
      prop(
        "r:front",
        place(
          -4,
          0,
          part("blade1", 0, 0, blade(CORAL)) +
            part("blade2", 0, 0, `<g transform="scale(1 -1)">${blade(CORAL)}</g>`) +
            dot(0, 0, 1.6, SLATE),
          0,
          1.2,
        ),
      ),
      prop(
        "floor-front",
        part("offcut", 84, 122, flat(78, 114, 12, 16, 1.5, INK), flat(80, 117, 8, 10, 1, YELLOW)),
      ),
    ],
    tracks: {
      armL: "0 a52",
      armR: "0,3.4 a62; 0.9,2.2 a44",
      blade1: "0,1.1,1.9,3.2 r2; 0.7,1.55 r24",
      blade2: "0,1.1,1.9,3.2 r-2; 0.7,1.55 r-24",
      offcut: "0,1.85 o0; 1.9; 2.5,3 x16 y12 r85; 3.4 x16 y12 r85 o0",
      "pf-strip-frames": `0,2.7; 3.7,4.2 ${wound(3)}`,
      eyes: "0,1.9 x5 y6; 2.6 x8 y7; 3.4 x-2 y6",
      head: "0,1.6 r3 y2; 1.95 r4 y3; 3.3 y1",
      lids: "0 sy0.8",
    },
  },
  "pf-project": {
    loop: 4.8,
    still: 0.9,
    props: [
      prop(
        "prop-front",
        shape("M36 108q0-3 3-3h14l4 4h28q3 0 3 3v20H36Z", WOOD),
        part(
          "file",
          64,
          112,
          box(46, 98, 34, 26, 2, CREAM),
          clip(50, 102, 11, CORAL),
          clip(63, 102, 13, BLUE),
          clip(50, 109, 17, GREEN),
          clip(69, 109, 7, PURPLE),
        ),
        part(
          "flap",
          62,
          137,
          shape("M33 117h58l-3 18q0 2-3 2H39q-3 0-3-2Z", YELLOW),
          patch("M58 121.5l10 5.5-10 5.5Z", INK),
        ),
      ),
    ],
    tracks: {
      armL: "0 a22",
      armR: "0,3.9 a70; 0.6,1.2 a84; 2 a24; 2.5,2.9 a40; 2.7,3.1 a22",
      file: "0 x22 y-4 r14 o0; 0.5 x10 y-6 r8; 1.2 y-4; 2,3.4 y12; 3.7 y12 o0",
      flap: "0,2.5; 2.7,3.1 sy0.92; 2.9,3.3",
      eyes: "0,0.5 x7 y4; 1.4,3 y6; 3.9 x7 y4",
      head: "0 r4; 1.6,2.5,3.2 y1; 2.85 y3",
    },
  },
  "pf-ask": {
    loop: 4.8,
    still: 1,
    props: [
      prop(
        "r:back",
        line("M-2 5L19-14", WOOD, 3.6),
        part(
          "sign",
          19,
          -14,
          ball(27, -27, 17, YELLOW),
          line("M21.5-32q0-6 6-6t6 5.5q0 3-3.5 5t-2.5 4.5", INK, 3.8),
          dot(27.5, -16.5, 2.3, INK),
        ),
      ),
    ],
    tracks: {
      armR: "0,1.6,2.4,3.2 a74; 2,2.8 a84 t-4",
      armL: "0,3.2 a10; 3.7,4.2 a40",
      head: "0 r-4; 1,3.2 r-8",
      lids: "0 s1.08",
      sign: swing(2.4, "r-3", "r3"),
    },
  },
};

/** The film strip, moved down by `dy`. The gate clips the row of frames. */
function strip(dy: number, withPick: boolean): string {
  // Adds dy to the y of every rectangle in the strip and of the gate, so the numbers below are
  // those of an unmoved strip.
  const at = (x: number, y: number) => `x="${x.toFixed(2)}" y="${(y + dy).toFixed(2)}"`;
  // Twelve frames reach from 7.5 to 195.35. Wound by three frames, the row still ends at 147.8,
  // beyond the gate's right edge at 96, so no empty film shows.
  const frames = Array.from({ length: 12 }, (_, i) => {
    const x = 7.5 + i * FRAME_PITCH;
    // Two holes above and two below each frame. They belong to the frame's markup and so wind
    // along with it.
    const holes = [100.6, 117.8].flatMap((y) =>
      [2, 8.5].map((dx) => `<rect ${at(x + dx, y)} width="3" height="1.6" fill="${CREAM}"/>`),
    );
    return `<rect ${at(x, 103.2)} width="13.5" height="13.6" rx="1.2" fill="${TINTS[i % TINTS.length]}"/>${holes.join("")}`;
  });
  // Sits around the place where a frame rests after any whole wind: the fourth frame starts at
  // 55.05, and after three frames the seventh stands there. It starts out transparent.
  const pick = `<rect class="mw-part mw-pf-strip-pick pf-strip-pick" ${at(54.5, 102.4)} width="15.5" height="15.2" rx="1.6" fill="none" stroke="${TEAL}" stroke-width="2" opacity="0"/>`;
  // Each moving group carries its bare name as a class next to the prefixed one. The tracks use
  // the bare name.
  const moving = (name: string, inner: string) => pivoted(`mw-${name} ${name}`, 0, 0, inner);
  // The lift holds everything, so film, gate and outline rise together, while winding moves just
  // the row inside the gate. The gate's viewBox repeats its own place and size, so the frames keep
  // the outer coordinates; dy has to be in both.
  return moving(
    "pf-strip-lift",
    `<rect class="pf-strip" ${at(27, 99)} width="70" height="22" rx="2" fill="${INK}" stroke="${CREAM}" stroke-width="0.8"/>` +
      `<svg class="pf-strip-gate" ${at(28, 100)} width="68" height="20" viewBox="28 ${(100 + dy).toFixed(2)} 68 20">` +
      `${moving("pf-strip-frames", frames.join(""))}</svg>${withPick ? pick : ""}`,
  );
}
