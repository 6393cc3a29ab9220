/**
 * NAME     looks: the caption looks, where captions may sit, and how they move
 * PURPOSE  The Studio shows a look as the movie will carry it, before anything is made.
 * SCOPE    EditStudioLooks. The export's own tables of motions and margins are part of it.
 */
import { SAFE_AREA, VERTICAL_RATIO } from "#page/lib/render-engine/graphics/layout.ts";
import { MOTIONS as MOTION_KEYS } from "#page/lib/render-engine/graphics/timing.ts";
import { ANIMATIONS, MOTIONS } from "#page/lib/render-engine/spec/looks.ts";
import {
  CAPTION_STYLES,
  POSITIONS,
  resolveStyle,
  REVEALS,
  SPEAKER_COLOURS,
} from "./caption-styles.ts";
import { INSET } from "./look-preview.ts";

export const EditStudioLooks = Object.freeze({
  CAPTION_STYLES,
  resolveStyle,
  POSITIONS,
  ANIMATIONS,
  MOTIONS,
  REVEALS,
  SPEAKER_COLOURS,
  MOTION_KEYS,
  SAFE_AREA,
  INSET,
  VERTICAL_RATIO,
});
