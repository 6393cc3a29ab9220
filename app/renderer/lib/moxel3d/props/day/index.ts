/**
 * NAME     day: what Moxel holds and has beside him through his day
 * PURPOSE  The props and items of the day's clips.
 * SCOPE    Exports Moxel3DPropsDay.
 */
import type { PropSet } from "../registry.ts";
import { alarmClock } from "./alarm-clock.ts";
import { book, clipboard, laptop, pencil, phone } from "./desk.ts";
import { mug, pan, spatula } from "./kitchen.ts";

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
  },
  items: { "waking-alarm-clock": alarmClock },
});
