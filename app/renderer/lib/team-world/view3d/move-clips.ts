/**
 * NAME     move-clips: which clip the 3D character plays for what a Moxel does in the office
 * PURPOSE  Most activities have a clip of their own name. The table names the clips of the others.
 * SCOPE    MOVES, moveOf, actOf. Pure.
 */
import type { HqMoxel } from "../sim/index.ts";

export interface MoveClip {
  clip: string;
  /** `once` then stands idle. `again` does so for a while, and starts over. */
  how: "loop" | "once" | "again";
  againMs?: number;
}

export const FALLBACK: MoveClip = Object.freeze({ clip: "idle", how: "loop" });

export const MOVES: ReadonlyMap<string, MoveClip> = new Map<string, MoveClip>([
  ["walking", { clip: "walk", how: "loop" }],
  // The clip "carry" stops to hitch the parcel up, and the office would push the Moxel along.
  ["carry", { clip: "walk", how: "loop" }],
  ["cheer", { clip: "very-happy", how: "once" }],
  ["wave", { clip: "wave-hello", how: "again", againMs: 1200 }],
  ["dance", { clip: "groove", how: "loop" }],
  ["thinking", { clip: "think", how: "again", againMs: 6000 }],
  ["dozing", { clip: "sleepy", how: "loop" }],
]);

/** The part of a clip that decides how it is played. */
export interface NamedClip {
  id: string;
  loop: boolean;
}

export function moveOf(move: string, clips: ReadonlyMap<string, NamedClip>): MoveClip {
  const row = MOVES.get(move);
  if (row) return row;
  const own = clips.get(move);
  return own ? { clip: move, how: own.loop ? "loop" : "again", againMs: 1200 } : FALLBACK;
}

/** A Moxel on a spot never walks, whatever the office still calls it. */
export function actOf({ path, act }: Pick<HqMoxel, "path" | "act">): string {
  if (path.length > 0) return act === "carry" ? "carry" : "walking";
  return act === "walking" || act === "carry" ? "standing" : act;
}
