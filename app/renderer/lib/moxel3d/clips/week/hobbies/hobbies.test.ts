/*
 * Checks that the pen, drumsticks, brush and whisk meet what they work on. Each test picks clip
 * times from `c0` plus seconds or a share of the loop's length, poses the palm from the clip's
 * finished keys, and measures where the tool's end lands. Arm and grip keys are thus tested
 * together, so a change to either can fail here.
 */
import { expect, test } from "vitest";
import { FULL_STOP, onPage, PEN_LENGTH, WORDS } from "../../../props/week/hobbies/journal.ts";
import { BOWL_AT, WHISK_LENGTH } from "../../../props/week/hobbies/kitchen.ts";
import { LOOPS } from "../../../props/week/hobbies/loops.ts";
import { DRUM_HEAD_Y, STICK_LENGTH } from "../../../props/week/hobbies/music.ts";
import { BRUSH_LENGTH, onCanvas, PAINT } from "../../../props/week/hobbies/painting.ts";
import type { Triple } from "../../../rig/types.ts";
import { palmFrame, type Side, transform } from "../../reach.ts";
import { hobbies } from "./index.ts";

const clip = (id: string) => {
  const found = hobbies.find((one) => one.id === id);
  if (!found) throw new Error(`${id} is missing.`);
  return found;
};

/** The end of a held tool, in the clip's floor space. */
function tipOf(id: string, side: Side, t: number, length: number): Triple {
  return transform(palmFrame(clip(id).keys, side, t), [0, -length, 0]);
}

function distance(a: Triple, b: Triple): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

test("the nib is on each word as it is begun and as it is finished", () => {
  const stops = [
    ...WORDS.flatMap(([y, x0, x1, from, to]) => [
      { x: x0, y, s: from },
      { x: x1, y, s: to },
    ]),
    { x: FULL_STOP.x, y: FULL_STOP.y, s: FULL_STOP.from },
  ];
  for (const { x, y, s } of stops) {
    const t = LOOPS.journal.c0 + s;
    // The book is in the L hand, so the place on the page goes through that palm first.
    const place = transform(palmFrame(clip("wk-journal").keys, "L", t), onPage(x, y));
    const nib = tipOf("wk-journal", "R", t, PEN_LENGTH);
    expect(distance(nib, place), `second ${s}`).toBeLessThan(0.006);
  }
});

test.each([
  { side: "L", beats: [0, 0.5, 1, 1.5, 2] },
  { side: "R", beats: [0.25, 0.75, 1.25, 1.75, 2.25] },
] as const)(
  "the $side stick hits the drum on its beats and leaves it between",
  ({ side, beats }) => {
    // Height above the drum head: near 0 on a beat, over 0.2 a quarter second later.
    const height = (s: number) =>
      tipOf("wk-drums", side, LOOPS.drums.c0 + s, STICK_LENGTH)[1] - DRUM_HEAD_Y;
    for (const beat of beats) {
      expect(Math.abs(height(beat)), `second ${beat}`).toBeLessThan(0.03);
      expect(height(beat + 0.25)).toBeGreaterThan(0.2);
    }
  },
);

// The percents are stops of the brush in `paint()`, so a stop moved there has to move here.
test.each([
  { part: "sun", percent: 26 },
  { part: "bloom", percent: 37 },
  { part: "leaf", percent: 73 },
] as const)("the brush reaches the $part", ({ part, percent }) => {
  const easel = clip("wk-paint").items?.[0];
  const [x, y, z] = onCanvas(PAINT[part]);
  const t = LOOPS.paint.c0 + (LOOPS.paint.len * percent) / 100;
  const place: Triple = [(easel?.x ?? 0) + x, y, (easel?.z ?? 0) + z];
  expect(distance(tipOf("wk-paint", "R", t, BRUSH_LENGTH), place)).toBeLessThan(0.035);
});

test("the whisk goes round in the batter", () => {
  const [x, y, z] = BOWL_AT;
  // All five lie before 50 percent, where the whisk starts to leave the bowl for tasting.
  for (const percent of [0, 12, 25, 38, 45]) {
    const t = LOOPS.bake.c0 + (LOOPS.bake.len * percent) / 100;
    // The L hand mirrors its props.
    const bowl = transform(palmFrame(clip("wk-bake").keys, "L", t), [-x, y, z]);
    // The whisk's target is 0.035 out and 0.02 down, about 0.04 from this point, which leaves 0.02
    // for reach.
    expect(distance(tipOf("wk-bake", "R", t, WHISK_LENGTH), bowl)).toBeLessThan(0.06);
  }
});
