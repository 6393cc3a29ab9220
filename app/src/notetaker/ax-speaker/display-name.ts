/**
 * NAME     display-name: tells a participant's name from the other texts of a call window
 * PURPOSE  A button's label or a sentence must never become a speaker.
 * SCOPE    teamsName, isTileState and isNameOf; pure
 */
import { singleSpaced } from "#main/shared/patterns.ts";

const MAX_WORDS = 6;
const PART_WORDS = 3;
/** "(Guest)", "[External]" */
const TAG_RE = /\([^)]*\)|\[[^\]]*\]/g;
/** An abbreviation such as "Dr." is no sentence. */
const SENTENCE_MARK = /[?!;:…"“”]|\p{L}{4,}\./u;
const TILE_STATE = new RegExp(
  "^(?:(?:un)?muted|speaking|(?:video|camera|microphone)(?: is)? (?:on|off)|no video|(?:hand )?raised(?: hand)?|presenting" +
    "|sharing(?: screen)?|pinned|spotlighted|(?:co-)?organi[sz]er|presenter|attendee|guest|external|unverified|on hold" +
    "|in the lobby|(?:has )?context menu.*)$",
  "i",
);
const NOT_NAME_WORDS = new Set(
  "is are was has have joined left the this that you your to for with no nobody everyone speaking muted others people participants more meeting call".split(
    " ",
  ),
);

/** Returns the name without its tags; null if the text does not read as one. */
export function teamsName(text: string): string | null {
  const name = singleSpaced(text.replace(TAG_RE, " "));
  // A transcript writes the user's own words under "Me", and a guest can take any name.
  return nameShaped(name) && !/^me$/i.test(name) ? name : null;
}

function nameShaped(name: string): boolean {
  const parts = name.split(",").map((part) => part.trim());
  const [, first = ""] = parts;
  if (!/\p{L}/u.test(name) || SENTENCE_MARK.test(name) || parts.length > 2) return false;
  // "Last, First", as a company's directory writes it
  if (parts.length === 2 && (isTileState(first) || !parts.every((part) => isNameOf(part))))
    return false;
  return isNameOf(name, MAX_WORDS);
}

export function isTileState(text: string): boolean {
  return TILE_STATE.test(text);
}

export function isNameOf(text: string, maxWords = PART_WORDS): boolean {
  const words = text.toLowerCase().split(" ");
  return text !== "" && words.length <= maxWords && !words.some((word) => NOT_NAME_WORDS.has(word));
}
