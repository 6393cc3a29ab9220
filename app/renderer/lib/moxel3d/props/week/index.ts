/**
 * NAME     week: what Moxel holds and wears through the week, and what stands nearby
 * PURPOSE  The props and items of the week's clips.
 * SCOPE    Exports Moxel3DPropsWeek.
 */
import type { PropSet } from "../registry.ts";
import { campSite } from "./camp.ts";
import { campStick, dumbbell, trekPole } from "./held.ts";
import { hobbyProps } from "./hobbies/index.ts";
import { LEISURE_PROPS } from "./leisure/index.ts";
import { bike, skateboard } from "./rides.ts";
import { flyingCup, finishLine, runWind, trekPeaks, yogaMat } from "./scenes.ts";
import { balloon, convertible, scooter } from "./vehicles.ts";
import { bikeHelmet, jacksCounter, motoHelmet, scarf, sweatband, trekPack } from "./worn.ts";

/**
 * The spreads come last, so an id used twice would silently take the later entry: leisure over
 * hobbies, and both over the ids written here. The number in the prefix keeps the groups apart.
 * The freeze covers the outer object alone; kinds and items themselves can still be changed. What
 * is held or worn belongs in kinds, what stands in the scene in items, because the two are looked
 * up separately.
 */
export const Moxel3DPropsWeek: PropSet = Object.freeze({
  kinds: {
    "wk1-bike-helmet": bikeHelmet,
    "wk1-moto-helmet": motoHelmet,
    "wk1-drive-scarf": scarf,
    "wk1-sweatband": sweatband,
    "wk1-dumbbell": dumbbell,
    "wk1-jacks-counter": jacksCounter,
    "wk1-trek-pole": trekPole,
    "wk1-trek-pack": trekPack,
    "wk1-camp-stick": campStick,
    ...hobbyProps.kinds,
    ...LEISURE_PROPS.kinds,
  },
  items: {
    "wk1-bike": bike,
    "wk1-scooter": scooter,
    "wk1-convertible": convertible,
    "wk1-skateboard": skateboard,
    "wk1-balloon": balloon,
    "wk1-run-wind": runWind,
    "wk1-race-cup": flyingCup,
    "wk1-finish-line": finishLine,
    "wk1-yoga-mat": yogaMat,
    "wk1-trek-peaks": trekPeaks,
    "wk1-camp-site": campSite,
    ...hobbyProps.items,
    ...LEISURE_PROPS.items,
  },
});
