/**
 * NAME     option-sets: the values that each option of an edit takes
 * PURPOSE  The words, the Edit Studio's pages and the stored specs share one list for each option.
 */
import { MUSIC_MOODS } from "#page/lib/video-lane/music-moods.ts";

export const SCREEN_TEXT_KINDS = ["headline", "overlay", "lower-third"] as const;
export type ScreenTextKind = (typeof SCREEN_TEXT_KINDS)[number];

export const OPTION_SETS = {
  aspects: ["source", "16:9", "9:16", "1:1", "4:5"],
  layouts: ["fill", "fit", "fit-blur", "split", "screen", "gameplay"],
  clarity: ["off", "light", "medium", "heavy"],
  captionLooks: [
    "clean",
    "bold-highlight",
    "boxed",
    "subtitle",
    "bold-pop",
    "karaoke",
    "minimal",
    "podcast",
    "news",
    "neon",
    "outline",
    "classic-yellow",
    "headline",
    "word-box",
    "bounce",
    "rise",
    "soft-fade",
    "type-on",
    "stacked",
    "none",
  ],
  captionTitles: ["finalcut", "pack"],
  animations: ["highlight", "fill", "scale", "fade"],
  scripts: ["roman", "native"],
  captionPositions: ["top", "middle", "lower", "bottom"],
  captionMotions: ["pop", "bounce", "rise", "fade"],
  textKinds: SCREEN_TEXT_KINDS,
  zooms: ["off", "punch", "ease"],
  levels: [
    "youtube",
    "instagram",
    "social",
    "podcast",
    "streaming",
    "broadcast",
    "broadcast-us",
    "off",
  ],
  soundEffects: ["off", "punch-ins", "titles", "both"],
  musicFrom: ["loops", "file"],
  musicUnder: ["low", "up"],
  moods: MUSIC_MOODS,
  grades: ["correct", "warm", "cool", "reference", "lut"],
  looks: ["soft-print", "warm-sun", "cool-dusk", "faded-matte", "teal-amber", "steel"],
  retouch: ["subtle", "natural", "stronger"],
  broll: ["event", "folders"],
  brollLayouts: ["full", "pip", "split"],
  references: ["style", "colour"],
  native: [
    "fcp.generate-captions",
    "fcp.enhance-audio",
    "fcp.auto-mask",
    "fcp.magnetic-mask",
    "fcp.enhance-light-and-color",
    "fcp.detect-edits",
    "fcp.match-color",
    "fcp.smart-conform",
  ],
} as const satisfies Record<string, readonly string[]>;
