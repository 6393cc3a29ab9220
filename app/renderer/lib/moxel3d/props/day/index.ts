/**
 * NAME     day: what Moxel holds through the day, and what stands nearby
 * PURPOSE  The props and items of the day's clips.
 * SCOPE    Exports Moxel3DPropsDay.
 */
import type { PropSet } from "../registry.ts";
import { alarmClock } from "./alarm-clock.ts";
import { book, clipboard, laptop, pencil, phone } from "./desk.ts";
import { sproutPot, wateringCan } from "./garden.ts";
import { mug, pan, spatula } from "./kitchen.ts";
import { padHalf, tvRemote, tvSet } from "./living-room.ts";
import { skipRopeHalf } from "./rope.ts";
import { scope, shootingStar, tripod } from "./stargazing.ts";
import { chopsticks, noodleBowl } from "./supper.ts";

/**
 * The freeze is shallow: it fixes the `kinds` and `items` slots, while the two maps inside stay
 * open to change. An entry must sit in the map that fits its type, since a prop kind gives a mount
 * and points and an item gives params and a box. `padHalf` runs twice as this module loads and
 * yields two separate kinds, but no meshes exist until `build` is called with a kit.
 */
export const Moxel3DPropsDay: PropSet = Object.freeze({
  kinds: {
    "coffee-mug": mug,
    "cooking-pan": pan,
    "cooking-spatula": spatula,
    "reading-book": book,
    "sketching-clipboard": clipboard,
    "sketching-pencil": pencil,
    "typing-laptop": laptop,
    "call-phone": phone,
    "day-skip-rope-half": skipRopeHalf,
    "day-watering-can": wateringCan,
    "day-noodle-bowl": noodleBowl,
    "day-chopsticks": chopsticks,
    "day-tv-remote": tvRemote,
    "day-gamepad-stick-half": padHalf("stick"),
    "day-gamepad-button-half": padHalf("buttons"),
    "day-stargaze-scope": scope,
  },
  items: {
    "waking-alarm-clock": alarmClock,
    "day-sprout-pot": sproutPot,
    "day-tv-set": tvSet,
    "day-stargaze-tripod": tripod,
    "day-shooting-star": shootingStar,
  },
});
