/**
 * NAME     tables: sizes and times that the week's clips share with its props
 * PURPOSE  Feet meet pedals and decks, and what moves by itself keeps the clip's time.
 * SCOPE    Data only. Lengths are rig units, times seconds of the clip.
 */
import { deepFreeze } from "../../../common/deep-freeze.ts";

/** `h` is how high the character stands on a ride, `wheel` the radius of its wheels. */
export const BIKE = deepFreeze({
  h: 0.11,
  wheel: 0.205,
  /** Half the way that a pedal travels up and down, and along the bike. */
  R: 0.06,
  RZ: 0.07,
  /** The middle of the L and the R pedal's way along the bike. */
  zl: 0.0135,
  zr: 0.0135,
});
export const SCOOTER = deepFreeze({ h: 0.115, wheel: 0.11 });
export const CAR = deepFreeze({ h: 0.03, wheel: 0.13 });
/** One turn of its wheels rolls 0.3 units. */
export const SKATE = deepFreeze({ h: 0.1, wheel: 0.0477 });

/** When the loop of a clip starts, and how long it lasts. */
export const JACKS = deepFreeze({ c0: 0.8, len: 4.8 });
export const CAMP = deepFreeze({ c0: 0.95, len: 12 });

/** When the runner's cup is thrown to Moxel, caught, thrown away and gone. */
export const CUP = deepFreeze({ from: 1.5, caught: 2.5, thrown: 4.08, gone: 5 });
