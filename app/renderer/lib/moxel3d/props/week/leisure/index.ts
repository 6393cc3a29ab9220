/**
 * NAME     leisure: what Moxel holds in free time, and what stands nearby
 * PURPOSE  One part of the week's prop set.
 * SCOPE    Exports LEISURE_PROPS.
 */
import type { PropSet } from "../../registry.ts";
import { bowlingPins, globe, pizzaBox, rollingBall, yarn } from "./indoors.ts";
import { gardenMound, hammock, picnicBlanket, soapJar } from "./outdoors.ts";
import {
  filmGlasses,
  heldBall,
  knitting,
  knittingNeedle,
  soapWand,
  trowel,
  yoyo,
} from "./pastimes.ts";
import { juiceBox, pizzaSlice, popcornBucket, sandwich, teacup, teapot } from "./snacks.ts";

/**
 * The check against PropSet keeps the exact keys, which a type annotation would widen. Clips name
 * these ids as plain strings, so a renamed id must be changed there too. The bowling ball appears
 * twice on purpose: as a kind while the hand holds it and as an item once it rolls, and the clip
 * passes from one to the other.
 */
export const LEISURE_PROPS = {
  kinds: {
    "wk3-pizza-slice": pizzaSlice,
    "wk3-popcorn-bucket": popcornBucket,
    "wk3-film-glasses": filmGlasses,
    "wk3-yoyo": yoyo,
    "wk3-soap-wand": soapWand,
    "wk3-trowel": trowel,
    "wk3-sandwich": sandwich,
    "wk3-juice-box": juiceBox,
    "wk3-teapot": teapot,
    "wk3-teacup": teacup,
    "wk3-knitting": knitting,
    "wk3-knitting-needle": knittingNeedle,
    "wk3-held-ball": heldBall,
  },
  items: {
    "wk3-globe": globe,
    "wk3-pizza-box": pizzaBox,
    "wk3-soap-jar": soapJar,
    "wk3-bowling-ball": rollingBall,
    "wk3-bowling-pins": bowlingPins,
    "wk3-garden-mound": gardenMound,
    "wk3-picnic-blanket": picnicBlanket,
    "wk3-hammock": hammock,
    "wk3-yarn": yarn,
  },
} satisfies PropSet;
