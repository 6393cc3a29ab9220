/**
 * NAME     video-words: the words of recordings and their edits
 * PURPOSE  The English and the Hindi edit rules name recordings in the same words.
 * SCOPE    Word classes only; the rules are in video-edit.ts, story-ask.ts and hindi/edit.ts
 */
import { anyOf, holds, opens, someWords, wordSet } from "#main/shared/patterns.ts";
import { TEXT_ABOUT_IT } from "#main/shared/video-request/movie-parts.ts";

export const RECORDING = anyOf`(?:video|clip|recording|movie|film|vlog|podcast|episode|reel|screencast|webinar)s?
  |footage`;
export const SLIP = anyOf`um+s|uh+s|ahs|silences?|pauses|dead air|fillers?|filler words|stumbles|stutters|retakes
  |bad takes|(?:silent|quiet) (?:parts|bits)`;
export const OWN_PART = anyOf`captions|subtitles?|subs|b ?roll|jump cuts|lower thirds?|cutaways|voice ?over|outro`;

export const VIDEO_NOUN_RE = holds`${RECORDING}(?! (?:call|chat|game|file name|link|ticket|art|settings?)s?\b| ${TEXT_ABOUT_IT}\b)`;
export const VIDEO_WORD_RE = holds`${SLIP}|${OWN_PART}|intro|timeline|pacing|takes|scenes?|shots?|cuts|transitions
  |(?:\d+|a|one|two|five|ten|thirty|sixty) (?:seconds?|minutes?)|shorts|tiktok|youtube|audio`;
export const VIDEO_MANUAL_RE = holds`myself|by hand|manually|on my own|i'?ll (?:do|edit|cut|trim)|at the playhead
  |blade tool|razor|split (?:the|this) clip`;
export const NOT_VIDEO_RE = holds`(?:photo|picture|image|screenshot|essay|e ?mail|paragraph|sentence|document|doc|pdf
  |slide|presentation|spreadsheet|cell|column|row|table|chart|message|post|tweet|file|folder|window|tab|playlist
  |song|note|letter|article|page|event|contact|reminder|timer|alarm)s?|text|code|calendar`;
export const TEXT_HEADS =
  wordSet(`title titles caption text description name heading headline script transcript
  thumbnail wording bio summary comment`);

const PILE = anyOf`clips|videos|footage|recordings|rushes`;
export const PILE_RE = holds`${PILE}`;
export const VIDEO_ORGANISE_RE = opens`organi[sz]e|sort(?: out| through)?|group|categori[sz]e|arrange|catalogue|log`;
/** A list is sorted so, and no recordings are looked at. */
export const LIST_ORDER_RE = holds`by (?:date|day|name|title|size|length|duration|type|kind|views|likes|rating|popularity|newest|oldest)`;
export const STORY_SORT_RE = holds`(?:organi[sz]e|sort|group|categori[sz]e|arrange|catalogue) ${someWords(0, 5)}${PILE}`;
const FILM = anyOf`film|movie|video|story|montage|vlog|reel|documentary|trailer|recap`;
export const STORY_FILM_RE = holds`(?:make|create|build|cut|edit|put together|assemble) ${someWords(0, 4)}${FILM}
    (?: (?:${someWords(0, 4)}|(?:of|about) ${someWords(0, 8)})(?:from|out of|with|using|of)) ${someWords(0, 5)}${PILE}
  |(?:turn|make|edit|cut|combine|stitch|put|assemble) ${someWords(0, 5)}${PILE} ${someWords(0, 4)}
    (?:into|as) ${someWords(0, 3)}${FILM}`;
