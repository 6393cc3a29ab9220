/**
 * NAME     story-or-edit: what a request about videos asks for
 * PURPOSE  A pile of clips becomes a film or is sorted; one recording is edited. Only an unclear
 *          folder leads to a question.
 * NOTES    Never takes or returns a path. The source is what the user confirmed.
 */
import { isRecord } from "#main/shared/values.ts";

export const QUESTION = "A film from these clips, or edit this one recording?";

export type StoryMode = "story" | "organise" | "edit" | "teach" | "chat" | "ask";
/**
 * `question` is set only when the mode is "ask".
 */
export interface StoryVerdict {
  mode: StoryMode;
  why: string;
  question?: string;
}

const SORTED_THINGS =
  "clips|videos|footage|recordings|shots|files|card|folder|library|event|them|these|those";

/** The words ask to sort clips. */
export const ORGANISE_RE = new RegExp(
  String.raw`\b(?:organise|organize|sort|sort out|tidy|tidy up|categorise|categorize)\b[^.?!]{0,40}?\b(?:${SORTED_THINGS})\b` +
    String.raw`|\bclean up (?:(?:my|these|those|all the|all my|the|all) )?(?:clips|footage|card|folder)\b|\bjust sort\b`,
);

/** The words ask for a film. */
export const FILM_RE = new RegExp(
  [
    String.raw`\b(?:films?|movies?|story|stories|montages?|recap)\b`,
    String.raw`\btrip (?:video|film|movie|edit)\b|\btravel (?:video|film)\b`,
    String.raw`\bhighlights? (?:film|video|reel) (?:of|from) (?:my|our|the|these|those|all)\b`,
    String.raw`\bdo something with (?:all )?(?:these|those|my|the) (?:videos|clips)\b`,
    String.raw`\bturn (?:these|those|them|my|all|the) (?:[a-z]+ )?(?:videos|clips|footage) into\b`,
  ].join("|"),
);

const ONE_RECORDING =
  /\b(?:this|that|the|my) (?:talk|interview|podcast|recording|video|webinar|lecture|episode|presentation|keynote)\b/;
/**
 * Taken out before the film words are tried, so that "cut this for my instagram story" does not
 * ask for a film. The global flag suits replace; with test, the pattern would remember its
 * position between calls.
 */
const SOCIAL_STORY =
  /\b(?:instagram|insta|ig|facebook|fb|snapchat|whatsapp|youtube|tiktok) (?:story|stories)\b/g;
/**
 * The lookahead stops at the first question mark. "Can you edit videos?" matches, but "can you
 * edit my video?" does not, since it speaks of the user's own material.
 */
const CAPABILITY =
  /^(?:can|could|do|does|will|would) (?:you|moxel|ottervale)\b(?![^?]*\b(?:this|these|those|my|our|it|them)\b)/;
const ABOUT_FILMS = /\?$|\b(?:films?|movies?|videos|clips)\b/;
const OWN = /\b(?:this|these|those|my|our)\b/;
const HOW =
  /^(?:how|what|why|where|which|when|who|is|are|should)\b|\b(?:how (?:do|can|would|should|to) (?:i|we|you)|show me how|teach me|tell me how|explain)\b/;
/**
 * Typed as a set of unknown so that an unchecked `kind` can be looked up directly.
 */
const PILES: ReadonlySet<unknown> = new Set(["folder", "card", "files", "fcp-event"]);

/** What the words alone ask for. Words that sort win over words that make a film. */
export function wordsMode(given: unknown): "film" | "organise" | null {
  const text = (typeof given === "string" ? given : "")
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/\s+/g, " ")
    .trim()
    .replace(SOCIAL_STORY, " ");
  // Sorting is tried first, so "sort my clips into a movie" gives "organise".
  if (ORGANISE_RE.test(text)) return "organise";
  if (!FILM_RE.test(text)) return null;
  // The film phrase is blanked first so that its own words cannot count as a single recording:
  // "turn my interview videos into one piece" stays a film, while "a recap of my podcast" gives
  // null.
  return ONE_RECORDING.test(text.replace(FILM_RE, " ")) ? null : "film";
}

export function storyOrEdit(request: unknown): StoryVerdict {
  const { text: given, source, videoEnabled, howTo } = isRecord(request) ? request : {};
  const text = (typeof given === "string" ? given : "").toLowerCase().trim();
  if (videoEnabled === false) return { mode: "teach", why: "video-off" };
  // OWN looks at the whole text, also past the question mark, so "can you make films? these are
  // from my trip" is handled as a request and not as chat.
  if (CAPABILITY.test(text) && ABOUT_FILMS.test(text) && !OWN.test(text)) {
    return { mode: "chat", why: "capability" };
  }
  // A boolean `howTo` from the caller overrides the pattern both ways; the words decide only
  // without one.
  if (typeof howTo === "boolean" ? howTo : HOW.test(text)) return { mode: "teach", why: "how-to" };

  const { kind, videos, long_recording } = isRecord(source) ? source : {};
  const count = Number.isInteger(videos) ? Number(videos) : null;
  // An unknown count still makes a pile. A known count below two rules out only "files": a folder
  // with one video remains a pile.
  const isPile = PILES.has(kind) && (count === null || count >= 2 || kind !== "files");
  // This comes before the words are read, so a single recording is edited even when the user says
  // "film".
  if (kind === "recording" || (kind === "files" && count === 1)) {
    return { mode: "edit", why: "one-recording" };
  }
  const asked = wordsMode(given);
  // A long recording among the clips leads to the question even if the words ask for a film; only
  // a request to sort skips it.
  if (isPile && long_recording === true && asked !== "organise") {
    return { mode: "ask", why: "ambiguous-source", question: QUESTION };
  }
  const prefix = isPile ? "pile-" : "";
  if (asked === "organise") return { mode: "organise", why: `${prefix}sort-words` };
  if (asked === "film") return { mode: "story", why: `${prefix}film-words` };
  // Without telling words, a pile is asked about, and everything else, including a request with no
  // source, is an edit.
  return isPile
    ? { mode: "ask", why: "pile-no-words", question: QUESTION }
    : { mode: "edit", why: "default" };
}
