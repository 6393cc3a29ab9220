/**
 * NAME     clips: the library of the 3D character's clips, by family
 * PURPOSE  The mind, the office and the welcome look clips up here by id.
 * SCOPE    Exports Moxel3DClips and findClip. Ids are unique across the families.
 */
import type { Clip } from "../rig/types.ts";
import { desk } from "./day/desk.ts";
import { evening } from "./day/evening.ts";
import { outdoors } from "./day/outdoors.ts";
import { morning } from "./day/morning.ts";
import { feel } from "./feel.ts";
import { move } from "./move.ts";
import { office } from "./office.ts";
import { party } from "./party.ts";
import { play } from "./play.ts";
import { talk } from "./talk.ts";
import { week } from "./week/index.ts";
import { whoops } from "./whoops.ts";

/** Families are added here; a page without one treats it as empty. */
export const Moxel3DClips = Object.freeze({
  feel,
  move,
  talk,
  party,
  play,
  whoops,
  office,
  day: Object.freeze([...morning, ...desk, ...outdoors, ...evening]),
  week,
});

const _byId = new Map<string, Clip>(
  Object.values(Moxel3DClips)
    .flat()
    .map((clip) => [clip.id, clip]),
);

export function findClip(id: string): Clip | undefined {
  return _byId.get(id);
}
