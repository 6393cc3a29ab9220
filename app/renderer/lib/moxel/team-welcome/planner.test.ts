/*
 * Plans whole scenes as data and samples their tracks at chosen times, so nothing is drawn and no
 * clock runs. The checks cover spacing between figures, Moxel's final spot, the calm variant, team
 * colours, line lengths and the walking pose. Most work on the result of `plan`; the last one
 * feeds hand-made states straight to `partsAt`.
 */
import { expect, test } from "vitest";
import { HALF, K, SIZE } from "./geometry.ts";
import { plan, type Plan, SCENES } from "./planner.ts";
import { type Home, TEAM_ORDER, teamFor } from "./team.ts";
import { partsAt } from "./pose.ts";
import { estimateMs } from "./scenes/meet-lines.ts";
import { evalAt } from "./track.ts";

const STEP_MS = 100;
const LEADS = TEAM_ORDER.map((skin) => ({ skin }));

/** What shows of every figure, through the whole scene. */
function* frames({ dur, W, actors }: Plan) {
  // `dur` need not be a multiple of 100, so the last sample can fall up to 99 ms before the end.
  for (let t = 0; t <= dur; t += STEP_MS) {
    const states = actors.map(({ id, track }) => ({ id, ...evalAt(track, t) }));
    // A centre up to half a figure outside the stage still counts as seen: between -140 and 2060
    // on the default width of 1920.
    yield { t, seen: states.filter(({ op, cx }) => op > 0 && cx > -SIZE / 2 && cx < W + SIZE / 2) };
  }
}

test.each([...LEADS, { scene: "together" }, { scene: "rollcall" }])(
  "nobody is inside another: %o",
  (options) => {
    // Centres must stay 0.66 * 280 = 184.8 px apart, whatever the scale of the figures. Comparing
    // ids with `<` takes a pair once and never a figure with itself.
    const touching = [...frames(plan(options))].flatMap(({ t, seen }) =>
      seen.flatMap((a) =>
        seen
          .filter((b) => a.id < b.id && Math.hypot(a.cx - b.cx, a.cy - b.cy) < 0.66 * SIZE)
          .map((b) => `${a.id} and ${b.id} at ${t}`),
      ),
    );
    expect(touching).toEqual([]);
  },
);

const ELSEWHERE: Home = { cx: 1700, feetY: 1150, sc: 0.4 };
// The planner clamps `cx` to 0..1920, `feetY` to 0..1200 and `sc` to 0.1..1. One NaN discards the
// whole home, not just that field, which gives 1920 - 192 = 1728, the floor at 800 and half size.
test.each([
  { name: "high above the floor", home: ELSEWHERE, ends: ELSEWHERE },
  { name: "on the floor", home: { ...ELSEWHERE, feetY: 803 }, ends: { ...ELSEWHERE, feetY: 803 } },
  {
    name: "beyond the screen",
    home: { cx: 5000, feetY: -9, sc: 7 },
    ends: { cx: 1920, feetY: 0, sc: 1 },
  },
  { name: "unknown", home: { ...ELSEWHERE, cx: NaN }, ends: { cx: 1728, feetY: 800, sc: 0.5 } },
])("Moxel ends on the resident's spot: $name", ({ home, ends }) => {
  for (const scene of Object.keys(SCENES)) {
    const { actors, dur } = plan({ scene, home });
    const moxel = actors.find(({ id }) => id === "moxel");
    const { cx, cy, sc, op } = evalAt(moxel?.track ?? expect.fail("No Moxel."), dur);
    // Adding `HALF * K * sc` undoes `standingAt`, turning the placed middle point back into the
    // line of the feet.
    expect([cx, cy + HALF * K * sc, sc, op]).toEqual([
      expect.closeTo(ends.cx),
      expect.closeTo(ends.feetY),
      expect.closeTo(ends.sc),
      1,
    ]);
  }
});

test("without motion, everyone keeps their place and says the same at the same time", () => {
  const calm = plan({ scene: "meet-calm" });
  expect(calm.cues).toEqual(plan({ scene: "meet" }).cues);
  const places = new Map<string, string>();
  for (const { t, seen } of frames(calm))
    for (const { id, cx, cy, rot, turn } of seen.filter(() => t < calm.dur - 1200)) {
      // The first sighting is compared with itself and then stored; later ones must match it. The
      // last 1200 ms are left out of the comparison.
      const place = [cx, cy, rot, turn].join();
      expect(places.get(id) ?? place).toBe(place);
      places.set(id, place);
    }
  // Without this count the loop would also pass if a figure were never seen.
  expect(places.size).toBe(5);
});

test("each of the five colours appears once, whoever leads", () => {
  for (const skin of [...TEAM_ORDER, "plaid"]) {
    const { moxel, ...others } = teamFor(skin);
    expect(moxel).toBe(skin === "plaid" ? "turquoise" : skin);
    expect(new Set([moxel, ...Object.values(others)]).size).toBe(5);
  }
});

test("a line is timed by its recording, or else by its text", () => {
  expect([estimateMs("Hi there!"), estimateMs("")]).toEqual([1167, 167]);
  const lastsFor = (lineMs?: Map<string, number>) => {
    const voice = plan({ ...(lineMs && { lineMs }) }).events.filter((it) => "line" in it);
    return (voice[1]?.t ?? 0) - (voice[0]?.t ?? 0);
  };
  // An empty map is not nullish, so it keeps the shipped recordings out and leaves the estimates
  // in force.
  expect(lastsFor(new Map())).toBe(estimateMs("Hello there!"));
  expect(lastsFor(new Map([["meet_hi_turquoise", 900]]))).toBe(900);
});

test("a walk to the left puts the same foot forward as one to the right", () => {
  const still = { cx: 0, cy: 0, rot: 0, sc: 1, op: 1, z: 0, shadow: 1, turn: 0, blink: 0 };
  const leg = (walkPhase: number) => partsAt({ ...still, walkW: 1, walkPhase }, null)["leg-l"].rot;
  // Off the floor, the foot swings the way that the figure walks: a negative turn is to the right.
  expect(leg(0.3) - leg(0.2)).toBeLessThan(-1);
  // `walk` adds the signed distance over the stride, so a walk to the left lowers the phase. Hence
  // this pair is read from -0.7 down to -0.8.
  expect(leg(-0.8) - leg(-0.7)).toBeGreaterThan(1);
  expect(partsAt({ ...still, walkW: 0, walkPhase: 0.3, blink: 1 }, null)["blink-r"].sy).toBeCloseTo(
    0.08,
  );
});
