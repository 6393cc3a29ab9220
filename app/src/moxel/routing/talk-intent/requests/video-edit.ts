/**
 * NAME     video-edit: whether English words ask for an edit of a recording
 * PURPOSE  "Tighten this up" is an edit over a video editor and a rewrite over an email.
 * SCOPE    videoEdit, objectWords, over normalised text
 */
import { type AppId, notVideoApp, videoApp, watchingApp } from "../apps.ts";
import { bareAsk } from "#main/shared/said-words/openers.ts";
import {
  after,
  anyOf,
  holds,
  opens,
  past,
  someWords,
  whole,
  wordSet,
} from "#main/shared/patterns.ts";
import { howTo } from "../questions/how-to.ts";
import { LANGUAGE } from "../vocabulary.ts";
import { isRemark } from "./plain-order.ts";
import {
  LIST_ORDER_RE,
  NOT_VIDEO_RE,
  OWN_PART,
  PILE_RE,
  RECORDING,
  SLIP,
  STORY_FILM_RE,
  TEXT_HEADS,
  VIDEO_MANUAL_RE,
  VIDEO_NOUN_RE,
  VIDEO_ORGANISE_RE,
  VIDEO_WORD_RE,
} from "./video-words.ts";

const EDIT_VERB = anyOf`edit|re ?edit|trim|cut|recut|tighten|shorten|polish|colou?r (?:grade|correct)|grade
  |stabili[sz]e|splice|chop|condense|(?:clean|tidy|speed|slow)(?= (?:up|down)| ${someWords(1, 3)}(?:up|down)\b)`;
const RESHAPE_VERB = anyOf`crop|reframe|resize|split|fix|improve|enhance|brighten|merge|combine|stitch`;
const ADD_VERB = anyOf`add|put|insert|overlay|generate|create|burn(?: in)?|throw|give`;
const REMOVE_VERB = anyOf`remove|delete|cut(?: out)?|take out|take(?= ${someWords(1, 4)}(?:out|off)\b)
  |get rid of|strip(?: out)?|drop|lose|trim(?: out| off)?`;
const SHORT_FORM = anyOf`shorts?|reels?|tiktoks?|teaser|trailer|highlights?|highlight reel|clips|rough cut|montage`;

const VIDEO_VERB = anyOf`${REMOVE_VERB}|${EDIT_VERB}|${RESHAPE_VERB}|${ADD_VERB}|make|turn|convert|caption|subtitle`;
const VIDEO_VERB_RE = opens`${VIDEO_VERB}`;
const OBJECT_PARTICLES = wordSet("up down out off together");
const OBJECT_ENDS = wordSet(
  "to into in on for from of with and so by at as that's because but please",
);
const SHAPE_WORDS = wordSet(
  "shorter longer tighter faster slower snappier punchier vertical square better",
);
const MAX_OBJECT_WORDS = 5;
const RECORDING_HEADS = whole`${RECORDING}`;

const VIDEO_PILE_RE = opens`(?:go|look|sift) through ${someWords(0, 4)}(?:clips|footage|rushes)
  |(?:pick|find|choose) the best ${someWords(1, 4)}(?:clips|footage|rushes)
  |(?:stitch|put|cut|join) ${someWords(0, 4)}(?:clips|videos) together`;
const INTO_PIECES_RE = holds`into ${someWords(0, 2)}(?:pieces|parts|chapters|segments|${SHORT_FORM})`;
const VIDEO_SETUP_RE = opens`(?:i(?:'ve| have)?(?: just)? (?:recorded|shot|filmed|made|got|have)|here'?s|here is|this is
  |take) ${someWords(0, 4)}${RECORDING}(?: [^ ]+){0,6}?(?= (?:and|can|could|please|so|${VIDEO_VERB}) )`;
const VIDEO_DEICTIC_RE = holds`this|that|it|these|those|here`;

const VIDEO_EDIT_RE = opens`${EDIT_VERB}`;
const VIDEO_RESHAPE_RE = opens`${RESHAPE_VERB}`;
const VIDEO_CAPTION_RE = opens`(?:caption|subtitle) (?:this|that|it|the|my)|${ADD_VERB} ${someWords(0, 3)}(?:captions|subtitles)`;
const VIDEO_ADD_RE = opens`${ADD_VERB} (?!this |that )${someWords(0, 3)}(?:${OWN_PART}|music|soundtrack|transitions?
  |zooms|intro|sound effects|fade(?: in| out)?|title card|end screen)`;
const VIDEO_MAKE_RE = opens`(?:make|create|do) (?:me )?an? ${someWords(0, 2)}(?:film|movie|video) out of (?:it|them|this|these|those|my|the)
  |(?:make|create|pull|get|do) (?:me )?(?!this |that |the |my )${someWords(0, 2)}${SHORT_FORM}
    (?= (?:from|of|out of|for)\b|$)
  |(?:turn|make|convert|cut|split|chop) ${someWords(1, 4)}into ${someWords(0, 2)}${SHORT_FORM}`;
const VIDEO_REMOVE_RE = opens`${REMOVE_VERB} ${someWords(0, 3)}(?:${SLIP}|intro|outro|background noise|echo|bloopers
  |boring (?:parts|bits)|(?:first|last) (?:[^ ]+ )?(?:seconds?|minutes?))`;
const VIDEO_SHAPE_RE = opens`(?:make|turn|convert) ${someWords(1, 4)}(?:vertical|horizontal|square|portrait|landscape
  |widescreen|shorter|tighter|snappier|punchier|cinematic|more (?:engaging|dynamic)|9 (?:by )?16|16 (?:by )?9
  |(?:under )?\d+ (?:seconds|minutes?))`;
const VIDEO_REMOVE_BARE_RE = whole`${REMOVE_VERB} (?:all )?(?:(?:the|my) )?(?:long |awkward )?${SLIP}(?: and (?:the )?${SLIP})?(?: out)?`;
const VIDEO_ADD_BARE_RE = whole`${ADD_VERB} (?:some )?(?:${LANGUAGE} )?${OWN_PART}(?: in ${LANGUAGE})?`;

/** Over a page that plays it, "speed up the video" is about the playing. */
const PLAYING_RE = opens`(?:speed|slow) (?:(?:up|down) )?(?:the|this) (?:video|clip|film|movie)`;

export function videoEdit(text: string, app: AppId): boolean {
  if (watchingApp(app) && PLAYING_RE.test(bareAsk(text))) return false;
  return asksForEdit(bareAsk(text), app) && !howTo(text, app);
}

/** Up to five words of the object after a leading video verb. */
export function objectWords(text: string): string[] {
  const verb = VIDEO_VERB_RE.exec(text);
  if (!verb) return [];
  const words = after(verb).split(" ").filter(Boolean);
  const object: string[] = [];
  let at = 0;
  while (OBJECT_PARTICLES.has(words[at] ?? "")) at += 1;
  for (; object.length < MAX_OBJECT_WORDS; at += 1) {
    const word = words[at];
    if (!word || OBJECT_ENDS.has(word) || OBJECT_PARTICLES.has(word)) break;
    if (word === "a" && /^(?:bit|little|lot)$/.test(words[at + 1] ?? "")) break;
    if (!SHAPE_WORDS.has(word)) object.push(word);
  }
  return object;
}

function asksForEdit(words: string, app: AppId): boolean {
  const hasSetup = VIDEO_SETUP_RE.test(words);
  const ask = hasSetup ? bareAsk(past(VIDEO_SETUP_RE, words)) : words;
  if (isRemark(ask)) return false;
  if (VIDEO_ORGANISE_RE.test(ask) && LIST_ORDER_RE.test(ask)) return false;
  if (VIDEO_PILE_RE.test(ask) || (VIDEO_ORGANISE_RE.test(ask) && PILE_RE.test(words))) return true;
  if (STORY_FILM_RE.exec(ask)?.index === 0) return true;
  if (VIDEO_MANUAL_RE.test(words) && !INTO_PIECES_RE.test(words)) return false;

  const named = hasSetup || VIDEO_NOUN_RE.test(ask);
  if (!named && (NOT_VIDEO_RE.test(ask) || notVideoApp(app))) return false;
  const head = objectWords(ask).at(-1) ?? "";
  if (TEXT_HEADS.has(head)) return false;

  const inApp = videoApp(app);
  const pointing = VIDEO_DEICTIC_RE.test(ask);
  const videoWord = VIDEO_WORD_RE.test(ask);
  const meantInApp = inApp && (pointing || videoWord);
  if (VIDEO_EDIT_RE.test(ask) && (named || meantInApp || (pointing && videoWord))) return true;
  if (VIDEO_RESHAPE_RE.test(ask) && (RECORDING_HEADS.test(head) || meantInApp)) return true;
  const changesPart = [VIDEO_CAPTION_RE, VIDEO_ADD_RE, VIDEO_MAKE_RE, VIDEO_REMOVE_RE].some((re) =>
    re.test(ask),
  );
  if (changesPart && (named || pointing || inApp)) return true;
  if (VIDEO_REMOVE_BARE_RE.test(ask) || VIDEO_ADD_BARE_RE.test(ask)) return true;
  return VIDEO_SHAPE_RE.test(ask) && (named || inApp || (pointing && videoWord));
}
