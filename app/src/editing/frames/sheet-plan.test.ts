/*
 * Checks planSheetFrames at 25 frames a second: how cut frames and steady frames share a sheet,
 * when the overview is thinned and when cuts are refused.
 */
import { expect, test } from "vitest";
import { planSheetFrames } from "./index.ts";

const PAL = { frameDuration: "1/25" };

test("plans the frames on both sides of a cut between those of a steady rate", () => {
  const plan = planSheetFrames({ ...PAL, durationFrames: 100, cuts: [50, 0, 100] });
  expect(plan).toMatchObject({ ok: true, rate: 1, thinned: false });
  expect("sheets" in plan && plan.sheets).toEqual([
    [
      { frame: 0, role: "overview" },
      { frame: 25, role: "overview" },
      { frame: 49, role: "before-cut", cut: 50 },
      { frame: 50, role: "after-cut", cut: 50 },
      { frame: 75, role: "overview" },
    ],
  ]);
});

test("thins the overview of a long movie, and refuses more cuts than fit", () => {
  // 600 seconds at one a second would take 25 sheets of 24, and half that rate 13; a quarter gives
  // 150 tiles on 7 sheets, within the default of 8.
  const long = planSheetFrames({ ...PAL, durationFrames: 15_000 });
  expect(long).toMatchObject({ rate: 0.25, thinned: true });
  expect("sheets" in long && long.sheets.map((page) => page.length)).toEqual([
    24, 24, 24, 24, 24, 24, 6,
  ]);
  const cuts = Array.from({ length: 100 }, (_, i) => 50 + i * 100);
  expect(planSheetFrames({ ...PAL, durationFrames: 15_000, cuts })).toEqual({
    ok: false,
    why: "too many cuts for the sheets allowed",
    cuts: 100,
  });
});
