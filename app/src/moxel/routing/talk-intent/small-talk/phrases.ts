/**
 * NAME     phrases: the words of small talk, by kind
 * PURPOSE  The classifier and the character's reactions read the same phrases.
 * SCOPE    The English tables over normalised text, and hiSmallTalk for Hindi
 */
import { saidTokens } from "#main/shared/said-words/tokens.ts";
import { carriesHindi, spelling } from "../hindi/words.ts";
import type { Transcript } from "../normalize.ts";
import { anyOf, holds, holdsAll, opens, past, whole } from "#main/shared/patterns.ts";

export const HELLO = anyOf`hi|hello|hey|hiya|howdy|yo|greetings|good (?:morning|afternoon|evening)|namaste`;
export const THANKS = anyOf`(?:thanks|thank you|thx)(?: (?:a lot|a ton|a million|(?:so|very) much|again))?
    (?: for (?:that|everything|(?:the|your) help|helping(?: me)?))?
  |cheers|many thanks|much appreciated|(?:i )?(?:really )?appreciate (?:it|that|you)`;
export const CANCEL = anyOf`never ?mind|forget (?:about )?(?:it|that)`;
const GOOD = anyOf`awesome|amazing|great|brilliant|the best|a genius|a star|a lifesaver|smart|clever|cute|funny
  |helpful|wonderful|fantastic|perfect|cool`;

/** In the order in which a turn's kind is chosen when it holds several. */
const PHRASES = {
  joke: anyOf`(?:tell (?:me|us)|know|got) (?:a|any|another) (?:[^ ]+ )?jokes?|make me laugh|say something funny`,
  identity: anyOf`who are you|what are you(?=$| exactly)|what(?:'?s| is) your name|who (?:made|built|created) you
    |are you (?:real|human|alive|an? (?:robot|ai|bot|human|real person))|how old are you
    |tell me about yourself|introduce yourself`,
  "how-are-you": anyOf`how (?:are|r) (?:you|u)(?: doing| feeling)?(?: today)?|how(?:'?s| is| was) (?:it going|your day(?: going)?|life|everything)
    |how have you been|how are things|how do you do$|(?:how|what) about you|what'?s up(?! with)|are you (?:ok|okay|there)
    |can you hear me`,
  thanks: THANKS,
  praise: anyOf`(?:good|great|nice|amazing|awesome) (?:job|work|one)|well done|nicely done|(?:i )?love you|you rock
    |(?:you'?re|you are|that was|that'?s) (?:(?:so|really|very|pretty) )?${GOOD}`,
  bye: anyOf`bye(?: bye)?|good ?bye|good ?night|see (?:you|ya)(?: later| soon| tomorrow| around)?|catch you later
    |talk (?:to you )?(?:later|soon)|take care(?! of)|have a (?:good|nice|great) (?:day|night|one|weekend)`,
  greeting: anyOf`${HELLO}(?: there)?|(?:nice|good) to (?:meet|see) you`,
  ack: anyOf`${CANCEL}|got it|sounds good|makes sense|no worries|no problem|fair enough`,
};
const PHRASE_KINDS = Object.keys(PHRASES) as (keyof typeof PHRASES)[];
export const SMALL_TALK_KINDS = [...PHRASE_KINDS, "wake"] as const;
export type SmallTalkKind = (typeof SMALL_TALK_KINDS)[number];

type Rules = Partial<Record<SmallTalkKind, RegExp>>;
/** Returns the kinds of the rules that the text matches. */
const kindsIn = (rules: Rules, text: string): SmallTalkKind[] =>
  SMALL_TALK_KINDS.filter((kind) => rules[kind]?.test(text));

export const CHAT_RULES = PHRASE_KINDS.map((kind) => ({ kind, re: holds`${PHRASES[kind]}` }));
export const holdsSmallTalk = (text: string): boolean => CHAT_RULES.some(({ re }) => re.test(text));
export const CHAT_PHRASE = `(?:${Object.values(PHRASES).join("|")})`;
export const CHAT_STRIP_RE = holdsAll`${CHAT_PHRASE}`;

/** Small talk only as the whole turn: "great" is praise, "great wall of china" is not. */
const WHOLE: Rules = {
  greeting: whole`morning|evening|afternoon|sup|i'?m back`,
  praise: whole`(?:(?:oh|wow|very|so) )?(?:${GOOD}|nice|wow|excellent|beautiful|lovely|love it)`,
  bye: whole`night|night night|later|(?:i )?(?:gotta|have to) go|i'?m off`,
  ack: whole`(?:(?:ok|okay|alright|all right|right|sure|yes|yeah|yep|no|nope|oh|ah|hmm+|mhm|uh huh|fine|good|cool
    |i see|understood|gotcha|noted|haha|lol)(?: |$)){1,3}`,
};
export const wholeKind = (text: string): SmallTalkKind | null => kindsIn(WHOLE, text)[0] ?? null;

const HI_WAKE_RE = opens`(?:(?:he|hey|hi|hello|ok|are) )?moxel`;
const HI_ADDRESS_RE = holdsAll`moxel|yaar|bhai|ji|dost|are|arre|aur|to|zara|please`;
export const HI_LEAD_HELLO_RE = opens`namaste|namaskar|hello|hi|suprabhat|good morning`;
const YOU = anyOf`(?:(?:aap|tum|tu) )?`;
const HI_SMALL_TALK: Rules = {
  greeting: whole`${HI_LEAD_HELLO_RE.source}(?: ${YOU}kaise (?:ho|hain))?|ram ram|pranam`,
  "how-are-you": whole`${YOU}kaise (?:ho|hain|hai)(?: aap| tum)?|kya (?:haa?l(?: chaa?l)?(?: hai| hain)?|chal raha hai)
    |sab (?:theek|badh?iya)(?: hai)?`,
  thanks: whole`(?:(?:bahut|bohot|aapka|theek hai|accha) ){0,3}(?:shukriya|dhanyavaad|thanks|thank you)`,
  joke: whole`(?:(?:mujhe|ek|koi) ){0,2}(?:joke|chutkula) suna(?:o| do|iy?e)(?: na)?`,
  identity: whole`${YOU}kaun (?:ho|hain|hai)(?: tum| aap)?|(?:tumhara|aapka|tera) naa?m kya hai`,
  praise: whole`(?:bahut|bohot) (?:badh?iya|accha|ache|khub|khoob)|badh?iya|shabash|[vw]aa?h|kamaa?l|kya baat hai`,
  bye: whole`alvida|(?:accha |chalo )?bye|phir (?:milenge|milte hain)|shubh ratri|good night`,
  ack: whole`(?:(?:accha|theek|hai|haan|ok)(?: |$)){1,4}|samajh (?:gaya|gayi)|koi baat nahi|rehne do|rahne do`,
};

/** The kind of a turn that is wholly Hindi small talk. */
export function hiSmallTalk(transcript: Transcript): SmallTalkKind | null {
  const tokens = saidTokens(transcript);
  if (!carriesHindi(tokens)) return null;
  const said = tokens.map(spelling).join(" ");
  const text = past(HI_WAKE_RE, said).replace(HI_ADDRESS_RE, " ").replace(/ +/g, " ").trim();
  if (text) return kindsIn(HI_SMALL_TALK, text)[0] ?? null;
  if (!HI_WAKE_RE.test(said)) return null;
  return HI_LEAD_HELLO_RE.test(said) ? "greeting" : "wake";
}
