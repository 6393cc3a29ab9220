/**
 * NAME     capability: questions about what Moxel can do
 * PURPOSE  "Can you open apps?" is answered in words; "can you open Safari?" is a request.
 * SCOPE    isCapabilityQuestion, capability, capabilityAsked, genericObject
 */
import { kindOfApp } from "#main/shared/video-request/apps.ts";
import type { AppId } from "../apps.ts";
import { normalize, type Transcript } from "../normalize.ts";
import {
  ABILITY_RE,
  DO_FILLER_RE,
  DO_LEAD_RE,
  DO_MIND_RE,
  DO_POLITE_RE,
  fromGerund,
  pastOpener,
  requestHead,
} from "#main/shared/said-words/openers.ts";
import {
  anyOf,
  closes,
  holds,
  opens,
  past,
  someWords,
  whole,
  wordCount,
} from "#main/shared/patterns.ts";
import type { FrontApp } from "../verdict.ts";

const CAPABILITY_MARKER_RE = holds`or not(?= |$)(?<=you ${someWords(1, 14)}or not)|or not$
  |if i (?:asked|told you|wanted)|hypothetically|in theory|theoretically|are you capable of
  |without (?:asking|(?:my )?permission|me knowing)
  |is that something you|do you have the ability|(?:can|could) you (?:even|ever)
  |what (?:else |all )?(?:can|could) you (?:do|help)`;
/** "Turn your voice off" is about Moxel, not about the app in front. */
const ABOUT_MOXEL_RE = holds`(?:turn|switch|make|change|lower|raise|mute|set) (?:(?:off|on|up|down) )?your (?:voice|volume|sound|accent|language|speed)`;

const VERB_RE = /^[^ ]+(?: (?:to|up|for|in|out|on|off|into|through)(?= |$))?/;
const PREPOSITION_RE = opens`to|into|on|onto|at|from|in|with`;
const GENERIC_TAIL_RE = closes`for (?:me|us|people)|on my behalf|(?:by|for) yourself|on your own|automatically
  |please|too|as well|also|at all|yet|in general|sometimes|(?:if|when|whenever) i (?:want|need|ask)(?: you)?(?: to)?
  |while i'?m (?:away|out|asleep)|and (?:stuff|things)|like that`;
const GENERIC_PLACE_RE = closes`online|anywhere|on the (?:web|internet)|on my (?:mac|computer|laptop|pc)
  |(?:on|in|at|to|from|across|between|for) (?:(?:different|other|various|multiple|any) [a-z]+
    |(?:web)?sites|apps|stores|shops|people|videos|recordings|clips|documents|files|spreadsheets)`;
const DO_GENERIC_RE = whole`(?:other )?(?:things|stuff|anything|something|people|groceries|food|software
  |(?:app|application|program|website|site|web ?page|file|folder|e ?mail|text|text message|form|flight|hotel
  |ticket|meeting|appointment|event|bill|video|recording|game|button|call|phone call|purchase|payment
  |reservation|timer|alarm|spreadsheet|presentation|screenshot|link|pdf|image|diagram)s)`;
const DO_GENERIC_ALL_RE = whole`any (?:kind of |sort of |type of )?[a-z]+|all (?:kinds|sorts|types) of [a-z]+
  |the (?:web|internet)|my (?:computer|mouse|keyboard)`;
/** Also the names of apps and folders: particular when opened, general when sent or made. */
const APP_PLURAL_RE = whole`messages|notes|reminders|photos|pictures|documents|contacts`;
const OPENING_RE = opens`open|launch|close|quit|(?:go|switch) to|(?:pull|bring) up|show|check`;
const DETERMINER = anyOf`the|an?|my|our|your|his|her|their|this|that|these|those|all|some|me|us`;
const BARE_PLURAL_RE = whole`(?!${DETERMINER}(?: |$))(?:[a-z]+ )?[a-z]{2,}[^su' ]s`;
const OWN_PLURAL_RE = whole`(?:my|our) (?:[^ ]+ )?[a-z]{3,}s`;
const GENERIC_RECORDINGS_RE = holds`(?<!${DETERMINER} )(?:videos|recordings|clips|movies|films|podcasts)
  |any (?:video|recording|footage)`;
const GENERIC_PASSES = 5;

export function isCapabilityQuestion(transcript?: Transcript, options?: FrontApp): boolean {
  return capability(normalize(transcript).text, options?.app);
}

/** The same question, of normalised text. */
export function capability(text: string, app: AppId): boolean {
  if (capabilityAsked(text)) return true;
  // Over an editor, "can you add captions" means the movie in front.
  if (kindOfApp(app ?? "") === "editor" && !GENERIC_RECORDINGS_RE.test(text)) return false;
  const rest = past(DO_LEAD_RE, text);
  const opener = [DO_MIND_RE, DO_POLITE_RE].find((re) => re.test(rest));
  if (!opener) return false;
  const ask = past(DO_FILLER_RE, pastOpener(opener, rest));
  const base = fromGerund(ask) ?? ask;
  return wordCount(base) >= 2 && genericObject(base, { ability: ABILITY_RE.test(rest) });
}

/** The words ask about ability outright ("… or not", "if I asked"), or about Moxel's own settings. */
export function capabilityAsked(text: string): boolean {
  const head = requestHead(text);
  return CAPABILITY_MARKER_RE.test(head) || ABOUT_MOXEL_RE.test(head);
}

/** Past its verb, the ask names nothing in particular. `ability`: the opener asked "are you able to". */
export function genericObject(rest: string, { ability = false } = {}): boolean {
  let object = past(VERB_RE, rest);
  let inGeneral = false;
  for (let pass = 0; pass < GENERIC_PASSES; pass += 1) {
    const withoutTail = past(GENERIC_TAIL_RE, object);
    const withoutPlace = past(GENERIC_PLACE_RE, withoutTail);
    if (withoutPlace !== withoutTail) inGeneral = true;
    if (withoutPlace === object) break;
    object = withoutPlace;
  }
  object = past(PREPOSITION_RE, object);
  if (!object || DO_GENERIC_RE.test(object) || DO_GENERIC_ALL_RE.test(object)) return true;
  if (APP_PLURAL_RE.test(object) && !OPENING_RE.test(rest)) return true;
  if (BARE_PLURAL_RE.test(object)) return inGeneral || ability;
  return ability && OWN_PLURAL_RE.test(object);
}
