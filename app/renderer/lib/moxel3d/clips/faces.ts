/**
 * NAME     faces: the looks of the eyes that the clips share
 * PURPOSE  A feeling looks the same in every clip.
 * SCOPE    Data only.
 */
import type { Face } from "./keying.ts";

export const HAPPY: Face = { lidB: 0.42 };
export const GLEE: Face = { sy: 1.08, lidB: 0.62 };
export const WIDE: Face = { sx: 1.02, sy: 1.22 };
export const SHOCK: Face = { sx: 1.06, sy: 1.42 };
/** Pinpoint eyes. */
export const TINY: Face = { sx: 0.68, sy: 0.66 };
export const HEAVY: Face = { lidT: 0.5 };
/** A thin line; a closed lid would leave no eye on the dark glass. */
export const SHUT: Face = { sx: 1.06, sy: 0.16 };
export const SQUEEZED: Face = { sx: 1.05, sy: 0.34, lidB: 0.3 };
export const SAD: Face = { sy: 0.95, lidT: 0.3, lidA: 20 };
export const STERN: Face = { lidT: 0.32, lidA: -20 };
export const FLAT: Face = { sx: 1.04, lidT: 0.46, lidA: -4 };
