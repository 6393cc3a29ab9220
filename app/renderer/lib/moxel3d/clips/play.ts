/**
 * NAME     play: bouncy moves, and plays with things
 * PURPOSE  Big, readable action for a spare minute.
 * SCOPE    Joins the two halves of the family.
 */
import { family, MOVING } from "./keying.ts";
import { PLAY_MOVES } from "./play-moves.ts";
import { PLAY_THINGS } from "./play-things.ts";

export const play = family("play", MOVING, { ...PLAY_MOVES, ...PLAY_THINGS });
