/**
 * NAME     caps: tells the engine what this computer can do
 * PURPOSE  The engine never asks for what would only come back as not met.
 */
import { STORY_NEEDS } from "#main/shared/story-wire.ts";
import type { Capability } from "#main/shared/video-wire.ts";
import type { LaneNeedKind, RunnerDeps } from "../types.ts";

const NEEDS: Record<Capability, readonly LaneNeedKind[]> = {
  refine: ["refine"],
  frames: ["frames", "faces", "skin"],
  timeline: ["timeline"],
  grade: ["grade"],
  story: STORY_NEEDS,
  broll: ["broll-sheet"],
};
const ALL: readonly Capability[] = ["broll", "frames", "grade", "refine", "story", "timeline"];

/** In alphabetical order. */
export function capsNow({ laneNeeds }: Pick<RunnerDeps, "laneNeeds">): Capability[] {
  return ALL.filter((cap) => NEEDS[cap].every((kind) => laneNeeds[kind]));
}
