/**
 * NAME     answer-words: the phrases in which users answer "Want me to change anything?"
 * PURPOSE  Keeps the word lists apart from the order in which they are tried.
 * SCOPE    For after-stop/index.ts. Patterns read folded words, unless they say otherwise.
 */

const OPENING =
  "(?:(?:ok|okay|yes|yeah|yep|sure|alright|no|nah|oh|um|uh|well|so|actually|please|just|moxel) )*";
const CLOSING = "(?: (?:please|then|now|thanks|thank you|moxel))*";
const whole = (phrases: string): RegExp => new RegExp(`^${OPENING}(?:${phrases})${CLOSING}$`);

const CARRY_ON =
  "(?:you can )?(?:continue|resume|proceed|carry on|go on|go ahead|keep going|try again|finish(?: it)?|do it again|pick it up)";

export const RESUME_RE = whole(
  `(?:nothing )?${CARRY_ON}(?: (?:as before|with it|where you left off))?|(?:don't|do not) stop`,
);
export const HI_RESUME_RE =
  /^(?:(?:haan|ha|han|theek hai|chalo|हाँ|हां) )*(?:(?:jaari|jari|chalu) rakho|(?:continue|resume|phir se|fir se|poora|pura) (?:karo|kar do)|karte raho|aage badho|जारी रखो|करते रहो|आगे बढ़ो)(?: .{1,8})?$/u;
export const HI_NEGATION_RE = /(?:^| )(?:mat|nahi|nahin|na|मत|नहीं|ना)(?: |$)/u;
/** A refusal that is missing here reads as a correction after "no", which restarts the task. */
export const DROP_RE = whole(
  [
    "no|nope|nah|no (?:need|way|more|changes?)|(?:change )?nothing(?: else| more| to change)?|never ?mind",
    "forget (?:it|that|about it)|(?:for now )?leave (?:it|that)(?: as it is| as is| there| alone| be)?(?: for now)?",
    "(?:drop|cancel|stop|abort)(?: it| that| this| there| everything| the (?:task|whole thing))?",
    "(?:that's|it's|thats) (?:all|fine|ok|okay|it|enough)|enough|i'm good|all good|i(?:'ve)? changed my mind",
    "(?:i'd rather not|better not|don't|do not)(?: \\w+| go on| carry on)?(?: it| that| this| anything| about it)?(?: again| anymore| yet)?",
    "(?:maybe )?(?:not (?:right )?(?:now|yet|anymore)|(?:(?:try|do it)(?: again)? )?(?:another|some other) time)",
    "(?:maybe|try(?: again)?) later",
    "nahi|nahin|rehne do|band karo|chhodo|chhod do|नहीं|रहने दो",
  ].join("|"),
);
export const ASK_RE = whole("yes|yeah|yep|yup|sure|ok|okay|i do|haan|ha|हाँ|हां");
export const LIMIT_YES_RE = whole(
  "do it|do that|go for it|please do|why not|sounds good|keep at it",
);
export const QUESTION_RE = new RegExp(
  `^${OPENING}(?:what(?! about)|why|where|when|who|whose|which|how(?! about)|(?:is|are|was|were|does|did|should)(?:n't)?|(?:will|would)(?! you)|(?:do|can|could|may|am) i|do you|have you|kya|kyun|kaise)\\b`,
);

export const RESUME_LEAD_RE = new RegExp(`^${OPENING}${CARRY_ON} (?:but|only|except) `);
export const ANSWER_LEAD_RE =
  /^(?:(?:ok|okay|yes|yeah|yep|sure|no|nope|nah|oh|um|uh|hmm|well|so|actually|sorry|wait|please|just|can you|could you|would you|how about|what about|let's)(?: |$))+/;
export const CORRECTION_LEAD_RE =
  /^(?:(?:ok|okay|oh|um|uh|well) )*(?:no|nope|nah|actually|rather) /;

export const REMARK_RE =
  /^(?:thanks|thank you|good job|well done|nice work|never mind that|sorry about|no (?:problem|worries|idea|rush)|my (?:bad|mistake|fault)|(?:that|it|this|you)(?:'s|'re| is| are| was| were) (?:so |too |really |very |quite )?(?:close|fast|slow|scary|great|good|fine|cool|weird|amazing|impressive)|i (?:was|am) just|i'm just|i didn't mean to)\b/;
export const TAKE_OVER_RE =
  /^(?:i(?:'ll| will| can)|let me) (?:just )?(?:do|take|handle|finish) (?:it|this|that|over|the rest)\b|^i(?:'ve)? got (?:it|this)\b/;

export const CHANGE_RE =
  /\binstead\b|^(?:change|replace)\b|^(?:switch|swap) (?:it|that)\b|^make (?:it|that|them)\b|^(?:it|that) should be\b|^(?:a |an )?(?:different|another|other)\b|^wrong\b/;
export const USE_LEAD_RE = /^(?:use|try|pick|choose|go with|do it (?:in|with|on|for))\b/;
export const NOT_INSTEAD_RE = /^not \S.{0,80}? (?:but|instead|rather)\b/;
export const MEANT_LEAD_RE = /^i (?:meant|mean|said|wanted)\b/;
export const X_NOT_Y_RE = /\S(?<!\b(?:do|does|did|is|are|was|can|will)) not \S/;
export const REMARK_VERB_RE =
  /^(?:my|his|her|our|their|he|she|they|everyone|nobody)\b.{0,40}?\b(?:is|are|was|were|uses?|likes?|loves?|hates?|prefers?|says?|said|has|have|wants?|thinks?)\b|^(?:i'm|i am|it's|it is|that's|that is|i (?:like|love|hate|think|don't|do not|know|see))\b/;

/** Captures the new part, which comes before the verb. */
export const HI_CHANGE_RE =
  /^(?:(?:nahi|nahin|नहीं) )?(.{1,80}?) (?:kar do|kardo|karo|rakho|rakh do|ko bhejo|ko bhej do|कर दो|करो|रखो|को भेजो)$/u;
export const HI_NOT_A_CHANGE_RE =
  /(?:^| )(?:mat|nahi|nahin|na|मत|नहीं)(?: |$)|^(?:band|bas|stop|cancel|wait|chup|baad (?:me|mein)|kar|haan|बंद|बाद में)$|^(?:ye|yeh|ise|isko|isse)\b/u;

export const VAGUE_RE =
  /^(?:maybe|something(?: else)?|one thing|a (?:few|couple of) things|a (?:little )?bit|kind of|sort of|not (?:that|like that|quite|exactly)|hold on)$/;
export const REQUEST_RE =
  /^(?:open|close|play|send|write|call|show|tell|explain|teach|remind|create|book|take|start|draw|help|search|find)\b/;
/** Reads the raw words: a capital after the first word. */
export const NAMED_RE = /\s\p{Lu}\p{L}/u;
/** Reads the raw words. */
export const SITE_RE = /\w\.(?:com|org|net|io|in|co|app|dev)\b/i;
export const SUBJECT_LEAD_RE = /^(?:i|we|you|he|she|they|it|that|this|there)\b/;
export const COMMAND_LEAD_RE =
  /^(?:check|go|look|read|turn|set|mute|save|print|copy|paste|scroll|click|get|give|add|delete|move|next|back|repeat|circle|point)\b/;
export const SYSTEM_RE = /\b(?:moxel|ottervale|you|your|yourself)\b/;
export const REMARK_WORD_RE =
  /^(?:hi|hey|hello|bye|goodbye|good \w+|thanks|cheers|great|nice|cool|perfect|awesome|wow|oops|phew|whoa|lovely|brilliant|damn|shukriya|namaste)\b/;

/** These say that something should change, but not what. */
const CHANGE_WORDS: ReadonlySet<string> = new Set(
  (
    "change switch swap replace make use try pick choose go with do it that this them should be instead rather " +
    "a an the different differently another other else something thing things one wrong i meant mean said wanted " +
    "not like to but please way bit little yes"
  ).split(" "),
);

export const saysWhat = (body: string): boolean =>
  !VAGUE_RE.test(body) && body.split(" ").some((word) => !CHANGE_WORDS.has(word));

const CHANGE_ANSWER_RE =
  /^(?:in|on|at|to|for|from|with|without|under|only) \S|^the .+ ones?$|\d|^(?:bigger|smaller|larger|cheaper|earlier|later|shorter|longer|today|tomorrow|tonight|(?:next |this )?(?:mon|tues|wednes|thurs|fri|satur|sun)day)$/;

/** "Size 4", "the blue one", "in Chrome". */
export const isChangeAnswer = (body: string): boolean => CHANGE_ANSWER_RE.test(body);
