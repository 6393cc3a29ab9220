/**
 * NAME     hobbies: the week's clips of making, learning and quiet hours outdoors
 * PURPOSE  One part of the week's clips.
 * SCOPE    Exports hobbies.
 */
import type { Clip } from "../../../rig/types.ts";
import { learning } from "./learning.ts";
import { making } from "./making.ts";
import { outings } from "./outings.ts";

export const hobbies: readonly Clip[] = [...outings, ...making, ...learning];
