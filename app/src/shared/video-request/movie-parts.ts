/**
 * NAME     movie-parts: whether a request changes a movie, told by what it speaks of
 * PURPOSE  A word counts only as the object of what is to be done: "cut the joke", but not "cut it, no joke".
 * SCOPE    MOVIE_PART, TEXT_ABOUT_IT and changesMovie
 * NOTES    English only. What isn't positively known to be part of a movie is left to the next step of routing.
 */
import { anyOf, holds, opens, someWords, whole } from "../patterns.ts";
import { readClauses } from "./clauses.ts";

/** What every movie has, and what is said, heard or seen in one. */
export const MOVIE_PART = anyOf`music|songs?|soundtrack|voices?|sound|audio|speech(?:es)?|noise|echo|hiss|hum|words?|sentences?|jokes?|anecdotes?
  |captions?|subtitles?|subs|titles?|fonts?|logo|watermark|credits|chapters?|typos?|emojis?
  |intro|outro|beginning|middle|start|opening|ending|end|stor(?:y|ies)|letters|cuts?|zooms?|zooming|punch ins|transitions?|fades?|dissolves?|effects?
  |pauses?|silences?|ums?|fillers?|coughs?|sneezes?|laughs?|laughter|applause|mistakes?|(?:bark|cough|laugh|sneez|breath|swear|clapp|humm|buzz|ring|click|shout|snor)ing|b roll|cutaways?|picture|colou?rs?|grade|pacing|footage|faces?
  |clips?|shots?|scenes?|takes?|parts?|bits?|sections?|moments?|versions?|edit|video|film|movie`;

/** After "video" or "film", they name a text: "my film essay". */
export const TEXT_ABOUT_IT = anyOf`(?:slide|deck|note|script|essay|review|outline|proposal|pitch|poster|synopsis|budget|schedule|invitation|list)s?`;

const VERB = opens`(?:and |but |then )?(?:add|insert|use|put back|put(?! on )|give|have|make|delete|cut out|cut|crop out|crop|mute|bleep(?: out)?|trim|bring back|bring|restore
  |change|fix|correct|move|swap|replace|shorten|lengthen|tighten|turn (?:up|down)|turn|lower|raise|smooth|translate|darken|brighten
  |colou?r|warm up|cool down|speed up|slow down|fade|spell|write|leave|keep)`;
/** What they are said of can only be seen or heard in a movie. */
const ONLY_OF_MOVIES = opens`(?:zoom in on|blur|stabili[sz]e|steady|retouch) (?:the|my|his|her|their|our)`;
const PLACE =
  /(?:^| )(?=(?:about|after|at|before|by|during|for|from|in|into|of|on|over|that|to|under|when|where|while|with|who) )/;

/** "A bit louder", "vertical": how a part is to be. */
const LIKE = anyOf`[a-z]+er|first|last|vertical|horizontal|square|black and white
  |(?:under |about )?[^ ]+ (?:seconds?|minutes?)(?: long)?`;
const DEGREE =
  "(?: (?:a (?:bit|little|lot)|much|slightly|more|less|too|way|back|up|down|all|in|out|off))*";
const IS_PART = new RegExp(`(?:^| )${MOVIE_PART}${DEGREE}$`);
const IS_SHAPE = whole`(?:it|this|that|everything|the whole thing)${DEGREE} ${LIKE}`;
const IN_PART = holds`(?:at|before|after|during|from|in|of) (?:the|my) ${someWords(0, 2)}${MOVIE_PART}`;
/** "Make the captions white". The editor shows clips in a size of its own. */
const MAKES_PART = opens`(?:make|put|move|have|keep|let|turn|bring) (?:all )?(?:the|my|his|her|their|our) ${someWords(0, 2)}
  (?:(?!clips? |shots? )${MOVIE_PART}${DEGREE} ${LIKE}|(?:captions?|subtitles?|subs|titles?|fonts?|logo|colou?rs?|music|voices?|zooms?|transitions?) ${someWords(0, 3)}[^ ]+$)`;
/** The editor's own selection, and what Moxel says: "make your answers shorter". */
const NOT_MEANT = holds`selected|compound|gap|your|yourself|playhead|timeline|(?:this|that|these) (?:clips?|effects?|transitions?)
  |(?:to|in|into|from|on) (?:the|my|an?|this) ${someWords(0, 1)}(?:librar(?:y|ies)|events?|folders?|files?|browser|computer|desktop|trash|playlist|attachments?|e ?mail)`;
const SELECTION = whole`the clips?`;
/** "Delete my video" and "turn off the sound" are for the computer, or for a call. */
const TAKES_ALL = whole`(?:delete|move|mute|lower|raise|turn (?:up|down)) (?:the|my|this|that) (?:[^ ]+ )?(?:video|film|movie|edit|sound|audio)`;
const ALL = whole`(?:[^ ]+ )?(?:video|film|movie|edit|sound|audio)`;

/** Whether a clause changes what the movie has, or adds to it. `words` are normalised. */
export function changesMovie(words: string): boolean {
  if (ONLY_OF_MOVIES.test(words)) return true;
  return readClauses(words).some(({ wish, lead, object: said }) => {
    if (lead !== "" || (wish === "ask" && !VERB.test(said))) return false;
    if (wish === "no" ? ALL.test(said) : TAKES_ALL.test(said)) return false;
    const [object = "", ...place] = said.replace(VERB, "").trim().split(PLACE);
    const where = place.join(" ");
    if (NOT_MEANT.test(`${object} ${where}`) || (where === "" && SELECTION.test(object)))
      return false;
    if (MAKES_PART.test(said) || IN_PART.test(where)) return true;
    return [IS_PART, IS_SHAPE].some((is) => is.test(object));
  });
}
