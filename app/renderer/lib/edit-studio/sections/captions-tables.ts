/**
 * NAME     captions-tables: the Captions page's choices, and why some are held
 */
import { choices } from "./helpers.ts";

/**
 * The brand kit's menu takes its order from here and leaves "none" out. The Captions gallery takes
 * its order from the caption styles and only looks up names, so a style missing here shows its
 * bare id.
 */
export const LOOK_LABELS: ReadonlyMap<string, string> = new Map([
  ["clean", "Clean"],
  ["bold-highlight", "Bold highlight"],
  ["boxed", "Boxed"],
  ["subtitle", "Subtitle"],
  ["bold-pop", "Bold pop"],
  ["karaoke", "Karaoke"],
  ["minimal", "Minimal"],
  ["podcast", "Podcast"],
  ["news", "News"],
  ["neon", "Neon"],
  ["outline", "Outline"],
  ["classic-yellow", "Classic yellow"],
  ["headline", "Headline"],
  ["word-box", "Word box"],
  ["bounce", "Bounce"],
  ["rise", "Rise"],
  ["soft-fade", "Soft fade"],
  ["type-on", "Typed on"],
  ["stacked", "Stacked"],
  ["none", "No captions"],
]);

/**
 * Reasons begin in lower case and have no full stop, because they can follow other words: the
 * glossary row writes "Not used yet: " in front of one.
 */
export const WHY = Object.freeze({
  moves: "words move one by one only in a Final Cut edit",
  oneColour: "that look keeps each caption one colour",
  allLit: "that look already lights every word in turn",
  translated: "only captions in the spoken language get them",
  unseen: "held until one of your projects shows this setting",
  noTitle: "Final Cut’s Subtitle title isn’t on this Mac",
  noLook: "your captioner couldn’t find that look on this Mac",
  plain: "your captioner uses Ottervale’s own titles for now",
  finalCutOnly: "only a Final Cut edit takes a caption title",
  off: "no captions on the picture",
  movesIn: "only a Final Cut edit moves captions in",
  glossary: "only proofreading, translating or a new script use it",
});

/**
 * Null stands for words that don't move and is never held. The other values are each checked by
 * `whyNoAnimation`, "highlight" by different rules from the rest.
 */
export const ANIMATIONS = choices([
  [null, "Still"],
  ["highlight", "Highlight"],
  ["fill", "Fill"],
  ["scale", "Grow"],
  ["fade", "Fade"],
]);
/**
 * Choosing "pack" also brings up the row for the look within the pack, and changes which check the
 * word animations must pass.
 */
export const TITLES = choices([
  [null, "Ottervale’s own"],
  ["finalcut", "Final Cut’s Subtitle"],
  ["pack", "My caption pack"],
]);

/**
 * Null means that the user changed nothing. `overridesOf` then leaves the field out and the look
 * decides.
 */
const OWN = [null, "The look’s own"] as const;
export const POSITIONS = choices([
  OWN,
  ["top", "Top"],
  ["middle", "Middle"],
  ["lower", "Lower"],
  ["bottom", "Bottom"],
]);
/**
 * False is a real choice here, distinct from null: it turns capitals off even for a look that has
 * them. Code that reads it must test for a boolean, not for truth.
 */
export const LETTERS = choices([OWN, [true, "Capitals"], [false, "As spoken"]]);
/**
 * "none" and null differ: "none" takes the look's motion away, null keeps it. The same holds for
 * shadows and glows.
 */
export const MOTIONS = choices([
  OWN,
  ["pop", "Pop"],
  ["bounce", "Bounce"],
  ["rise", "Rise"],
  ["fade", "Fade"],
  ["none", "Still"],
]);
/**
 * With eight digits the last two are the opacity: B3 is 179 of 255, about 70 per cent, and 99 is
 * 153 of 255, or 60 per cent.
 */
export const SHADOWS = choices([
  OWN,
  ["none", "None"],
  ["#000000B3", "Soft black"],
  ["#000000", "Black"],
  ["#00000099", "Faint black"],
]);
export const GLOWS = choices([
  OWN,
  ["none", "None"],
  ["#7A00FF", "Violet"],
  ["#00F0FF", "Cyan"],
  ["#FF3B6B", "Pink"],
  ["#FFE600", "Yellow"],
  ["#FFFFFF", "White"],
]);
/**
 * Stored as `wordBox` but passed on as `hotBox` by `overridesOf`; a look that doesn't light words
 * holds the row.
 */
export const WORD_BOXES = choices([OWN, [true, "In a moving box"], [false, "In its colour"]]);
/**
 * The values are the numbers 1 and 2. `overridesOf` compares strictly, so the strings "1" and "2"
 * would be ignored.
 */
export const LINES = choices([OWN, [1, "One line"], [2, "Stacked"]]);
export const SCRIPTS = choices([
  [null, "As heard"],
  ["roman", "Roman letters"],
  ["native", "Its own script"],
]);
export const AUDIENCES = choices([
  [null, "Everyone"],
  ["kids", "Children (slower)"],
]);
