/**
 * NAME     recordings: how people name a recording, and another one than the edit that is open
 */
import { anyOf, holds, holdsAll, opens } from "#main/shared/patterns.ts";
import { TEXT_ABOUT_IT } from "#main/shared/video-request/movie-parts.ts";
import { withoutOpeners } from "../run-words/openers.ts";
import { NOT_EDIT_LEAD_RE, NOT_EDIT_RE, NOT_THE_MOVIE_RE, TIMELINE_OP_RE } from "./commands.ts";

const MEDIA = anyOf`videos?|footage|recordings?|films?|movies?|vlogs?|clips?`;
const FILMED = anyOf`interview|podcast|talk|lecture|webinar|screencast|wedding video|travel video`;

export const OWN_RECORDING_RE = holds`(?:my|our) (?:[^ ]+ )?(?:${MEDIA}|${FILMED})|${MEDIA} (?:i|we) (?:shot|filmed|recorded|made|took)`;
export const BARE_OWN_RE = holds`my video`;
/**
 * No free word is allowed before the noun: "the beach video" fits RECORDING_RE but not this.
 */
export const OWN_LOOSE_RE = holds`(?:this|the) (?:${MEDIA}|${FILMED})`;
export const RECORDING_RE = holds`(?:the|this|that|my|our|these|those|an?) (?:[^ ]+ )?(?:${MEDIA}|${FILMED})`;
export const LOOSE_RECORDING_RE = holds`${MEDIA}|${FILMED}|footage`;
/** "Make this shorter, it's for my talk": what is to be changed is something else. */
export const MENTIONED_RE = holdsAll`(?:about|(?:it's|it is|this is|need (?:it|this)) for) (?:the|this|that|my|our|these|those|an?) (?:[^ ]+ )?(?:${MEDIA}|${FILMED})`;
export const NOT_RECORDING_RE = holds`video (?:call|game|card|chat|conference|ad|settings)|(?:video|movie|film) (?:player|review)|music video on|film festival|clip ?art|clip ?board
  |paper ?clips?|movie (?:tickets?|night|theat(?:er|re))
  |(?:${FILMED}|video|film|movie) ${TEXT_ABOUT_IT}`;
export const FILLER_CUT_RE = opens`(?:cut|take|remove|edit|trim|get rid of|lose|delete) (?:out )?(?:all )?(?:the |my |any )?
  (?:ums?(?: and (?:ahs?|uhs?))?|uhs?|ahs?|filler words?|fillers|pauses|silences|dead air)`;

// ---- Another recording

const FILE_TASK_RE = opens`(?:rename|move|copy|find|open|delete|back up|upload|download|share|send) `;
const RECORD_NOW_RE = holds`(?:start|begin) (?:a )?(?:new )?recording|record (?:a|another|me|my screen)`;
/**
 * Ends in its own space, and one more word may follow, as in "another wedding video".
 */
const ANOTHER = anyOf`(?:another|a different|the other|yesterday's|last (?:week|month|night|year)'s|a new) (?:[^ ]+ )?`;
/** A timeline has clips too. They are recordings only where the clip itself is to be edited. */
const WHOLE = anyOf`videos?|footage|recordings?|films?|movies?|vlogs?|${FILMED}`;
/**
 * The last alternative goes by when it was filmed: "the clips i filmed on friday".
 */
const OTHER_RECORDING_RE = holds`(?:for )?${ANOTHER}${WHOLE}|edit ${ANOTHER}clips?
  |(?:${MEDIA}|${FILMED}) (?:from|i (?:shot|filmed|recorded)) (?:yesterday|last \w+|this morning|on \w+day)`;
const NEXT_ONE_RE = holds`(?:for )?the next (?:one|${WHOLE})|edit the next clip`;
const INTO_OPEN_RE = holds`(?:into|onto|in|over|on top of|under|behind) (?:this|the|my) (?:edit|cut|timeline|video|movie)`;
/** The words before the mention keep it within the open edit. */
const WITHIN_OPEN = [
  /(?:^| )(?:add|insert|put in|drop in|cut to|bring in|use|include|overlay)(?: [^ ]+){0,4} ?$/,
  /(?:^| )(?:like|same as|as in|match|matching|copy)(?: [^ ]+){0,3} ?$/, // a model for this edit
  /(?:^| )(?:until|till|before|after|up to|between|from)(?: [^ ]+){0,2} ?$/, // a stretch of it
  /(?:^| )(?:say|says|said|mention|mentions|talk about|talks about)(?: [^ ]+){0,3} ?$/, // said in it
];
const EXCHANGED =
  /(?:^| )(?:replace|swap|switch|change|substitute|trade|exchange)(?: [^ ]+){0,4} ?$/;
const CLAUSE = / (?:and|then|but) /;

/** `said` is normalised. */
export function otherRecording(said: string): boolean {
  const words = withoutOpeners(said);
  // "Find last week's video" handles a file, and "record another video" starts a new recording.
  // Neither asks to edit one that exists.
  if (FILE_TASK_RE.test(words) || RECORD_NOW_RE.test(words)) return false;
  // NOT_EDIT_RE holds "screen recording", which would turn "edit yesterday's screen recording"
  // into a command. Only that test gets the shortened text.
  const unscreened = words.replace(/screen (recordings?)/g, "$1");
  const isCommand =
    NOT_EDIT_LEAD_RE.test(words) ||
    NOT_EDIT_RE.test(unscreened) ||
    TIMELINE_OP_RE.test(words) ||
    NOT_THE_MOVIE_RE.test(words);
  if (isCommand) return false;
  const mention = OTHER_RECORDING_RE.exec(words) ?? NEXT_ONE_RE.exec(words);
  if (!mention) return false;
  // Only the clause with the mention counts. In "use less music and edit another video" this
  // leaves "edit"; otherwise "use", four words back, would match WITHIN_OPEN and the answer would
  // be false.
  const before = words.slice(0, mention.index).split(CLAUSE).at(-1) ?? "";
  const after = words.slice(mention.index).split(CLAUSE, 1)[0] ?? "";
  // Joined, the two halves are the whole clause again, so "drop another video over my edit" is
  // seen as work on the open edit.
  if (INTO_OPEN_RE.test(before + after)) return false;
  // "Swap this clip for another video" brings something into the open edit, while "make a teaser
  // for another video" is about the other one. So the verbs of exchange matter only where the
  // mention begins with "for".
  if (mention[0].startsWith("for ") && EXCHANGED.test(before)) return false;
  // `said` is a pattern here and hides the parameter. Each pattern is anchored to the end of
  // `before`, so its verb must stand within a few words of the mention.
  return !WITHIN_OPEN.some((said) => said.test(before));
}
