/**
 * NAME     plan-words: the engine's notes on a plan, as the rows of its card say them
 * PURPOSE  The user reads what happens to the edit, never how the engine words or counts it.
 */
import { isRecord } from "#main/shared/values.ts";
import { askText, capitalised, cleanName, curl, listed, shortened } from "./text.ts";

/**
 * Maps a ratio in the engine's frame note to a plain word. frameWords has a general phrase for a
 * ratio that isn't listed.
 */
const SHAPES: ReadonlyMap<string, string> = new Map([
  ["16:9", "widescreen"],
  ["9:16", "vertical"],
  ["1:1", "square"],
  ["4:5", "portrait"],
]);

/**
 * Looks for two markers in one note and words each half separately, framing first. Empty input
 * gives null, which makes planCard drop the phrase; a note with neither marker still gets the
 * general sentence.
 */
export function soundWords(text: unknown): string | null {
  const note = cleanName(text, 1200);
  if (!note) return null;
  const words = [
    note.includes("Frame:") ? frameWords(note) : "",
    note.includes("Sound:") ? voiceWords(note) : "",
  ].filter(Boolean);
  return words.join(". ") || "Your sound engineer looks after your voice";
}

function frameWords(note: string): string {
  // When the pattern finds nothing, ratio becomes an empty string, which has no entry in SHAPES,
  // so the general phrase is used. “(the 9:16 frame asked for)” gives “vertical”.
  const [, ratio = ""] = /\(the (\d{1,2}:\d{1,2}) frame asked for\)/.exec(note) ?? [];
  const shape = SHAPES.get(ratio) ?? "the shape you asked for";
  // Checked first, since a picture fitted whole is not reframed: none of the phrases below may be
  // added to it.
  if (note.includes("The whole picture is fitted in, with black bars")) {
    return `Fitted whole into ${shape}, with black bars`;
  }
  // A vertical note that says the picture follows the user and some scenes fill the frame becomes
  // “Reframed to vertical, following you, some scenes filled”.
  return [
    `Reframed to ${shape}`,
    note.includes("The picture follows you") && "following you",
    note.includes("Some scenes are fitted whole") && "some scenes fitted whole",
    note.includes("Some scenes fill the frame") && "some scenes filled",
  ]
    .filter(Boolean)
    .join(", ");
}

/**
 * Says where the voice comes from, its level and whether it was cleaned. Without the
 * recorded-level phrase, the level is given as steady.
 */
function voiceWords(note: string): string {
  const isSeparate = note.includes("separate recording is the voice");
  const voice = isSeparate ? "Your voice from the separate recording" : "Your voice";
  const level = note.includes("at its recorded level")
    ? "kept at its recorded level"
    : "set to a steady level";
  // One of the three filter names is enough. Loudness counts only when an opening bracket follows
  // it, so the bare word does not.
  const isCleaned = /Noise Removal|Hum Removal|Loudness \(/.test(note);
  return `${voice}, ${level}${isCleaned ? ", with background noise and any hum cleaned up" : ""}`;
}

/**
 * Has no end anchor. musicWords reuses its source with a lookahead for the closing quote, so only
 * an extension at the end of a quoted name is removed.
 */
const SOUND_FILE = /\.(?:mp3|m4a|wav|aiff?|aac|caf|flac)/i;

/** Never says a tempo. */
export function musicWords(text: unknown): string | null {
  const note = cleanName(text, 600);
  if (!note) return null;
  // The tempo is matched but not captured, which keeps it out of the result. “Music: a 92 BPM bed
  // of soft piano, ducked under the voice (quiet).” becomes “A music bed of soft piano under your
  // voice (quiet)”.
  const bed = /^Music: an? [\d.]+ BPM bed of (.+), ducked under the voice \(([^()]*)\)\.?$/.exec(
    note,
  );
  if (bed) return `A music bed of ${bed[1]} under your voice (${bed[2]})`;
  const song = /^Music: “(.+)”, ducked under the voice \(([^()]*)\)\.?$/.exec(note);
  if (song) {
    return `Your music “${(song[1] ?? "").replace(/\.[a-z\d]{1,5}$/i, "")}” under your voice (${song[2]})`;
  }
  // Handles notes that fit neither pattern. Spaces are collapsed after the removals, because
  // taking out a tempo leaves a gap. If nothing remains, the result is null and the phrase is
  // dropped.
  const plain = note
    .replace(/^Music:/, "")
    .replace(/[\d.]+ BPM/gi, "")
    .replace(new RegExp(`${SOUND_FILE.source}(?=”)`, "gi"), "")
    .replace(/\.$/, "")
    .replace(/\s+/g, " ")
    .trim();
  return capitalised(plain) || null;
}

/** How the engine says that a touch-up stayed out of the edit. */
export const HELD_SKIN = "Skin: held until Final Cut checks it once";

export interface SkinOptions {
  /** Final Cut's check is not offered in this version. */
  checkOff?: boolean;
  pc?: boolean;
}

/**
 * The opening of the note decides: no touch-up, then held, then a touch-up that is in the edit.
 * The two early returns keep a note about an absent touch-up from reaching the last wording, which
 * promises one.
 */
export function skinWords(text: unknown, { checkOff, pc }: SkinOptions = {}): string | null {
  const note = cleanName(text, 900);
  if (!note) return null;
  if (note.startsWith("Skin: no touch-up")) return "No skin touch-up this time";
  if (note.startsWith(HELD_SKIN)) {
    return checkOff
      ? `Skin: held in this version. Nothing from your recording leaves this ${pc ? "PC" : "Mac"}`
      : `${HELD_SKIN}, on a sample clip. Nothing from your recording leaves this Mac`;
  }
  // The strength must stand before “touch-up” in the same sentence, since the gap between them may
  // not hold a full stop. Without a match, no strength is named.
  const [, strength = ""] =
    /\b(light|natural|medium|strong|subtle|soft|gentle)\b[^.]*touch-up/i.exec(note) ?? [];
  const named = strength ? `${strength.toLowerCase()} ` : "";
  // Each piece brings its own comma, semicolon or full stop, so they are joined with nothing
  // between them.
  return [
    `A ${named}skin touch-up you can change or switch off`,
    note.includes("eyes, brows and lips") && ", with eyes, brows and lips kept sharp",
    note.includes("no face is found") && "; none if there’s no face",
    note.includes("scratch project") &&
      ". Steps Final Cut hasn’t confirmed yet go in a separate project, not your edit",
  ]
    .filter(Boolean)
    .join("");
}

/**
 * Joins the reference style and the grade, either of which may be absent. Unlike soundWords, it
 * has no general sentence: a note with neither part gives null.
 */
export function colourWords(text: unknown): string | null {
  const note = cleanName(text, 1200);
  if (!note) return null;
  const pieces = [styleWords(note), gradeWords(note)].filter(Boolean);
  return pieces.length > 0 ? curl(pieces.join(". ")) : null;
}

function styleWords(note: string): string | null {
  // The list ends at a full stop followed by a space or the end of the note, so the point in “2.5”
  // doesn't cut it short.
  const [, items] =
    /Style from your reference \([^)]*style only\): (.*?)(?:\.(?= |$)|$)/.exec(note) ?? [];
  if (items === undefined) return null;
  // Measurements become plain phrases: “a shot every 2.5 s, -14 LUFS” turns into its pace as
  // punch-ins and its voice level. If every item is filtered out, only the general style phrase is
  // left.
  const taken = items
    .split(", ")
    .filter((item) => item && item !== "nothing more could be read")
    .map((item) => {
      if (item.startsWith("a shot every")) return "its pace as punch-ins";
      if (item.includes("LUFS")) return "its voice level";
      return item.startsWith("its colour") ? "its colour" : item;
    });
  const style = "In the style of your video to match";
  return taken.length > 0 ? `${style}: ${listed(taken)}` : style;
}

function gradeWords(note: string): string | null {
  const [, colour] = /Colour: (.*)$/.exec(note) ?? [];
  if (colour === undefined) return null;
  // Tested before the look, so a colour that was left out isn't announced as applied. “Colour:
  // Teal was left out” gives “Leaves out Teal”.
  const [, leftOut] = /^(.+?) was left out/.exec(colour) ?? [];
  if (leftOut) return `Leaves out ${leftOut}`;
  const [, look] = /^(.+?), (?:checked against|a LUT made)/.exec(colour) ?? [];
  return look
    ? `${capitalised(look)}, as a look you can switch off`
    : "A colour grade you can switch off";
}

export function brollWords(text: unknown): string | null {
  const note = cleanName(text, 600);
  if (!note) return null;
  if (note.startsWith("B-roll: none")) return "No B-roll this time";
  // “B-roll: 1,204 clips from Holiday looked at” gives “Holiday”. The count is matched but not
  // kept, and a note in another form falls back to the user's own footage.
  const [, place = "your own footage"] =
    /^B-roll: [\d,]+ clips? from (.+?) looked at/.exec(note) ?? [];
  return [
    `Cutaways from ${place}`,
    note.includes("with you small in the top corner") &&
      ", with you small in the top corner over each",
    note.includes("more are left out") && "; not every clip there is looked at",
    "; you see them first, and only those you accept go in",
  ]
    .filter(Boolean)
    .join("");
}

/**
 * Blank names go before the limit is applied, so they don't use up places. Anything but an array
 * counts as an empty list.
 */
const cleaned = (names: unknown, max: number): string[] =>
  (Array.isArray(names) ? names : [])
    .map((name) => cleanName(name, 40))
    .filter(Boolean)
    .slice(0, max);

/** Final Cut's own features. */
export function nativeText(names: unknown): string | null {
  const list = cleaned(names, 8);
  if (list.length === 0) return null;
  return `In Final Cut on your Mac, then: ${listed(list)}, by keyboard steps you approve one at a time; not in the price.`;
}

export function premiereOwnText(names: unknown): string | null {
  const list = cleaned(names, 5);
  return list.length > 0 ? `its own ${listed(list)} (if its menus show it)` : null;
}

// ---- What the edit can't do

/** The engine's reason for a change that would cut something of the user's. */
const LOCKED = /\b(?:user(?:'s|’s)? (?:change|edit|lock)|locked)\b/i;
/**
 * Returned as it stands, so the caller's length limit doesn't apply to it.
 */
export const LOCKED_WHY = "it would cut something you changed";
/** Words that mean nothing to the user. */
const MACHINERY =
  /\b(?:json|schema|undefined|null|engine|token|payload|need|fcpxml|xmeml|code \d+)\b|[_{}[\]]/i;
/**
 * Matches the engine's own numbering, such as “ (sentences 3-5)”, together with the space before
 * it.
 */
const ENGINE_COUNT = /\s*\((?:sentence|word|shot|cut|clip)s? \d+(?:[-–]\d+)?\)/gi;

/** A reason in plain words, or "" when it has none. */
export function reasonWords(why: unknown, max: number): string {
  // The lock test comes before the machinery test, so a locked change keeps its explanation even
  // when the engine words it technically.
  const reason = cleanName(why, 400).replace(ENGINE_COUNT, "");
  if (LOCKED.test(reason)) return LOCKED_WHY;
  // One technical word or symbol drops the whole reason, not just that word. “clip_id is
  // undefined” gives an empty string, and blockedWords then shows the request without brackets.
  if (!reason || MACHINERY.test(reason)) return "";
  return curl(shortened(reason.replace(/\.$/, ""), max));
}

/** One item for each thing asked for. */
export function blockedWords(list: unknown, whyMax: number): string[] {
  const items = (Array.isArray(list) ? list : []).filter(isRecord).flatMap(({ ask, why }) => {
    // The count is replaced by a space, so the words on either side of it don't run together.
    const said = askText(cleanName(ask, 400).replace(ENGINE_COUNT, " "));
    const reason = reasonWords(why, whyMax);
    // A reason alone is not shown: an entry whose request comes out empty is skipped.
    if (!said) return [];
    return [reason ? `${said} (${reason})` : said];
  });
  // Removes repeats after wording, keeping the first position. The same request with two different
  // reasons still shows twice.
  return [...new Set(items)];
}
