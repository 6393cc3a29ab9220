/**
 * NAME     hobbies: what Moxel uses for fishing, painting, music and other hobbies
 * PURPOSE  One part of the week's prop set.
 * SCOPE    Exports hobbyProps.
 */
import type { PropSet } from "../../registry.ts";
import { chessTable } from "./chess.ts";
import { fishingRod, pond } from "./fishing.ts";
import { notebook, pen } from "./journal.ts";
import { chefHat, flask, mixingBowl, whisk } from "./kitchen.ts";
import { kite } from "./kite.ts";
import { treasureMap } from "./map.ts";
import { cymbal, drum, drumstick, guitar, microphone } from "./music.ts";
import { easel, paintbrush, palette } from "./painting.ts";
import { camera, flower } from "./photo.ts";

/**
 * Props are listed under ids that begin with wk2-. The kinds in the files here name a mount, hand
 * or head, and their points. The items give params and a box instead, and stand by themselves. A
 * prop that another file builds joins the set only when it has a row here. The satisfies check
 * holds the table to PropSet, yet keeps the exact ids in its type.
 */
export const hobbyProps = {
  kinds: {
    "wk2-fishing-rod": fishingRod,
    "wk2-kite": kite,
    "wk2-camera": camera,
    "wk2-paintbrush": paintbrush,
    "wk2-palette": palette,
    "wk2-guitar": guitar,
    "wk2-drumstick": drumstick,
    "wk2-microphone": microphone,
    "wk2-chef-hat": chefHat,
    "wk2-mixing-bowl": mixingBowl,
    "wk2-whisk": whisk,
    "wk2-flask": flask,
    "wk2-notebook": notebook,
    "wk2-pen": pen,
    "wk2-map": treasureMap,
  },
  items: {
    "wk2-pond": pond,
    "wk2-flower": flower,
    "wk2-easel": easel,
    "wk2-drum": drum,
    "wk2-cymbal": cymbal,
    "wk2-chess-table": chessTable,
  },
} satisfies PropSet;
