/**
 * NAME     supper: the bowl of noodles and the chopsticks
 * PURPOSE  The noodles hang from the sticks until they are eaten.
 * SCOPE    Two prop kinds.
 */
import type { Triple } from "../../rig/types.ts";
import { smoothstep } from "../../rig/maths.ts";
import type { PropKind } from "../registry.ts";
import { makeDown } from "./garden.ts";
import { loopShare, loopTime } from "./motions.ts";

const BOWL: Triple = [-0.165, 0, 0.16];
/**
 * Where the two sticks meet and the strand hangs, in the hand's frame.
 */
const STICKS_END: Triple = [-0.225, 0.075, 0.15];
const NOODLE = "#F2B020";
/** Seconds from one wisp of steam to the next. */
const STEAM_S = 3;

export const noodleBowl: PropKind = {
  mount: "hand",
  points: [
    [...BOWL, 0.15],
    [BOWL[0], 0.1, BOWL[2], 0.06],
  ],
  build(kit) {
    const { rose, roseDeep, sun, steel } = kit.COLORS;
    const [x, y, z] = BOWL;
    // Each wisp has its own material because the two fade at different times. The lead of 1.5 s is
    // half of `STEAM_S` and keeps them evenly staggered, so the two belong together.
    const wisps = [0, 1].map((i) => {
      const material = kit.mat(steel, { opacity: 0, tag: `noodle-steam-${i}` });
      const bar = (dx: number, dy: number, tilt: number) =>
        kit.capsule(0.007, 0.03, null, { material, at: [dx, dy, 0], rot: [0, 0, tilt] });
      const object = kit.group([bar(0, 0, 12), bar(0.006, 0.035, -14)], {
        at: [x + (i ? -0.05 : 0.05), 0, z],
      });
      return { object, material, lead: i * 1.5 };
    });
    // The noodles lie alternately to the front and the back, each turned 40 degrees further so
    // that their gaps differ. Their centres are at 0.03 and the broth's top is at 0.028, so they
    // look half sunk.
    const noodles = [0, 1, 2, 3, 4].map((i) =>
      kit.torus(0.032, 0.006, NOODLE, {
        arc: 200,
        at: [x - 0.07 + 0.035 * i, y + 0.03, z + (i % 2 ? 0.035 : -0.03)],
        rot: [90, 0, 40 * i],
      }),
    );
    return {
      object: kit.group([
        kit.lathe(
          [
            [0, -0.052],
            [0.06, -0.05],
            [0.106, -0.034],
            [0.132, -0.008],
            [0.142, 0.022],
            [0.144, 0.036],
          ],
          rose,
          { at: BOWL },
        ),
        kit.cyl(0.055, 0.05, 0.014, roseDeep, { at: [x, y - 0.056, z] }),
        kit.torus(0.142, 0.007, "#F7FAF9", { at: [x, y + 0.036, z], rot: [90, 0, 0] }),
        kit.cyl(0.13, 0.13, 0.008, sun, { at: [x, y + 0.024, z] }),
        ...noodles,
        ...wisps.map(({ object }) => object),
      ]),
      update(t) {
        for (const { object, material, lead } of wisps) {
          const rounds = (loopTime("lunch", t) + lead) / STEAM_S;
          // The floor also wraps the negative times of the clip's beginning, so the steam is
          // already rising then. At loop time 0 the first wisp is at 0 and the second at 0.5.
          const u = rounds - Math.floor(rounds);
          // The wisp climbs from 0.07 to 0.12 above the bowl's centre, quickly at first. At half
          // time it has already reached about 0.114.
          object.position.y = y + 0.07 + 0.05 * (1 - (1 - u) ** 3);
          material.opacity = steamOpacity(u);
        }
      },
    };
  },
};

function steamOpacity(u: number): number {
  // The opacity peaks at 0.55, sinks to 0.25 and ends at 0. As it is 0 at both ends, the wisp's
  // drop back to the bowl goes unseen.
  if (u < 0.267) return (0.55 * u) / 0.267;
  if (u < 0.733) return 0.55 - (0.3 * (u - 0.267)) / 0.466;
  return 0.25 * (1 - (u - 0.733) / 0.267);
}

/** The strand's length by the percent of the loop: full, slurped up in two goes, and picked anew. */
export function noodleLength(percent: number): number {
  // The eased part below arrives at the same 0.05 at 50.83, after resting at 0.5 at 47.5, so the
  // strand does not jump here. At 74.17 it does jump, straight back to full length, and the loop
  // then ends and starts at 1.
  if (percent > 50.83 && percent < 74.17) return 0.05;
  if (percent >= 74.17) return 1;
  return (
    1 -
    0.45 * smoothstep(39.17, 43.33, percent) -
    0.05 * smoothstep(43.33, 47.5, percent) -
    0.45 * smoothstep(47.5, 50.83, percent)
  );
}

export const chopsticks: PropKind = {
  mount: "hand",
  points: [
    [0, 0, 0, 0.04],
    [-0.11, 0.035, 0.07, 0.06],
    [...STICKS_END, 0.12],
  ],
  build(kit) {
    const { brown, sun } = kit.COLORS;
    const [x, y, z] = STICKS_END;
    // Measured from the strand's upper end, which is the origin, so that scaling in `update`
    // shortens it toward the sticks.
    const bends: readonly Triple[] = [
      [0, 0, 0],
      [-0.016, -0.03, 0.004],
      [0, -0.06, 0],
      [-0.016, -0.09, -0.004],
      [-0.004, -0.11, 0],
    ];
    const strand = kit.group(
      bends.slice(1).map((bend, i) => kit.rod(bends[i] ?? bend, bend, 0.009, sun)),
      { at: STICKS_END },
    );
    const object = kit.group([
      kit.rod([0.02, 0.012, -0.01], [x, y + 0.004, z], 0.0095, brown),
      kit.rod([0.02, -0.014, -0.01], [x, y - 0.004, z], 0.0095, "#9C6F12"),
      strand,
    ]);
    const down = makeDown(kit, object);
    const hanging = new kit.T.Vector3(0, -1, 0);
    return {
      object,
      update(t) {
        // The scale acts along the strand's own length before the turn below, so it shortens
        // properly however the hand is tipped.
        strand.scale.y = noodleLength(100 * loopShare("lunch", t));
        strand.quaternion.setFromUnitVectors(hanging, down());
      },
    };
  },
};
