/**
 * NAME     consequential: whether a task's words commit something
 * PURPOSE  Sending, deleting and paying cannot be taken back, so such words get no benefit of the doubt.
 * SCOPE    isConsequentialTask. The agent's own gates still judge every step of the run.
 */
import { hiWords, ordered } from "../hindi/words.ts";
import { normalize, type Transcript } from "../normalize.ts";
import { bareAsk } from "#main/shared/said-words/openers.ts";
import { anyOf, holds, someWords } from "#main/shared/patterns.ts";

const ALWAYS = anyOf`send|resend|delete|erase|wipe|uninstall|buy|pay|submit|publish|unsubscribe|donate|rsvp`;
/** These are nouns too ("make this email shorter"), so they count only where a step's verb stands. */
const AS_VERB = anyOf`reply|respond|forward|e ?mail|text|message|dm|ping|whatsapp|call|ring|phone|dial|facetime
  |post|tweet|retweet|comment|share|invite|order|reorder|purchase|book|reserve|transfer|renew|subscribe|cancel
  |accept|decline|approve|confirm|register|enroll?|trash|discard|empty|reset|install|write (?:back|to (?!me |us )[^ ]+)|answer ${someWords(1, 2)}that
  |(?:tell|ask) (?!me|us)[^ ]+|let ${someWords(1, 2)}know|sign (?:me |us )?up|sign (?:the|this|it)`;
const COMMITS_RE = holds`${ALWAYS}|(?<=^|(?:and|then) )${AS_VERB}|check ?out my (?:cart|basket)
  |place (?:the|my|an) order|(?:to|in) the (?:trash|bin)|make an? (?:payment|booking|reservation)
  |(?:remove|clear) ${someWords(0, 3)}(?:file|folder|account|contact|photo|app|history|event)s?`;
const HI_COMMITS_RE = holds`${ordered("bhej|mita|kharid|manga")}
  |(?:files?|folders?|photos?|emails?|messages?|contacts?|accounts?|apps?|history|ise|isko) ${ordered("hata")}
  |ko ${ordered("bata|bol")}|call ${ordered("laga")}|(?:${ALWAYS}|${AS_VERB}|payment) ${ordered("kar")}`;

export function isConsequentialTask(words?: Transcript): boolean {
  return (
    COMMITS_RE.test(bareAsk(normalize(words).text)) || HI_COMMITS_RE.test(hiWords(words).join(" "))
  );
}
