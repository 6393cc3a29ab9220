/**
 * NAME     openers: the words that stand before an ask, and the shapes of a question
 * PURPOSE  Every rule family reads "um, could you please …" and "how do I …" in the same way.
 * SCOPE    Lead words, polite and want openers, question and how-to frames, bareAsk, fromGerund, requestHead, asksSomeone
 */
import { anyOf, closes, holds, opens, past, someWords } from "#main/shared/patterns.ts";

export const LEAD = anyOf`so|ok|okay|um+|uh+|erm?|hmm+|well|oh|ah|hey|hi|hello|yo|yeah|yes|yep|alright
  |all right|right(?! click)|now|and|also|then|but|please|pls|just|kindly|quickly|real quick|actually
  |maybe|possibly|moxel|go ahead and|great|cool|thanks|thank you|sorry|by the way
  |(?:wait|hang on|hold on)(?! (?:a|an|to|for|until|till|\d+)(?: |$))|do me a favou?r and
  |(?:one more|another|one last) thing|before i forget|while you'?re at it|excuse me`;
export const WEEKDAY = anyOf`(?:mon|tues|wednes|thurs|fri|satur|sun)day`;
export const POLITE = anyOf`(?:can|could|would) you (?:please )?be so (?:kind|good|nice) (?:as to|and)|(?:can|could) (?:you|u)|will you(?= (?:please|kindly|just|open|close|play|turn|set|go|find|help))
  |would you(?! (?:buy|ever|rather|still|really))
  |would it be (?:possible|ok|okay)(?: for you)? to
  |(?:do you think|(?:is there )?any chance|i wonder if|i was wondering if|i'?m wondering if) you (?:can|could)
  |(?:i'?d appreciate it|it would be great|it'?d be great) if you could`;
export const WANT = anyOf`i(?: need| want| would like|'?d like|'?d love) (?:you )?to|i wanna|we need to
  |help me(?: to)?|let'?s|try (?:to|and)`;

export const DO_LEAD_RE = opens`${LEAD}(?: ${LEAD}){0,8}`;
const DO_TIME_LEAD_RE = opens`every (?:day|morning|evening|night|hour|week|month|${WEEKDAY})(?: at [^ ]+)?|first(?: of all)?|right now|after that|later(?: on| today)?|tonight
  |(?:tomorrow|on ${WEEKDAY})(?: morning| afternoon| evening)?|in \w+ (?:minutes?|hours?)
  |(?:for|over) (?:the next )?(?:half an? |\w+ )?(?:minutes?|hours?)
  |at \d+(?: \d\d)?(?: ?[ap] ?m)?|when you (?:get a (?:chance|sec|second|moment)|have a (?:sec|second|moment))`;
const ABILITY = "(?:would you be|are you) able to";
const MIND = anyOf`(?:would|do) you mind|mind(?= [a-z]+ing (?:this|that|it|the|my|these|me) )|${ABILITY}`;
export const DO_MIND_RE = opens`${MIND}`;
export const ABILITY_RE = opens`${ABILITY}`;
export const DO_POLITE_RE = opens`${POLITE}`;
export const DO_WANT_RE = opens`${WANT}`;
export const DO_FILLER_RE = opens`like|you know|kind of|kinda|basically`;
export const REQUEST_ASK_RE = opens`(?:${LEAD} ){0,8}(?:${POLITE}|${MIND})`;

/** "Is mail ka jawab do": a Hindi "is" means "this", and a postposition follows its noun. */
const HINDI_THIS = "is (?:[^ ]+ ){1,3}(?:ka|ke|ki|ko|mein|pe|se)(?: |$)";
/** "When the download is finished, play it" asks nothing. */
const WHEN_DONE = anyOf`when (?!(?:is|are|am|was|were|do|does|did|has|have|will|would|can|could|should|shall|must|to) )[^ ]+ ${someWords(1, 9)}
  (?<!(?:i|you|he|she|it|we|they|to|can|will|and|i) )(?:remind|tell|text|call|play|pause|stop|start|close|open|shut|turn
  |switch|mute|save|print|send|let|put|move|delete) (?!it'?s )[^ ]`;

export const QUESTION_RE = opens`(?:${LEAD} ){0,8}(?!${HINDI_THIS}|${WHEN_DONE})(?:
  (?:what|where|when|who|why|how)(?:'?s|'re|'d|'ll)?|which|whose|whom
  |(?:is|are|was|were|does|did|has|should|could|would)(?:n'?t)?|am|can|can'?t (?:i|you|we)|will|shall
  |won'?t (?:it|that|this|you)|(?:may|might|must) (?:i|we|it)|any (?:idea|chance|way)
  |(?:do|don'?t|have|haven'?t) (?:i|you|we|they|people))`;

export const GUIDE_FRAME_RE = holds`how (?:do|can|would|should|could) (?:i|we|you|one)|how to|how i can
  |(?:walk|take|talk|step) (?:me|us) through|guide (?:me|us)|(?:show|teach|tell) (?:me|us) how(?! an? )
  |(?:what'?s|what is|is there) (?:the|an?) (?:[^ ]+ )?(?:way|shortcut) (?:to|for)|is it possible to
  |teach me to|the steps to|where do i go to|what do i (?:click|press) to`;

export const TEACH_ASK_RE = holds`teach (?:me|us)
  |(?<!(?:don'?t|do not|no need to|without|(?:don'?t|do not) (?:have|need|want)(?: you)? to) )explain|help me (?:to )?(?:understand|learn)
  |i (?:want|would like|need) to (?:learn|understand)|i'?d like to (?:learn|understand)
  |i (?:don'?t|do not) (?:understand|get)|(?:give me|do) a (?:[^ ]+ )?lesson|tutor me|break (?:it|this|that) down
  |(?:go|work) through ${someWords(1, 8)}step by step
  |break down (?:this|that|the) (?:[^ ]+ )?(?:formula|equation|proof|theorem|problem|concept|sentence)`;

/** A how-to or a question tacked on. "See what is new" reports a question and asks none. */
export const HOWTO_ASK_RE = holds`(?:how|why|or what|means what|yes or no|good idea|bad idea)$
  |(?<!(?:see|check|out|me) )(?:how (?:do|does|did|can|could|would|should|to|come|much|long)
    |what(?:'?s| is| are| does| do| happens| would| will)|where(?:'?s| is| are| do| can| did)
    |why (?:is|are|does|do|did|would|not|won'?t|can'?t)
    |which (?:one |way )?(?:is|are|would|should|do)|when (?:is|are|does|do|did|was)|how (?:is|are|was|were) (?:it|that|this|they|the))
  |(?:what|how) (?:now|breaks|changes|i say)|(?<!(?:it|that|which|what|who|he|she) )(?:is|are) there(?= (?!any chance you )[^ ]+)
  |(?:is|was|isn'?t) (?:that|it|this) (?:even )?(?:possible|doable|safe|ok|okay|right|wise|allowed|worth|an?
    |(?:dangerous|bad|good|important|normal|necessary|legal|true|better|enough|free|expensive|harmful)$)
  |(?:should|shall|can|could|do|did|must) (?:i|we)|(?:will|would|does|won'?t|wouldn'?t) (?:it|that|this)(?! be (?:possible|ok|okay)(?: for you)? to )
  |(?:do|did) you (?:know|reckon|recommend)|do you think(?! you (?:can|could))`;

/** The verb that opens what is searched for, typed or played, or the word that opens a message. */
const DO_CONTENT_RE = holds`(?<=^|(?:and|then|you|to|me|please|so|just|ok|okay|now|also) )
    (?:search(?: ${someWords(0, 2)}for)?|google|look (?:up|for)|(?:find|open)(?: me)? (?:an?|some|the) (?:video|article|tutorial|guide|recipe|book|film|post|page)s?|type|play|watch|remind me
    |(?:tell|ask)(?= (?:how|what|when|where|why|who) )|(?:tell|ask) (?!me |us )[^ ]+|(?:text|message|email)(?: [^ ]+){1,2}?(?= that))
  |saying|(?:that|which) says|to say|and say|asking|titled|called|named|with the subject`;

/** Nouns that follow "text" or "email" and name nobody: "text size, how do I change it". */
const NOBODY = anyOf`(?!(?:ahmed|alfred|fred|jared|javed|khaled|mohamm?ed|ned|saeed|syed|ted) )[^ ]+(?:ed|ing)|gone|stuck|missing|lost
  |blurry|down|not|too|from|with|won'?t|attachments?|me|us|it|this|that|these|those|an?|some|any|every|to|back|down|out|up|in|on|about|yourself|myself
  |(?:some|any|every)thing|code|size|colou?r|font|signature|address|box|field|messages?|history|merge|editor|file|format|app
  |account|server|settings?|template|thread|books?|notifications?|password|alignment|marketing|etiquette|question
  |box(?:es)?|bubbles?|styles?|layers?|effects?|cursor|[^ ]+tions?|overflow|filters?|rules?|requests?|sounds?|cent(?:er|re)|inbox
  |folders?|alias(?:es)?|sync|web|status|access|mode|speed|client|provider|area|line|tool|widget|links?|slides|times|bounces`;
const SOMEONE = anyOf`(?!${NOBODY}(?: |$))(?:(?:dr|mrs?|ms|miss|doctor|prof(?:essor)?|aunt|uncle|my|our|his|her|their|the) (?:(?!${NOBODY} )[^ ]+ )??)?(?!${NOBODY} )[^ ]+`;
const NOTE = anyOf`an? (?:(?:quick|short) )?(?:text|message|e ?mail|mail|note|line|dm)`;
const ASKED = anyOf`(?:what|where|when|who|why|how|which)(?:'?s|'re|'d|'ll)?
  |(?:is|are|was|were|do|does|did|have|has|can|could|should|shall|will|would|may|am)(?:n'?t)?
    (?: (?:i|you|he|she|it|we|they|there|the|my|your|our|this|that|any(?:one|body)|every(?:one|body)))`;
/** "Text Anna, how do I do that": the question is for Moxel. */
const ASKED_BACK = anyOf`how(?: (?:do|can|would) i do (?:that|this|it)| does (?:that|this|it) work)?$
  |is (?:that|it|this) (?:even )?(?:possible|doable|safe|ok|okay|allowed|an? (?:good|bad) idea)$
  |(?:what|how) (?:should|do|can|could|would) i (?:say|write|reply|respond|answer|put|start|begin|word|phrase)(?: (?:it|that|this))?$
  |what (?:do|would) you (?:suggest|think i should)|do you think i should`;
const TO_SOMEONE = anyOf`(?:(?:text|message|e ?mail|dm|ping|whatsapp|write(?: back)?(?: to)?|reply to|respond to|ask|tell) ${SOMEONE}
    |(?:send|write|drop|shoot) (?:${SOMEONE} ${NOTE}|${NOTE} to ${SOMEONE})|reply|respond|(?:write|text) back)
  (?= (?!${ASKED_BACK})${ASKED}(?: |$))`;
const TO_SOMEONE_RE = holds`(?<=^|(?:and|then|you|to|please|so|just|ok|okay|now|also) )${TO_SOMEONE}`;
const ASKS_SOMEONE_RE = opens`${TO_SOMEONE}`;

/** "Text Mum can I come over": the question is the message, and none to Moxel. */
export function asksSomeone(ask: string): boolean {
  return ASKS_SOMEONE_RE.test(ask);
}

/** The words up to a question that they put to someone else, or all of them. */
export function beforeMessage(text: string): string {
  const message = TO_SOMEONE_RE.exec(text);
  return message ? text.slice(0, message.index + message[0].length) : text;
}

/** The words up to where a request's content begins. The content never decides a lane. */
export function requestHead(text: string): string {
  const head = beforeMessage(text);
  const content = DO_CONTENT_RE.exec(head);
  return content ? head.slice(0, content.index + content[0].length) : head;
}

/** Without the lead words and a time said first. */
export function pastLeads(text: string): string {
  return past(DO_LEAD_RE, past(DO_TIME_LEAD_RE, past(DO_LEAD_RE, text)));
}

/** Without `opener` and the lead words after it. */
export function pastOpener(opener: RegExp, text: string): string {
  return opener.test(text) ? past(DO_LEAD_RE, past(opener, text)) : text;
}

const COURTESY_TAIL_RE = closes`(?:(?:please|for me|thanks|thank you|cheers|now|real quick) ?){1,3}`;

/** The ask alone, verb first: "so would you mind circling it please" is "circle it". */
export function bareAsk(text: string): string {
  const rest = past(COURTESY_TAIL_RE, pastLeads(text));
  if (!DO_MIND_RE.test(rest)) return pastOpener(DO_WANT_RE, pastOpener(DO_POLITE_RE, rest));
  const ask = pastOpener(DO_MIND_RE, rest);
  return fromGerund(ask) ?? ask;
}

/** Stems that lost a final "e" before "-ing". */
const DROPPED_E_RE =
  /(?:[^s]s|[^ng]g|[hr]ang|[vzc]|[ai]k|[^e]at|creat|mut|let|past|writ|vit|[bcdgu]l|[cr]lin|[hp]ar|typ|nam|hid|sum|rib|tor)$/;

/** The words with their leading "-ing" verb in its base form, or null when they open on none. */
export function fromGerund(words: string): string | null {
  const [gerund, stem] = /^([a-z]{2,20})ing(?= |$)/.exec(words) ?? [];
  if (!gerund || !stem || !/[aeiouy]/.test(stem)) return null;
  const rest = words.slice(gerund.length);
  if (/([bgmnpt])\1$|[cb]ell$/.test(stem)) return stem.slice(0, -1) + rest;
  return stem + (DROPPED_E_RE.test(stem) ? "e" : "") + rest;
}
