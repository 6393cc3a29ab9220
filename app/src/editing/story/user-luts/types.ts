/**
 * NAME     types: the LUTs that the user registered
 * NOTES    Each stays where the user keeps it. Only its path and its hash are noted.
 */
import type { PlanLut } from "#main/shared/story-wire.ts";
import type { KnownEncoding } from "../../media/encoding/names.ts";

/** What a LUT expects: the colour mode of the footage. */
export type LutInputName = KnownEncoding;

export interface UserLut extends PlanLut {
  bytes: number;
  /** Points on each side of the cube. */
  size: number;
  input: LutInputName;
  /** ISO 8601 */
  registered_at: string;
}

/** A LUT that cannot be used now. `why` is fit to show. */
export interface MissingLut {
  id: string;
  label: string;
  why: string;
}

export interface LutsForPlan {
  luts: PlanLut[];
  missing: MissingLut[];
}
