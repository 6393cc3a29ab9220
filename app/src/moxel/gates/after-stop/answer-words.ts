/**
 * NAME     answer-words: the phrases that refuse a task, carry on with it or change it
 * PURPOSE  They mean the same while the task runs and after it was stopped.
 * SCOPE    For index.ts and stop-words.ts. Patterns read folded words, unless they say otherwise.
 */
import { anyOf, holds, opens, whole } from "#main/shared/patterns.ts";
import { saysOfText } from "#main/shared/said-words/text-words.ts";
import { WEEKDAY } from "#main/shared/said-words/openers.ts";

export const LEAD = anyOf`ok|okay|yes|yeah|yep|sure|alright|no|nope|nah|oh|ah|argh|ugh|um|uh|er|hmm|hey|hello|well|so|and|but|then|now|just|actually|sorry
  |wait|please|moxel|damn|shit|oops|(?:my )?god|let's|(?:can|could|would) you|(?:how|what) about`;
/** They change nothing in what follows, except that a "no" may open a correction. */
export const LEADS_RE = opens`${LEAD}(?: ${LEAD})*`;
export const PRONOUN = anyOf`(?:i|me|we|us|you|he|him|she|her|it|they|them|that|this|there)(?:'(?:s|m|re|ve|ll|d))?`;
const AUXILIARY = anyOf`am|is|are|was|were|be|do|does|did|have|has|had|can|could|will|would|shall|should|might|must|need`;
/** A few words that name something: "Ann", "the May figures". */
const VALUE = `(?:(?!(?:${PRONOUN}|${AUXILIARY})(?: |$))[^ ]+(?: |$)){1,4}$`;
export const VALUE_RE = opens`${VALUE}`;
export const IT = anyOf`it|that|this|them|everything|anything|the (?:task|job|rest|whole thing)`;
export const FINE = anyOf`fine|ok|okay|alright|right|correct|good|great|perfect`;

// ---- Carrying on

export const CARRY_ON = anyOf`continue|resume|proceed|carry on|go (?:on|ahead|for it)|keep (?:going|at it)|do (?:it|that)(?: again)?|start (?:again|over)
  |pick it up|retry|try(?: ${IT})? (?:again|once more|one more time)|once more|one more time|(?:finish|continue)(?: ${IT}| what you were doing)?
  |(?:don't|do not) stop`;
const CLOSING = "(?: (?:please|then|now|thanks|thank you|moxel))*";
/** "Sorry, false alarm, it was right, keep going" */
export const CARRY_ON_RE = whole`(?:(?:${LEAD}|never ?mind|nothing|you can|(?:a|my) mistake|my bad|false alarm|wrong button
    |(?:${IT}|you)(?:'s| is| was| were) ${FINE}) )*
  ${CARRY_ON}(?: (?:as before|(?:un)?till? (?:it's|you're) (?:done|finished)|with ${IT}|(?:from )?(?:where you (?:left off|were|stopped)|there|here)))?${CLOSING}`;
export const CARRY_ON_BUT_RE = opens`(?:${LEAD} )*${CARRY_ON} (?:but|only|except)`;
/** At a task's own limit, these carry on with it, too. */
export const YES =
  "fine|i do|why not|sure why not|alright then|please|if you can|if you like|if you want";

// ---- Refusing

const LATER = anyOf`later|(?:another|some other|next) (?:time|day|week)|in (?:an?|five|ten|\d+) (?:sec|second|minute|moment|bit|while|hour)s?`;
const TIME = anyOf`${LATER}|now|yet|today|tonight|tomorrow|any ?more|again|at all|else|right now|this time|(?:for|until|till|on) [^ ]+`;
/** "Don't send it". "Don't worry", "don't rush" and "don't forget the file" forbid nothing that a task does. */
export const FORBIDS = anyOf`(?:i )?(?:don't|dont|do not|never)(?: (?:ever|want you to))?
  (?! (?:you(?! dare)|i|we|they|people|worry|forget|mind|know|think|care|get|like|love|want|need|have|see|seen|been|heard|had|understand|rush|hurry|panic|be|bother me
    |apologi[sz]e|hesitate|miss|give up|mention it$|take (?:too|so|your)|remember|believe|let me|stop|halt|cancel|abort)(?: |$)) [^ ]+`;
/** Stops a running task, too. */
export const REFUSAL = anyOf`(?:no|not) (?:need|way|more|time|point|thanks|thank you|such thing)|never ?mind|i(?:'ve| have)? changed my mind
  |(?:leave|keep|let|drop|cancel|end|forget|scrap|skip|ditch|quit|cut|knock)(?: about)? (?:${IT}|what i said)
    (?: (?:alone|there|go|be|out|off|to me|as (?:it |they )?(?:is|are)))?
  |(?:i (?:said|told you) )?(?:(?:${FORBIDS}|not to [^ ]+)(?: ${IT}| to)?|(?:don't|do not|no)$)
  |(?:(?:i'd )?rather|better|let's) not(?: [^ ]+)?(?: ${IT}| to)?|(?:(?:not|maybe|do it|try(?: it)?(?: again)?) )?${LATER}
  |(?:not|maybe|(?:do it|try(?: it)?) again)(?= ${TIME})
  |(?:i(?:'ll| will| can)|let me|we can) (?:just )?(?:do|take|handle|finish) (?:${IT}|over)(?: from here| myself)?`;
/** Only after a stop. While a task runs, they may be said of anything. */
const ENOUGH = anyOf`(?:change )?nothing(?: (?:more|to change))?|no changes?|none|never|do nothing|whatever|no,? ${FINE}|bad idea
  |(?:it's |that's )?(?:too late|done|enough|not worth (?:it|the [^ ]+))
  |(?:${IT}|all|i)(?:'s|'m| is| looks|'ll| will| should)(?: (?:do|be|all))* (?:${FINE}|all|it|enough|do|done|sorted|solved|fixed)|looks ${FINE}
  |all (?:${FINE}|done|set)|not (?:really|needed|interested)|(?:absolutely|definitely|certainly|of course|i'm afraid|unfortunately) not
  |i (?:don't|no longer) (?:need|want) ${IT}|(?:i'd|i'll|i|we|we'll|let me)(?: [^ ]+){1,6} (?:myself|ourselves)
  |(?:don't|do not) (?:worry|bother)(?: about it)?|(?:be )?quiet|go away|shut up|(?:i )?(?:gotta|have to|need to) go|(?:i'll|let me) do it .*
  |(?:under no circumstances|in no way|by no means|(?:no ?one|nobody) (?:told|asked|wants?|should|must)) .*`;
/** Reads clauses with commas between them. A reason may follow without one: "Leave it I'll do it myself". */
export const REFUSES_RE = opens`(?:(?:${LEAD}|for now),? )*(?:${REFUSAL}|${ENOUGH})
  (?: ${TIME}| like (?:this|that)| please| maybe| then| thanks| thank you| sorry)*(?= (?:i|i'll|i've|it's|it was|we|we'll) |,|$)`;
/** "I've done it" and "the trip is off" say why. What else follows a refusal is a request: "Never mind, read this to me". */
export const REASON_RE = opens`(?!(?:i|we)(?:'d| would| was)? (?:want|need|like|love|wonder(?:ing)?|have an?(?:other)? question)(?: |$))
  (?:(?:i|we|you|he|she|it|they|there)(?:'[a-z]+)?|(?:that|this)(?:'s|'ll| ${AUXILIARY})
  |(?:the|my|our|someone|somebody|no one|nobody) (?:[^ ]+ ){0,3}?${AUXILIARY}|love it)`;
/** Refuses one act. An order after it says what to do instead. */
export const ONE_ACT_RE = opens`(?:${LEAD},? )*(?:(?:don't|do not)(?! (?:bother|worry))|not yet)`;
/** "Looks good, but sort by price" */
export const PRAISE_BUT_RE = holds`${FINE}, but`;

// ---- Changing

/** "More formal", but not "more coffee". */
const QUALITY = anyOf`(?:in)?formal|casual|polite|friendly|personal|professional|serious|cheerful|funny|direct|concise|specific|precise|details?
  |detailed|colou?rful|modern`;
/** "A bit shorter", but not "a bit louder". */
const COMPARED = anyOf`(?:short|long|bigg|small|larg|cheap|earli|friendli|simpl|clear|soft|nic|warm|dark|bright)er`;
const PLACED = anyOf`in|on|at|to|for|from|with|without|under|only`;
const WRONG = "(?:(?:(?:that|it)(?:'s| was| is) )?the |(?:that's |it's )?)wrong";
const NUMBER = anyOf`\d[^ ]*|two|three|four|five|six|seven|eight|nine|ten`;
/** What the task should do otherwise, whatever was said before. */
const CHANGES_RE = opens`change|replace|(?:switch|swap) (?:it|that)|make (?:it|that|them)|(?:it|that) should (?:be|say)|(?:a )?(?:different|other)|the other [^ ]+$
  |another one|${WRONG}|you (?:forgot|missed|left out)(?! (?:it|me)$) [^ ]+|cc [^ ]+|add (?:[^ ]+ ){1,4}(?:too|as well)$|only the ${VALUE}
  |(?:(?:don't|do not) )?(?!${AUXILIARY} )[^ ]+ (?:only )?the ones(?= [^ ]+ )
  |use|try(?! to )|pick(?! up)|choose|go with|skip the(?! rest)|(?:do|write|make|send|book|save) (?:it|that|them) (?:${PLACED}|as|via)(?! later)
  |call it(?! a day)|put (?:it|that|them) (?:in|on) (?:the|my|our|an?|${WEEKDAY})|(?:say|add|mention|write) that(?! (?:again|down|to|in) )(?= [^ ]+ )
  |also (?:ask|say|tell|mention|add|write|put)(?! me )|(?:leave|take) out(?! the (?:rubbish|trash|bins?|dog)$)|without(?! [^ ]+ing )|say thanks
  |(?:don't|do not) [^ ]+ (?:it|that|them) (?:as|${PLACED}) (?:[^ ]+ ){1,4}[^ ]+ (?:it|that|them) (?:as|${PLACED})
  |(?:don't|do not) (?:ask|say|add|mention|include) (?!(?:it|that|this|anything)$|me )[^ ]+
  |(?:it's|it is) (?:on|at) (?:\d[^ ]*|${WEEKDAY})(?! today| o'clock)|(?:a (?:bit|little) )?(?:(?:more|less) ${QUALITY}|${COMPARED})(?: please)?$
  |i (?:meant|mean|said|wanted) (?:(?:the|an?|my|our)|(?!to |no |thanks)${VALUE})|(?!.* what i )(?:[^ ]+ ){1,3}i (?:meant|mean)$
  |not (?:[^ ]+ ){1,8}?(?:but|instead|rather)`;
const INSTEAD_RE = holds`instead`;
/**
 * "Say I'm not coming", "Thursday, not Friday" and "Tom's, not Tim's". After an auxiliary or a subject, "not" only denies:
 * "the shop can not deliver", "Sam's not here".
 */
const X_NOT_Y_RE = opens`(?:say|write|mention|tell (?:him|her|them)) (?:i|we|he|she|it|they|there)(?:'[a-z]+)? (?:[^ ]+ ){0,6}?not [^ ]+
  |(?:(?:make|put|send|do|save) (?:it|that|them) |(?:it|the (?:name|date|time|address|title|subject|number|price))(?:'s| is) )?(?:(?![^ ]+'s not |[^ ]+n't |(?:${PRONOUN}|${AUXILIARY}|if|why|or|maybe|better|[^ ]+ly|of course) )[^ ]+ ){1,4}not (?!to )[^ ]+(?: [^ ]+){0,3}$|[^ ]+'s not [^ ]+'s$`;
/** "Not Anna, the other Anna". Reads clauses with commas between them. */
export const NOT_X_BUT_Y_RE = opens`(?:${LEAD},? )*not (?!(?:bad|now|yet|sure|today|again|you|me|at all|[^ ]+ly|so|too|quite|much|good|great|cool|fair|funny)(?: |,))
  (?:[^ ,]+ ){0,2}[^ ,]+, (?:${LEAD},? )*(?!(?:${LEAD}|mate|love|man|mum|mom|dad|dear|darling|thanks)$)${VALUE}`;
/** "Make it go away" and "change it back" want the old state, and no other result of the task. */
const UNDOES_RE = holds`(?:it|that|them|this|go) (?:away|back)$`;
export const saysChange = (body: string): boolean =>
  !UNDOES_RE.test(body) &&
  ([CHANGES_RE, INSTEAD_RE, X_NOT_Y_RE].some((pattern) => pattern.test(body)) ||
    saysOfText("otherwise", body));
/** "Size 4", "the blue one", "in Chrome". "In the kitchen" and "3 coffees" may be said to somebody in the room. */
export const ANSWER_RE = opens`${PLACED} (?!(?:the|an?|my|our|your|his|her) )(?:(?:this|that) [^ ]+$|${VALUE})|the (?:[^ ]+ ){1,2}ones?$
  |(?:${WEEKDAY} (?:at )?)?(?:(?:size|number|version|page|option) )?\d[^ ]*(?: (?:percent|people|[ap]m|o'clock|euros|dollars|pounds))?$
  |(?:next |this )?${WEEKDAY}$|later$`;
/** After a "no", these say what is wanted. "I need that file" doesn't. */
export const WANTED_RE = opens`the (?:[^ ]+ ){0,2}ones?(?= (?:that|which|who|with|without|from|in|on|at|for|by|i) )
  |(?:i|we) (?:need|want|said|asked for) (?:an? |only |just )?${NUMBER}|(?:only|just) ${VALUE}`;
/** "It's Friday": a change after "no" or as an answer, and a remark otherwise. "It's 3 in the morning" is always one. */
const IT_IS_WHEN = anyOf`(?:it's|it is) (?:\d[^ ]*|${WEEKDAY})(?: (?:[ap]m|percent|at \d[^ ]*))?$`;
/** These answer the question what to change. To a running task, they may only forbid it or put it off. */
export const ANSWERS_ONLY_RE = opens`(?:today|tonight|tomorrow)$|${IT_IS_WHEN}|(?:don't|do not) [^ ]+ (?:it|that|them) ${PLACED}`;
/** To a question that Moxel has asked, "to my sister", "a table for 2" and "another colour" are answers too. */
export const ASKED_RE = opens`${IT_IS_WHEN}|(?:${PLACED}|another|more|less) ${VALUE}|(?:(?:an? )?[^ ]+ (?:(?:for|of|with|in|at) )?)?\d[^ ]*(?: [^ ]+){0,2}$`;
/** To what a plan has asked, these are enough: "everything", "that one", "the one in Berlin", "now". */
export const PLAN_ANSWER_RE = whole`(?:${LEAD} )*(?:(?:all|both|any|one|some|a few|a little)(?: of (?:it|them)| way)?|everything|anything|them|the whole thing
  |now|later today|(?:today|tonight|tomorrow|this (?:morning|afternoon|evening)|(?:the|this|that) (?:[^ ]+ )?ones?)(?: ${VALUE})?)${CLOSING}`;
/** These say that something should change or was wrong, but not what would be right. */
export const VAGUE_RE = whole`(?:(?:change|switch|swap|replace|make|use|try|pick|choose|go with|do|${IT}|should be|instead|rather
  |an?|different(?:ly)?|(?:an)?other|(?:some)?things?|ones?|else|yes|i (?:meant|mean|said|wanted)|not|like|to|way|maybe|please
  |(?:a )?(?:few|couple of|little|bit)|(?:kind|sort) of|quite|exactly|hold on|${WRONG}(?: [^ ]+)?)(?: |$))+`;

/** Captures the new part, which comes before the verb. */
export const HI_CHANGE_RE =
  /^(?:(?:nahi|nahin|नहीं) )?(.{1,80}?) (?:kar do|kardo|karo|rakho|rakh do|ko bhejo|ko bhej do|कर दो|करो|रखो|को भेजो)$/u;
export const HI_NOT_A_CHANGE_RE =
  /(?:^| )(?:mat|nahi|nahin|na|मत|नहीं)(?: |$)|^.+ (?:band|chalu|call|phone|message|order|book|open|play|search|print|download|install|बंद|चालू|कॉल|फ़ोन|फोन|मैसेज|ऑर्डर|बुक|ओपन|प्ले|सर्च|प्रिंट|डाउनलोड)$|^(?:(?:haan|ji|ok|okay|accha) )*(?:band|bas|stop|cancel|wait|khud|tum|aap|kab|kaun|चुप|chup|baad (?:me|mein)|kar|haan|jaldi|maaf|sabar|dhyan|shanti|himmat|yaad|बंद|बाद में|जल्दी|माफ़?|ध्यान|याद)$|^(?:ye|yeh|ise|isko|isse)\b/u;

// ---- Something else

const ORDER = anyOf`open|close|play|ask|press|order|buy|send|write|call|show|tell|explain|teach|remind|create|book|take|start|draw|help|search|find
  |check|go|look|read|turn|set|mute|save|print|copy|paste|scroll|click|get|give|add|put|delete|move|next(?! ${WEEKDAY})|back|repeat|circle|point|sort
  |archive|share`;
export const ORDER_RE = opens`${ORDER}`;
/** "Send it" is about the stopped task, where "open Mail" may be a new request. */
export const ORDER_FOR_IT_RE = opens`${ORDER} (?:it|them|him|her)(?!.* (?:later|tomorrow|myself)$)`;
export const QUESTION_RE = opens`(?:${LEAD} )*(?:what(?:'s)?(?! about)|why|where|when|who|whose|which|how(?! about)
  |(?:is|are|was|were|does|did|should)(?:n't)?|(?:will|would)(?! you)|(?:do|can|could|may|am) i|(?:do|have) you|kya|kyun|kaise)
  |.* (?:to|for|from|with) (?:whom?|what|how much)$`;
export const REMARK_RE = opens`thanks|thank you|good job|well done|nice work|sorry about|i (?:was|am) just|i'm just|i didn't mean to
  |(?:that|it|this|you)(?:'s|'re| is| are| was| were) (?:(?:so|too|really|very|quite) )?(?:close|fast|slow|scary|great|good|fine|cool|weird|amazing|impressive)
  |no (?:need to|clue|kidding|wonder|idea|rush|worries|problem|hurry|stress|luck|doubt|joke|longer|comment|one)|on (?:my way|second thoughts?|it)
  |in (?:a hurry|trouble|fact|general)|with pleasure|at (?:last|least)|for (?:now|real|sure|goodness|heaven's|god's)
  |only (?:joking|kidding|asking|testing)|to be (?:honest|fair)|from now on|change of|use your|my (?:bad|mistake|fault)
  |(?:give me )?(?:\d+|five|ten) (?:more )?(?:sec|second|min|minute|percent)s?$|hi|hello|bye|goodbye|good [^ ]+|already|(?:check|test|look|ask)ing
  |cheers|great|nice|cool|perfect|awesome|wow|phew|whoa|lovely|brilliant|shukriya|dhanya[^ ]+|namaste`;
/** Reads the raw words: "New York", "Leaving from Gatwick" and "example.com". */
export const NAMED_RE =
  /^(?:\S+\s)?(?:(?:in|on|at|to|from|for|with|via|by)\s)?\p{Lu}\S*(?<=\s\S+)(?:\s\p{Lu}\S*)*$|\w\.(?:com|org|net|io|in|co|app|dev)\b/u;
/** "Sam Jones", but not "got it" and "tell me". */
export const PRONOUN_RE = holds`${PRONOUN}|your|yourself|moxel|ottervale`;
