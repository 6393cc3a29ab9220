/**
 * NAME     ops: turns a control of the storyboard into one change of the film
 */
import type { UnknownRecord } from "../../common/records.ts";
import { ASPECTS, ID, LOOKS, SLOT, SONG } from "./read-board.ts";

/** Seconds. */
export const LENGTHS: readonly number[] = [30, 60, 90, 120, 180, 300];

/** What a control carries. */
export type Control = Partial<Record<"act" | "shot" | "slot" | "id" | "value", string>>;

const SHOT_OPS: ReadonlyMap<string, string> = new Map([
  ["drop", "drop_shot"],
  ["restore", "restore_skipped"],
  ["keep", "must_have"],
  ["hook", "set_hook"],
]);

export function opFor({
  act = "",
  shot = "",
  slot = "",
  id = "",
  value = "",
}: Control): UnknownRecord | null {
  const op = SHOT_OPS.get(act);
  if (op) return ID.test(shot) ? { op, shot } : null;
  switch (act) {
    case "swap":
      return ID.test(shot) && SLOT.test(slot) ? { op: "swap_shot", slot, shot } : null;
    case "story":
      return ID.test(id) ? { op: "use_candidate", id } : null;
    case "length":
      return LENGTHS.includes(Number(value)) ? { op: "set_length", seconds: Number(value) } : null;
    case "aspect":
      return ASPECTS.has(value) ? { op: "set_aspect", aspect: value } : null;
    case "look":
      return LOOKS.has(value) ? { op: "colour_look", look: value } : null;
    case "music":
      // The option's own words say that the user owns or licenses the song.
      if (SONG.test(value)) return { op: "set_music", ref: value, attest: true };
      return value === "loops" || value === "none" ? { op: "set_music", ref: value } : null;
    default:
      return null;
  }
}
