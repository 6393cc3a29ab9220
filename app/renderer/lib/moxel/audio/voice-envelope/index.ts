/**
 * NAME     voice-envelope: measures Moxel's voice, and tells the pages that draw the character
 * PURPOSE  The face follows a spoken line although another page plays it.
 * SCOPE    The public exports of this folder, for pages. The main process imports messages.ts.
 */
import { decodeLine } from "./decode-line.ts";
import { channelsOf, levels, levelsStream } from "./levels.ts";
import { clockMsg, endMsg, envMsg, HOP_MS, isVoiceMsg, startMsg } from "./messages.ts";
import { analyse, env01, envAt, gaps, level01, nuclei, stresses, TUNING } from "./syllables.ts";
import { watchElement } from "./watch-element.ts";

export type { DecodedLine } from "./decode-line.ts";
export type { Analysis, Gap, Nucleus } from "./syllables.ts";

export const MoxelVoiceEnvelope = Object.freeze({
  HOP_MS,
  startMsg,
  clockMsg,
  envMsg,
  endMsg,
  isVoiceMsg,
  decodeLine,
  watchElement,
  channelsOf,
  levelsStream,
  levels,
  TUNING,
  level01,
  env01,
  envAt,
  nuclei,
  stresses,
  gaps,
  analyse,
});
