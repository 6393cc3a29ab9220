/**
 * NAME     answer-words: the phrases in which users answer "Want me to change anything?"
 * PURPOSE  Keeps the word lists apart from the order in which they are tried.
 * SCOPE    For after-stop/index.ts. Patterns read folded words, unless they say otherwise.
 */

const OPENING =
  "(?:(?:ok|okay|yes|yeah|yep|sure|alright|no|nope|nah|oh|um|uh|well|so|actually|please|just|moxel|let's|sorry|wait|hmm) )*";
const PRONOUN =
  "(?:i|me|we|us|you|he|him|she|her|it|they|them|that|this|there)(?:'(?:s|m|re|ve|ll|d))?";
const AUXILIARY =
  "(?:am|is|are|was|were|be|do|does|did|have|has|had|can|could|will|would|shall|should|might|must|need)";
/** A few words that name something: "Ann", "the May figures". */
const VALUE = `(?:(?!(?:${PRONOUN}|${AUXILIARY})\\b)\\S+(?: |$)){1,4}$`;
const CLOSING = "(?: (?:please|then|now|sorry|thanks|thank you|moxel))*";
const whole = (phrases: string): RegExp => new RegExp(`^${OPENING}(?:${phrases})${CLOSING}$`);

const CARRY_ON =
  "(?:(?:you can|(?:can|could|would|will) you) (?:please )?)?(?:continue|resume|proceed|carry on|go on|go ahead|keep going|try again|retry(?: it| that)?|(?:try (?:it |that )?)?(?:once more|one more time)|finish(?: it| that| the (?:thing|job|task|rest))?|do it again|pick it up" +
  "|start (?:again|over)|try (?:it|that) (?:again|once more|one more time)|(?:continue|finish) what you were doing)";

export const RESUME_RE = whole(
  `(?:nothing )?${CARRY_ON}(?: (?:as before|with (?:it|that)|(?:from )?(?:where you (?:left off|were|stopped)|there|here)))?|(?:don't|do not) stop`,
);
/** "Can you try again?" asks for it, and "Proceed?" asks whether. */
export const ASKED_FOR_RE = /^(?:.* )?(?:can|could|would|will) you /;
/** "Sorry, false alarm, it was right", before what the user wants now. */
export const REASSURANCE_RE =
  /^(?:(?:ok|okay|yes|yeah|no|nope|nah|oh|um|uh|well|so|actually|just|sorry|ja|never ?mind|(?:my|a) mistake|my bad|false alarm|wrong button|i pressed it by (?:accident|mistake)|(?:(?:it|that)(?:'s| is| was)|(?:it|that)'s all|you were) (?:fine|right|ok|okay|alright|correct|good)|i thought (?:it|that) was wrong) )+/;
/** A refusal that is missing here reads as a correction after "no", which restarts the task. */
export const DROP_RE = whole(
  [
    "no|nope|nah|no (?:need|way|more|changes?)|(?:change )?nothing(?: else| more| to change)?|never ?mind",
    "forget (?:about )?(?:it|that)|(?:for now )?leave (?:it|that)(?: as it is| as is| there| alone| be)?(?: for now)?",
    "(?:drop|cancel|stop|abort)(?: it| that| this| there| everything| the (?:task|whole thing))?",
    "(?:that's|it's|thats) (?:all|fine|ok|okay|it|enough)|enough|i'm good|all good|i(?:'ve)? changed my mind",
    "(?:(?:i'd )?rather not|better not|don't|do not)(?: \\w+| go on| carry on)?(?: it| that| this| anything| about it| to)?(?: again| any ?more| yet| else)?",
    "(?:maybe )?(?:not (?:right )?(?:now|yet|anymore)|(?:(?:try|do it)(?: again)? )?(?:another|some other) time)",
    "(?:(?:maybe|try(?: again)?) )?later|(?:try|do it) again (?:tomorrow|tonight|next week|on \\w+day)",
    "(?:under no circumstances|in no (?:case|way)|by no means|on no account)\\b.*|(?:no ?one|nobody) (?:told|asked|wants?|wanted|should|must) .*",
    "leave (?:it|that) (?:for|until|till) .{1,20}|(?:scrap|skip|ditch) (?:it|that)|forget the whole thing|i (?:said|told you) (?:no(?: such thing)?|(?:stop|don't|do not|not to)(?: \\w+)?(?: it| that| this| them| anything)?)|(?:be )?quiet",
    "(?:absolutely|definitely|certainly|of course|i'm afraid|unfortunately) not|not (?:at all|today|tonight|this time|interested|that i (?:know of|can think of))",
    "(?:(?:absolutely )?nothing|none) at all|none|never(?: again)?|do nothing|(?:maybe )?next time|go away|shut up|let it (?:go|be)|keep (?:it|them)(?: as (?:it is|is|they are))?",
    "(?:that|this|it)(?:'ll| will) (?:do|be (?:all|it|fine|enough|ok|okay|good))(?: for (?:now|today))?",
    "(?:(?:everything|all)(?:'s| is)|(?:(?:everything|all|it|that|this) )?looks) (?:fine|ok|okay|good|great|perfect|alright)(?: to me)?",
    "(?:no|nope|nah) (?:fine|okay|good|great|perfect|cool)",
    "i'm (?:fine|okay|alright)|(?:we|i) can do (?:it|that) (?:later|tomorrow)",
    "not really|all (?:good|done|fine|set)|(?:i'm |it's |that's )?done|(?:it's )?(?:no longer|not) needed",
    "(?:that|it) should be (?:all|enough|it|fine|ok|okay|good)",
    "(?:(?:try|do it)(?: again)? )?(?:in (?:a|an|five|ten|\\d+) (?:sec|second|minute|moment|bit|while|hour)s?|another day)",
    "(?:(?:it|that)'s )?(?:too late|not worth (?:it|the (?:time|trouble|money)))(?: now| any ?more)?|no (?:time|point)|whatever|bad idea|it(?: works|'s working)(?: now)?",
    "(?:it's )?(?:already )?(?:sorted|solved|fixed)(?: now)?|(?:that's )?enough for (?:today|now)|(?:i )?(?:gotta|have to|need to) go",
    "i (?:don't|do not) (?:need|want) (?:it|that|this)(?: any ?more)?",
  ].join("|"),
);
/** "Leave it, I'll do it myself", also where the recogniser left out the comma. */
export const DROP_AND_WHY_RE = new RegExp(
  `^${OPENING}(?:(?:leave it|don't (?:bother|worry)(?: about it)?|no need|never ?mind|forget it|nothing|too late|that's enough|no more of that)(?: (?:i|i'll|i've|it's|it was|we|we'll)(?! (?:want|need|meant|mean|said|prefer)\\b).*)?` +
    `|(?:leave|keep) (?:it|that|everything) (?:as it is|like (?:that|this))|i don't want you to .*|never do that again)${CLOSING}$`,
);
export const ASK_RE = whole("yes|yeah|yep|yup|sure|ok|okay|i do");
export const LIMIT_YES_RE = whole(
  "do it|do that|go for it|please do|why not|sounds good|keep at it",
);
export const QUESTION_RE = new RegExp(
  `^${OPENING}(?:what(?! about)|why|where|when|who|whose|which|how(?! about)|(?:is|are|was|were|does|did|should)(?:n't)?|(?:will|would)(?! you)|(?:do|can|could|may|am) i|do you|have you|kya|kyun|kaise)\\b|\\b(?:to|for|from|with) (?:whom?|what|how much)$`,
);

export const RESUME_LEAD_RE = new RegExp(`^${OPENING}${CARRY_ON} (?:but|only|except) `);
export const ANSWER_LEAD_RE =
  /^(?:(?:ok|okay|yes|yeah|yep|sure|no|nope|nah|oh|um|uh|hmm|well|so|actually|sorry|wait|please|just|can you|could you|would you|how about|what about|let's)(?: |$))+/;
export const CORRECTION_LEAD_RE =
  /^(?:(?:ok|okay|oh|um|uh|well) )*(?:no|nope|nah|actually|rather) /;

export const REMARK_RE =
  /^(?:thanks|thank you|good job|well done|nice work|never mind that|sorry about|no (?:problem|worries|idea|rush)|my (?:bad|mistake|fault)|(?:that|it|this|you)(?:'s|'re| is| are| was| were) (?:so |too |really |very |quite )?(?:close|fast|slow|scary|great|good|fine|cool|weird|amazing|impressive)|i (?:was|am) just|i'm just|i didn't mean to)\b/;
export const TAKE_OVER_RE =
  /^(?:i|i'd|i'll|i've|we|we'll)\b.{0,40} (?:myself|ourselves)$|^(?:i(?:'ll| will| can)|let me) (?:just )?(?:do|take|handle|finish) (?:it|this|that|over|the rest)\b|^i(?:'ve)? got (?:it|this)\b/;

/** "More formal", but not "more coffee". */
const QUALITY =
  "(?:formal|informal|casual|polite|friendly|personal|professional|serious|cheerful|funny|direct|concise|specific|precise|details?|detailed|colou?rful|modern)";
/** "A bit shorter", but not "a bit louder". */
const COMPARED =
  "(?:short|long|bigg|small|larg|cheap|earli|friendli|simpl|clear|soft|nic|warm|dark|bright)er";

/** What the stopped task should say or do otherwise: "add that I'm late", "don't ask for the address". */
export const REWORD_RE = new RegExp(
  "^(?:" +
    [
      "say that (?!again)|(?:add|mention|write) that (?:(?:i|we|he|she|it|they|you|there|the|my|our|his|her|their|\\w+day)(?:'\\w+)?|\\w+(?:'s| is| can| will| has)) ",
      "also (?:ask|say|tell|mention|add|write|put) (?!me )|(?:leave|take) (?:out|off) ",
      "skip the (?!rest)|without (?!\\w+ing\\b)|(?:don't|do not) (?:ask|say|add|mention|include) (?!it$|that$|this$|anything|me )",
      "(?:do|write|make|send|book|save) (?:it|that|them) (?:without|with|in|on|to|from|via|as|at) ",
      "put (?:it|that|them) (?:in|on) (?:(?:the|my|our|an?) |\\w+day)",
      `(?:be )?(?:(?:a (?:bit|little) )?(?:more|less) ${QUALITY}|a (?:bit|little) ${COMPARED})(?: please)?$|say thanks`,
      "(?:it's|it is) (?:on|at) (?:\\d|(?:mon|tues|wednes|thurs|fri|satur|sun)day)(?! today| o'clock)",
    ].join("|") +
    ")|^(?!.*\\bwhat )(?:\\S+ ){1,3}i (?:meant|mean)$",
);
/** "It's Friday": a change after "no" or as an answer, and a remark otherwise. "It's 3 in the morning" is always one. */
export const IT_IS_WHEN_RE =
  /^(?:it's|it is) (?:\d\S*|(?:mon|tues|wednes|thurs|fri|satur|sun)day)(?: (?:[ap]m|percent|at \d\S*))?$/;
export const CHANGE_RE =
  /\binstead\b|^(?:change|replace)\b|^(?:switch|swap) (?:it|that)\b|^make (?:it|that|them)\b|^(?:it|that) should be\b|^(?:a )?(?:different|other)\b|^another one\b|^wrong\b/;
/** "Make it go away" and "change it back" want the old state, and no other result of the task. */
export const UNDOES_RE = /\b(?:it|that|them|this|go) (?:away|back)$/;
/** Names what was wrong, but not what would be right. */
export const ONLY_WRONG_RE = /^(?:(?:that's|it's) )?(?:the )?wrong(?: \S+)?$/;
export const USE_LEAD_RE =
  /^(?:use|try(?! to\b)|pick(?! up\b)|choose|go with|do it (?:in|with|on|for))\b/;
export const NOT_INSTEAD_RE = /^not \S.{0,80}? (?:but|instead|rather)\b/;
export const MEANT_LEAD_RE = new RegExp(
  `^i (?:meant|mean|said|wanted) (?:(?:the|an?|my|our) |(?!to |no\\b|thanks)${VALUE})`,
);
/**
 * "Say I'm not coming", "Thursday, not Friday" and "Tom's, not Tim's". After an auxiliary or a subject, "not" only denies:
 * "the shop can not deliver", "Sam's not here".
 */
export const X_NOT_Y_RE = new RegExp(
  "^(?:say|write|mention|tell (?:him|her|them)) (?:i|we|he|she|it|they|there)\\b.* not \\S" +
    `|^(?:(?!\\S+'s not |\\S+n't |(?:${PRONOUN}|${AUXILIARY}|if|why|or)\\b)\\S+ ){1,4}` +
    "not (?!to\\b)\\S+(?: \\S+){0,3}$|^\\S+'s not \\S+'s$|^to .+ not to \\S",
);
/** "No clue" and "in a hurry" open like a correction or a change, and are none. */
export const IDIOM_RE =
  /^(?:(?:oh|ok|okay|well|actually) )*no (?:need to|clue|kidding|wonder|point|hurry|stress|luck|doubt|joke|longer|comment|one (?:is|was|knows?|cares?|answered|asked|else))\b|^(?:on (?:my way|second thoughts?|it)|in (?:a hurry|trouble|fact|general)|with pleasure|at (?:last|least)|with all due respect|for (?:now|real|sure|goodness|heaven's|god's)|only (?:joking|kidding|asking|testing)|to be (?:honest|fair)|from now on|change of|use your|another (?:day|time)|(?:give me |just )?(?:\d+|five|ten) (?:more )?(?:sec|second|min|minute|percent)s?$)\b/;

/** Captures the new part, which comes before the verb. */
export const HI_CHANGE_RE =
  /^(?:(?:nahi|nahin|नहीं) )?(.{1,80}?) (?:kar do|kardo|karo|rakho|rakh do|ko bhejo|ko bhej do|कर दो|करो|रखो|को भेजो)$/u;
export const HI_NOT_A_CHANGE_RE =
  /(?:^| )(?:mat|nahi|nahin|na|मत|नहीं)(?: |$)|^.+ (?:band|chalu|call|phone|message|order|book|open|play|search|print|download|install|बंद|चालू|कॉल|फ़ोन|फोन|मैसेज|ऑर्डर|बुक|ओपन|प्ले|सर्च|प्रिंट|डाउनलोड)$|^(?:(?:haan|ji|ok|okay|accha) )*(?:band|bas|stop|cancel|wait|khud|tum|aap|kab|kaun|चुप|chup|baad (?:me|mein)|kar|haan|jaldi|maaf|sabar|dhyan|shanti|himmat|yaad|बंद|बाद में|जल्दी|माफ़?|ध्यान|याद)$|^(?:ye|yeh|ise|isko|isse)\b/u;

export const VAGUE_RE =
  /^(?:maybe|something(?: else)?|one thing|a (?:few|couple of) things|a (?:little )?bit|kind of|sort of|not (?:that|like that|quite|exactly)|hold on)$/;
export const REQUEST_RE =
  /^(?:open|close|play|send|write|call|show|tell|explain|teach|remind|create|book|take|start|draw|help|search|find)\b/;
export const ONE_ACT_REFUSED_RE = /^(?:(?:don't|do not)(?! (?:bother|worry))|not yet)\b/;
/** "Looks good, but sort by price" */
export const PRAISE_RE = /\b(?:fine|ok|okay|good|great|perfect|alright)\b/;
/** Reads the raw words: "New York", "Leaving from Gatwick". */
export const NAMED_RE =
  /^(?:\S+\s)?(?:(?:in|on|at|to|from|for|with|via|by)\s)?\p{Lu}\S*(?<=\s\S+)(?:\s\p{Lu}\S*)*$/u;
/** Reads the raw words. */
export const SITE_RE = /\w\.(?:com|org|net|io|in|co|app|dev)\b/i;
export const SUBJECT_LEAD_RE = /^(?:i|we|you|he|she|they|it|that|this|there)\b/;
export const COMMAND_LEAD_RE =
  /^(?:check|go|look|read|turn|set|mute|save|print|copy|paste|scroll|click|get|give|add|delete|move|next|back|repeat|circle|point)\b/;
export const SYSTEM_RE = /\b(?:moxel|ottervale|you|your|yourself)\b/;
export const REMARK_WORD_RE =
  /^(?:hi|hey|hello|bye|goodbye|good \w+|already|(?:check|test|look|ask)ing|thanks|cheers|great|nice|cool|perfect|awesome|wow|oops|phew|whoa|lovely|brilliant|damn|shukriya|dhanya\w+|namaste)\b/;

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

/** "Actually, play some music" */
export const NEW_REQUEST_LEAD_RE = /^(?:(?:ok|okay|oh|um|uh|well) )*actually /;

/** "In the kitchen" and "3 coffees" may be said to somebody in the room. */
const CHANGE_ANSWER_RE = new RegExp(
  "^(?:" +
    [
      `(?:in|on|at|to|for|from|with|without|under|only) (?!(?:the|an?|my|our|your|his|her) )(?:(?:this|that) \\S+$|${VALUE})`,
      "the (?:\\S+ ){1,2}ones?$",
      "(?:\\w+day (?:at )?)?(?:(?:size|number|version|page|option) )?\\d\\S*(?: (?:percent|people|am|pm|o'clock|euros|dollars|pounds))?$",
      "(?:bigger|smaller|larger|cheaper|earlier|later|shorter|longer|(?:next |this )?(?:mon|tues|wednes|thurs|fri|satur|sun)day)$",
    ].join("|") +
    ")",
);

export const isOrder = (body: string): boolean =>
  REQUEST_RE.test(body) || COMMAND_LEAD_RE.test(body) || /^(?:sort|archive|share)\b/.test(body);

/** "Send it" is about the stopped task, where "open Mail" may be a new request. */
export const isOrderForIt = (body: string): boolean =>
  isOrder(body) && /^\S+ (?:it|them|him|her)\b(?!.* (?:later|tomorrow|myself)$)/.test(body);

/** "Size 4", "the blue one", "in Chrome". */
export const isChangeAnswer = (body: string): boolean => CHANGE_ANSWER_RE.test(body);

/** After a "no", these say what is wanted in place of what was done. "I need that file" and "ask me first" don't. */
const NEW_VALUE_RE = new RegExp(
  "^(?:the (?:\\S+ ){0,2}ones?(?= (?:that|which|who|with|without|from|in|on|at|for|by|i)\\b|$)" +
    "|(?:i|we) (?:need|want|said|asked for) (?:an? |only |just )?(?:\\d|two|three|four|five|six|seven|eight|nine|ten)\\b" +
    `|(?:only|just) ${VALUE})`,
);
export const namesNewValue = (body: string): boolean =>
  isChangeAnswer(body) || NEW_VALUE_RE.test(body);
/** These answer the question what to change. To a running task, they may only forbid it or put it off. */
export const ANSWERS_ONLY_RE =
  /^(?:today|tonight|tomorrow)$|^(?:don't|do not) \w+ (?:it|that|them) (?:to|with|in|on|by) \S/;

/** To a question that Moxel has asked, "to my sister", "a table for 2" and "another colour" are answers too. */
const ANSWER_RE = new RegExp(
  `^(?:in|on|at|to|for|from|with|without|under|only|another|more|less) ${VALUE}` +
    "|^(?:(?:an? )?\\S+ (?:(?:for|of|with|in|at) )?)?\\d\\S*(?: \\S+){0,2}$",
);
export const answersQuestion = (body: string): boolean => ANSWER_RE.test(body);
/** "Sam Jones", but not "got it" and "tell me". */
export const PRONOUN_RE = new RegExp(`\\b${PRONOUN}\\b`);
