/**
 * NAME     places: whether words go somewhere or open something, on the computer or the web
 * PURPOSE  A turn that acts elsewhere is never a rewrite of the selection.
 * SCOPE    goesSomewhere, stepGoesSomewhere, DO_PLACE_LEAD_RE
 */
import { normalize, type Transcript } from "../normalize.ts";
import {
  DO_POLITE_RE,
  DO_WANT_RE,
  LEAD,
  pastLeads,
  pastOpener,
} from "#main/shared/said-words/openers.ts";
import { after, anyOf, closes, holds, opens, past, someWords } from "#main/shared/patterns.ts";
import { APP_NAME } from "../vocabulary.ts";

const PLACE_KIND = anyOf`site|website|web ?page|homepage|app|portal|folder|browser|store|dashboard|channel`;

export const DO_PLACE_LEAD_RE = opens`(?:over )?(?:on|in|at|from|using) (?:(?:the|my|our) )?
  (?:${someWords(0, 2)}(?:${PLACE_KIND}|inbox|dot com|com)|${APP_NAME}|downloads|desktop)`;

const DO_CHAIN_LEAD_RE = opens`(?:(?:${LEAD}|first|next|go and) ){0,4}(?:${LEAD}|first|next|go and)`;
const DO_CHAIN_TAIL_RE = closes`(?:(?:please|for me|now|first|real quick|quickly|again|thanks) ?){1,3}`;
const DO_CHAIN_ONLINE_RE = opens`(?:go|get|look|check|search|shop) online|(?:search|browse) the (?:web|internet)
  |google [^ ]+|look ${someWords(0, 4)}up|do a (?:web |google )?search|search for`;
const DO_CHAIN_LOGIN_RE = opens`(?:log|sign) (?:me |us )?(?:in|into|on|onto)|login`;
const DO_CHAIN_DEST_RE = opens`(?:go|head|hop|jump|get|switch|navigate)(?: back| over)? (?:to|on|onto|into)
  |open(?: up)?|launch|visit|(?:pull|bring|fire) up|take me to`;
const DO_CHAIN_LOOK_RE = opens`(?:look|go|dig|search|scroll) (?:through|in|on|at)|check|search|browse`;
const CHAIN_OWN_RE = opens`(?:my|our|the) ${someWords(0, 2)}(?:downloads|documents|desktop|files|folders?|photos
  |e ?mails?|mail|inbox|messages|calendar|notes|reminders|contacts|drive|bookmarks|history|trash|library)
  |downloads|documents`;
const CHAIN_WEB_RE = holds`^(?:the )?(?:${APP_NAME}|web|internet|news)|site|website|portal|com|org|net|io`;
const CHAIN_KIND_RE = opens`${someWords(0, 3)}(?:${PLACE_KIND}|page|tab|window|file|document|spreadsheet)`;
/** Anything without a determiner is taken for a name, except what is said of a text's own wording. */
const CHAIN_NAME_RE = opens`(?!(?:the|an?|this|that|it|these|those|with|by|about|more|detail|details|past|present
  |future|first|third|active|passive|bullet|bullets)(?: |$))[^ ]+`;

export function goesSomewhere(transcript?: Transcript): boolean {
  const rest = pastOpener(
    DO_WANT_RE,
    pastOpener(DO_POLITE_RE, pastLeads(normalize(transcript).text)),
  );
  if (DO_PLACE_LEAD_RE.test(rest)) return true;
  return rest.split(/\b(?:and then|then|and)\b/).some((part) => {
    const step = part.trim();
    const [place = ""] = step.split(/ (?:for|about)\b/, 1);
    return stepGoesSomewhere(step) || stepGoesSomewhere(place);
  });
}

export function stepGoesSomewhere(words: string): boolean {
  const step = past(DO_CHAIN_TAIL_RE, past(DO_CHAIN_LEAD_RE, words));
  if (DO_CHAIN_ONLINE_RE.test(step) || DO_CHAIN_LOGIN_RE.test(step)) return true;
  const going = DO_CHAIN_DEST_RE.exec(step);
  const verb = going ?? DO_CHAIN_LOOK_RE.exec(step);
  if (!verb) return false;
  const place = after(verb);
  if (CHAIN_OWN_RE.test(place) || CHAIN_WEB_RE.test(place)) return true;
  return going !== null && (CHAIN_KIND_RE.test(place) || CHAIN_NAME_RE.test(place));
}
