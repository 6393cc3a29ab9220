/**
 * NAME     video-request: reads what is asked of a video, clause by clause
 * PURPOSE  A word counts only as the object of what is to be done: "cut the joke", but not "cut it, no joke".
 * SCOPE    MOVIE_PART, readVideoRequest and changesMovie, for everything that decides what words about a video mean
 * NOTES    English only. What isn't positively known to be part of a movie is left to the next step of routing.
 */
import { anyOf, holds, opens, someWords, whole } from "./patterns.ts";

/** What every movie has, and what is said, heard or seen in one. */
export const MOVIE_PART = anyOf`music|songs?|soundtrack|voices?|sound|audio|speech(?:es)?|noise|echo|hiss|words?|sentences?|jokes?|anecdotes?
  |captions?|subtitles?|subs|titles?|fonts?|logo|watermark|credits|chapters?|typos?|emojis?
  |intro|outro|beginning|start|opening|ending|end|cuts?|zooms?|zooming|punch-ins|transitions?|fades?|dissolves?|effects?
  |pauses?|silences?|ums?|fillers?|coughs?|(?:bark|cough|laugh|sneez|breath|swear|clapp|humm|buzz|ring|click|shout|snor)ing|b-roll|cutaways?|picture|colou?rs?|grade|pacing|footage|faces?
  |clips?|shots?|scenes?|takes?|parts?|bits?|sections?|moments?|versions?|edit|video|film|movie`;

/** After "video" or "film", they name a text: "my film essay". */
export const TEXT_ABOUT_IT = anyOf`(?:slide|deck|note|script|essay|review|outline|proposal|pitch|poster|synopsis|budget|schedule|invitation|list)s?`;

export interface VideoClause {
  wish: "make" | "change" | "remove" | "keep";
  /** "the joke" of "cut the joke at the start" */
  object: string;
  /** "at the start" */
  place: string;
}

const VERBS: readonly (readonly [wish: VideoClause["wish"], said: RegExp])[] = [
  [
    "remove",
    opens`remove|delete|cut out|cut|take out|drop|lose|get rid of|leave out|crop out|mute|bleep(?: out)?|trim`,
  ],
  ["keep", opens`keep|bring back|restore|put back`],
  ["make", opens`add|insert|use|put|make`],
  [
    "change",
    opens`change|fix|correct|move|swap|replace|shorten|lengthen|tighten|turn (?:up|down)|turn|lower|raise|smooth|translate
      |darken|brighten|colou?r|warm up|cool down|speed up|slow down|fade`,
  ],
];
/** What they are said of can only be seen or heard in a movie. */
const ONLY_OF_MOVIES = opens`(?:zoom in on|blur|stabili[sz]e|steady|retouch) (?:the|my|his|her|their|our)`;
/** "Take the captions off" */
const APART = whole`take (${someWords(1, 8)})(?:off|out|away)(?: .+)?`;
const NEXT_CLAUSE = /(?:, | )(?:and then|and|but|then) (?=[a-z]+ (?:the|my|it|an?|some|all) )/;
const PLACE =
  /(?:^| )(?=(?:about|after|at|before|by|during|for|from|in|into|of|on|that|to|when|where|while|with|who) )/;

/** `words` are normalised, without what people say before a request. */
export function readVideoRequest(words: string): VideoClause[] {
  return words.split(NEXT_CLAUSE).flatMap((said) => {
    const clause = said.replace(APART, "take out $1").trim();
    const [wish, verb] = VERBS.find(([, verb]) => verb.test(clause)) ?? [];
    if (!wish || !verb) return [];
    const [object = "", ...place] = clause.replace(verb, "").trim().split(PLACE);
    return [{ wish, object, place: place.join(" ") }];
  });
}

/** "A bit louder", "vertical": how a part is to be. */
const LIKE = anyOf`shorter|longer|tighter|snappier|faster|slower|calmer|louder|quieter|clearer|brighter|darker|warmer|cooler|bigger
  |smaller|bolder|vertical|horizontal|square|black and white|yellow|(?:under |about )?(?:an?|one|two|three|\d+|thirty|sixty|ninety)
  (?:seconds?|minutes?)(?: long)?`;
const DEGREE = "(?: (?:a (?:bit|little|lot)|much|slightly|more|less|too|way|back|up|down|all))*";
const IS_PART = new RegExp(`(?:^| )${MOVIE_PART}${DEGREE}(?: (?:${LIKE}|[a-z]+er))?$`);
const IS_SHAPE = whole`(?:it|this|that)${DEGREE} ${LIKE}`;
const IN_PART = holds`(?:at|before|after|during|from|in|of) (?:the|my) ${someWords(0, 2)}${MOVIE_PART}`;
/** The editor's own selection, and what Moxel says: "make your answers shorter". */
const NOT_MEANT = holds`selected|your|yourself|playhead|timeline`;
const SELECTION = whole`(?:this|that|the|these) clips?`;

/** Whether a clause changes what the movie has, or adds to it. */
export function changesMovie(words: string): boolean {
  if (ONLY_OF_MOVIES.test(words)) return true;
  return readVideoRequest(words).some(({ object, place }) => {
    if (NOT_MEANT.test(`${object} ${place}`)) return false;
    if (place === "" && SELECTION.test(object)) return false;
    return [IS_PART, IS_SHAPE].some((is) => is.test(object)) || IN_PART.test(place);
  });
}
