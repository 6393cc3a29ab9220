/**
 * NAME     week: the clips of Moxel's week
 * PURPOSE  One clip for each activity, in the order of the week's ids.
 * SCOPE    Exports week.
 */
import { WEEK_IDS } from "../../../moxel/character/activity-ids.ts";
import type { Clip } from "../../rig/types.ts";
import { exercises } from "./exercises.ts";
import { hobbies } from "./hobbies/index.ts";
import { fun } from "./leisure/fun.ts";
import { home } from "./leisure/home.ts";
import { outdoors } from "./outdoors.ts";
import { rides } from "./rides.ts";
import { runs } from "./running.ts";
import { vehicles } from "./vehicles.ts";

const CLIPS: readonly Clip[] = [
  ...rides,
  ...vehicles,
  ...runs,
  ...exercises,
  ...outdoors,
  ...hobbies,
  ...fun,
  ...home,
];

export const week: readonly Clip[] = Object.freeze(
  CLIPS.toSorted((a, b) => place(a.id) - place(b.id)),
);

function place(id: string): number {
  return WEEK_IDS.findIndex((known) => known === id);
}
