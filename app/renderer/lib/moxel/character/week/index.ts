/**
 * NAME     week: Moxel's further activities, and the plan that picks among them
 * PURPOSE  The resident's days differ from each other.
 * SCOPE    The public exports of this folder. Nothing is drawn until first use.
 */
import type { WeekGroup } from "../activity-ids.ts";
import type { DayState, Extension } from "../world/index.ts";
import { fitness, outdoors, wheels } from "./active.ts";
import { learning, making } from "./indoors.ts";
import { fun, home } from "./leisure.ts";
import { nextFor } from "./plan.ts";
import { MOTO_BODY, puff, type WeekActivity, wheel } from "./shapes.ts";

export type WeekState = DayState & { readonly group: string };

const STAY_SECONDS = 30;
const BUILDERS = { wheels, fitness, outdoors, making, learning, fun, home } satisfies Record<
  WeekGroup,
  () => Record<string, WeekActivity>
>;

let built: Readonly<Required<Extension> & { states: readonly WeekState[] }> | null = null;

/** Returns the same tables on every call. The week borrows the day's floaters. */
function parts(): NonNullable<typeof built> {
  if (built) return built;
  const activities = Object.entries(BUILDERS).flatMap(([group, build]) =>
    Object.entries<WeekActivity>(build()).map(([id, activity]) => ({ id, group, activity })),
  );
  built = Object.freeze({
    states: activities.map(({ id, group, activity: { loop, floaters } }) =>
      Object.freeze({ id, group, motion: id, loop, dur: STAY_SECONDS, held: id, floaters }),
    ),
    held: Object.fromEntries(activities.map(({ id, activity }) => [id, activity.props ?? []])),
    floaters: {},
    motions: Object.fromEntries(activities.map(({ id, activity }) => [id, activity])),
  });
  return built;
}

export const MoxelWeek = Object.freeze({
  get STATES(): readonly WeekState[] {
    return parts().states;
  },
  /** Returns the ids that it added: none on a repeat. */
  install: (world: { extend(extension: Extension): string[] }) => world.extend(parts()),
  nextFor,
  parts,
  wheel,
  puff,
  MOTO_BODY,
});
