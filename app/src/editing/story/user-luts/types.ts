/**
 * NAME     types: the LUTs that the user registered
 * NOTES    Each stays where the user keeps it. Only its path and its hash are noted.
 */
import type { KnownEncoding } from "../../media/encoding/names.ts";

/** What a LUT expects: the colour mode of the footage. */
export type LutInputName = KnownEncoding;
/** A camera maker's LUT for its log mode, or a look. */
export type LutRole = "input" | "look";

export interface UserLut {
  /** "lut-" and the first 12 digits of the hash. */
  id: string;
  path: string;
  sha256: string;
  bytes: number;
  /** Points on each side of the cube. */
  size: number;
  input: LutInputName;
  role: LutRole;
  label: string;
  maker: string | null;
  camera: string | null;
  /** ISO 8601 */
  registered_at: string;
}

export type PlanLut = Omit<UserLut, "bytes" | "size" | "registered_at">;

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
