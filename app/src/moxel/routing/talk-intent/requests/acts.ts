/**
 * NAME     acts: whether an ask opens on something that a computer does
 * PURPOSE  The verb alone cannot tell: "find me a hotel" is an act, "find the save button" asks for a pointer.
 * SCOPE    actsVerb, actsAsIs, actsAlone, actTogether, and the words that look like an act and are none
 */
import { normalize, type Transcript } from "../normalize.ts";
import { bareAsk, LEAD } from "../openers.ts";
import { after, anyOf, holds, opens, past, someWords, whole } from "#main/shared/patterns.ts";
import { stepGoesSomewhere } from "../questions/places.ts";
import { APP_NAME, CONTROL, LESSON_RE, SUBJECT_WORD_RE } from "../vocabulary.ts";
import { DO_SHAPED } from "./do-shaped.ts";

const DO_ALONE_RE = whole`(?:(?:undo|redo|copy|paste|save|print|refresh|reload|mute|unmute|play|pause|skip|shuffle
    |minimi[sz]e|maximi[sz]e)(?: it| that| this)?|select all|zoom (?:in|out)|page (?:up|down)|go (?:back|forward)
    |scroll(?: back)?(?: up| down| left| right| to the (?:top|bottom|end))?|(?:log|sign) (?:in|out|off)
    |(?:go |exit )?full ?screen|hang up|shut down|restart|reboot)
  (?: please| now| again| for me| a bit| a little| more| some more){0,3}`;

export const DO_VERB = anyOf`open|reopen|launch|close|quit|force quit|exit|(?:double |right )?click|press|tap
  |select|deselect|uncheck|toggle|type|enter|paste|copy|cut|delete|remove|erase|trash|discard|undo|redo|send
  |resend|e ?mail|text|message|dm|ping|whatsapp|reply|respond to|forward|call|phone|dial|facetime|search|google
  |look (?:up|for)|browse|play|resume|skip|shuffle|queue|rewind|fast forward|download|upload|install|uninstall
  |save|print|scan|rename|move|drag|create|add|insert|attach|share|post|tweet|retweet|publish|book|reserve
  |order|reorder|buy|purchase|shop for|pay|transfer|renew|schedule|reschedule|cancel|archive|snooze|flag|star
  |mute|unmute|minimi[sz]e|maximi[sz]e|resize|scroll|zoom (?:in|out|to)|refresh|reload|navigate to|visit
  |(?:go|head|hop|jump|switch)(?: back| over)? (?:to|on|onto|into)|(?:pull|bring|fire|start) up|take me to
  |fill(?: in| out)?|(?:sign|log) (?:in|into|on|onto|out|up)|login|submit|export|import|convert|sort|filter
  |organi[sz]e|arrange|rearrange|(?:clean|tidy|back|free) up|tidy|empty|change|increase|decrease|raise|lower
  |reduce|dim|brighten|adjust|enable|disable|activate|deactivate|connect|disconnect|pair|lock|unlock|restart
  |reboot|shut down|eject|reset|restore|sync|update|upgrade|like|follow|unfollow|subscribe|unsubscribe|block
  |unblock|bookmark|pin|unpin|hide|unhide|dismiss|duplicate|compress|zip|unzip|extract|merge|join|invite|accept
  |decline|rsvp|approve|apply|draft|compose|format|bold|italici[sz]e|indent|align|cent(?:er|re)|replace|crop
  |rotate|trim|edit|freeze|screenshot|get rid of|run(?= the| my| this| all| npm)|track(?= my| the)
  |leave(?= the (?:meeting|call|group|channel))|(?:take|grab) an? (?:screen ?shot|photo|picture|selfie)(?=$| )`;
const DO_VERB_RE = opens`${DO_VERB} [^ ]+|(?:take|grab) a screen ?shot`;

const DO_FIND_RE = opens`(?:find|locate)(?! out)(?: me| us)?(?= )`;
const DO_SHOW_RE = opens`show(?: me| us)?(?= )`;
/** What is known or thought up is told, and what is on the computer is fetched. */
const DO_TOLD = anyOf`(?:(?:phone|mobile|cell|fax|reference|account|customer|order|invoice|tracking|model|serial|house) )?number
  |(?:(?:e ?mail|postal|home|web) )?address|birthday|opening (?:hours|times)|password|quote|headline|topic|argument|idea|passage`;
const DO_TOLD_RE = opens`(?!.{0,200} (?:online|on (?:the (?:web|internet|map|site|website|screen)|google|maps)|in (?:my|the) (?:e ?mails?|mail|inbox|files?|documents|downloads|contacts|calendar)|and)(?: |$))${someWords(0, 3)}${DO_TOLD}
    (?=$| (?:of|for|from|by|about|in|on|that|where|to|we|i|they|he|she)(?: |$))
  |(?:the|my|our|any|some|all) ${someWords(0, 2)}(?:notes|minutes) (?:of|from|about|for|on)`;
const DO_LOOK_UP_RE = opens`look (?:up|for)(?= )`;
const DO_SHOW_PLACE_RE = opens`(?:(?:the|my) )?(?:desktop|downloads|documents|trash|inbox|${APP_NAME}
  |${someWords(0, 2)}(?:folder|website|site|app)|directions|the way to|hidden files)`;
const DO_SHOW_CONTENT_RE = opens`(?:all )?my [^ ]+|(?!how |what |where |why |which )${someWords(0, 3)}
  (?:photos|pictures|images|videos|e ?mails|files|flights|hotels|restaurants|recipes|reviews|near me)`;
const DO_LESSON_RE = holds`${LESSON_RE.source}|^[xyz]$|the (?:value|slope|mean|median|average|sum|roots?|limit
  |answer|solution|probability|angle|radius|gradient|meaning|difference)|synonyms?|(?:a|another|better) word`;
export const DO_UI_HEAD_RE = opens`(?!an? |some )${someWords(0, 4)}(?:${CONTROL}|on (?:the|my|this) (?:screen|page))
  |(?:the|my|any|all the) (?:[^ ]+ )?(?:mistake|error|typo|bug|problem)s?`;
const DO_CHAIN_FIND_RE = new RegExp(
  `^(${someWords(1, 10)})(?:and then|and|then) (?:find|show)(?: me)? `,
);
const DO_CHAIN_SCREEN_RE = holds`(?:this|the|my) screen|this (?:page|window|tab)|here`;

/** Requests that no act verb leads, and marking verbs that the drawing rule has passed over. */
export const DO_SHAPE_RE = opens`(?:volume|brightness|sound) (?:up|down|to \d+)
  |(?:wi ?fi|bluetooth|dark mode|do not disturb|night shift) (?:on|off)$
  |new (?:tab|window|folder|note|document|e ?mail)(?: please)?$|(?:next|previous) (?:song|track|tab|slide|episode)
  |directions to|wake me(?: up)? (?:at|in)|timer for|let (?!me |us )${someWords(1, 2)}know
  |(?:tell|ask) (?!me |us |yourself )${someWords(1, 2)}(?:that|i|i'm|i'll|we|we're|we'll|if|whether|to|the|my|our|it's)|check (?:me|us) in
  |(?:tick|untick|number|label|highlight|underline|cross|strike|ring) [^ ]+|check (?:the|this|that) ${someWords(0, 2)}box
  |mark ${someWords(1, 6)}(?:as [^ ]+|done|complete|read|unread)|(?:jot|note) down|write down|write to [^ ]+|answer (?!(?:me|us|this|that|it|these|those|the|my|all|everything|every|any|questions?) )${someWords(1, 2)}(?:that|with)
  |(?:set me|put) an? (?:reminder|alarm|timer)|don'?t let me forget|remind me (?:every|before|after|this|next|that)
  |take ${someWords(1, 4)}(?:off|out of|from) (?:the|my|our)|make me an? (?:list|table|copy|note)
  |write (?:an? [^ ]+ (?:reminder|e ?mail|mail|message|letter|reply|note|text) to(?! me(?: |$))|${someWords(1, 6)}on my|(?!(?:me|us|down|it|this|an?|the|(?:some|any|every)thing|code|python|javascript|html|sql|text|emails?|lines?|words?|questions?|poetry|lyrics|stories) )[^ ]+ that (?:i|he|she|we|they|it|you|the|my|our)(?=[ ']))
  |get (?:me|us) (?:an? (?:uber|cab|taxi|table))|bring back|switch (?:tabs|windows|accounts)
  |(?:start|kill|stop|pause|check|run) ${APP_NAME}|stop (?:streaming|broadcasting|sharing|downloading|uploading|syncing)|write ${someWords(1, 12)}(?:in|into) (?:the )?(?:cell|column|row)
  |(?:shoot|drop|fire off|write) (?!me )${someWords(0, 2)}an? (?:quick )?(?:e ?mail|mail|text|message|note|line|reply)
  |put ${someWords(1, 3)}(?:on (?:mute|silent|repeat|shuffle|do not disturb)|(?:in|into) (?:the|my|a))
  |hear some|i need an? (?:reminder|alarm|timer|cab|uber)`;

/** The opening verb is really a noun: "email is down", "zoom keeps crashing", "order of operations". */
export const STATEMENT_RE = opens`[^ ]+ (?:of|vs|versus|or)
  |(?!click |press |tap |add |insert |change |search |google )[^ ]+ (?:button|icon|key|rate|address|speed|limit|error)
  |(?!search |google |type |play |watch |tell |ask |remind |look )[^ ]+
    (?: (?!(?:the|an?|my|our|this|that|these|those|it|me|him|her|them|all|every|everything|to|if|what|whatever|which|who)
      (?: |$))[^ ]+){0,3}?
    (?: is| isn'?t| are| aren'?t| was| wasn'?t| were| has| hasn'?t| doesn'?t| didn'?t| won'?t| keeps| means| seems
      | looks| failed| stopped| took| takes| came| went| fell| dropped| crashed| broke| died| arrived| says| hurts| tastes
      | matters| worries| cost too| never (?:arrived|came|works?|worked)| not working| vs| versus| meaning| shortcut)
  |(?:search|google|play|type) (?:is|isn'?t|was|doesn'?t|won'?t|keeps|not working)`;

const CREATIVE = anyOf`poem|story|joke|haiku|limerick|riddle|rhyme|essay|summary|analogy|example|quiz|recipe
  |outline|name|motto|pun|speech|toast|(?:colou?r )?palette|(?:meal|workout|study|lesson) plan|itinerary|slogan|diagram`;

/** Everyday names of things whose first word is an act elsewhere. */
const THING = anyOf`open (?:air|day|end|letter|sandwich|mic)s?|close (?:to|by|friends?|relatives)|play (?:time|ground|date|area|dough|off)s?
  |press (?:release|freedom|conference|coverage)s?|text ?books?|type (?:o|a|b|ab)(?: (?:positive|negative|blood))?|copy ?(?:paper|right|machine)s?
  |order (?:confirmation|status|history)(?! (?:to|by))|cut (?:flowers|off date|glass)|pin (?:code|number)|export default
  |import (?:dut(?:y|ies)|tax(?:es)?|errors?)|share (?:prices?|holders?|capital)|post (?:used|code|war)|print (?:shop|quality|head|media)s?
  |call cent(?:re|er)s?|mail order|book (?:club|value|keeping|shop|store|fair)s?|pay (?:rise|raise|gap|day|slip)s?
  |save the date|run ?time|trash can|drag queens?|cancel culture|transfer (?:window|fee)s?|(?:download|upload) speeds?
  |launch (?:date|party)|reply rates?|update notes|block (?:party|chain)|track record`;
const SPOKEN_GAME = anyOf`i spy|hangman|trivia|(?:pub )?quiz|truth or dare|would you rather|never have i ever|word games?|charades
  |rock paper scissors|tic tac toe|chess|(?:the )?devil'?s?|(?:the |my )?(?:boss|interviewer|judge|examiner|opposing [^ ]+)`;

export const DO_NEVER_RE = opens`${STATEMENT_RE.source}|${THING}
  |[^ ]+ (?:what|who|which|where|why|how)$|(?!play |search |google |type |watch )[^ ]+ (?:nothing|nobody|no one|none)|add up (?:what|how|everything)|play (?:(?:an?|some|another|a round of) )?${SPOKEN_GAME}
  |share ${someWords(1, 6)}with (?:me|us)$
  |(?:delete|erase|remove|forget) ${someWords(0, 4)}(?:you (?:know|have|remember|saved?) (?:about|on|of) me|(?:from|in) your memory)
  |open (?:source|ended|minded|question|up about|to )|search engines?|play store|post office|text editors?
  |google (?:docs|sheets|slides|drive|chrome|maps|meet|calendar|photos)|type (?:\d|one|two) diabetes
  |(?:book|post|text|e ?mail|phone|message|format|filter|star|flag|print|lock|run|track|resume|draft|export|import)
    (?: recommendations?| suggestions?| ideas?| tips?| etiquette| numbers?$| wars| sizes?$)
  |play (?:chess|(?:the )?(?:guitar|piano)|devil|along|pretend|a game|(?:twenty|20) questions|${someWords(0, 3)}with me)
  |like (?!(?:this|that|the|these|those|his|her|their|my|all|every) |it$|[^ ]+'s )[^ ]+|like (?:this|that) one
  |(?:add|multiply|divide) (?:up )?\d+ (?:and|to|plus|by) \d+|(?:convert|change) (?:\d+|an?|one|two|five|ten) (?!pdf|file|photo|image)
    ${someWords(1, 3)}(?:to|into|in)
  |(?:create|draft|compose) (?:me )?an? (?:[^ ]+ )?${CREATIVE}
  |send (?:me|us) (?:an?|some|another) (?:[^ ]+ )?(?:${CREATIVE}|fact|tip|compliment)s?(?! (?:by|to|via|over|on|in|at) )|change (?:the (?:subject|topic)$|your|my mind)
  |call (?:me|it|yourself)|(?:share|lower|raise|open|close) your|share (?:some|an?) (?:[^ ]+ )?(?:tip|fact|thought|idea)s?
  |(?:update|fill|save|join|follow|text|phone) me|follow (?:up question|along|that|what)|pay attention|cut it out
  |(?:cancel|skip) (?:that|it)$|update on|move on$|play (?:nice|fair|it (?:safe|cool))
  |(?:add|share) (?:a (?:bit|little) |some )?more|(?:create|draft|compose) a list of|buy an? (?:house|home|flat)
  |(?:e ?mail|message|text|order|call|download|upload|update|export|import|print|scan|sync|post) (?:sent|received
    |delivered|finished|completed?|done|ended|available|confirmed|placed|shipped|accepted|declined|required)$
  |close (?:but (?:no|not)|though|try|not quite)|move on to (?:something
    |(?:the next|another) (?:part|point|topic|question|step|subject|section|problem|exercise|thing|one)$)
  |cut to the chase|(?:go|jump) (?:on|into (?:more )?detail)$|go on (?:then|please|about|with|tell|say)|make my day|cut (?:the crap|it short)|move over$|set the scene|ring any
  |(?:put|turn|make) (?:it|that|this) (?:in|into) ${someWords(1, 3)}(?:sentences?|words?|terms|english|poem|story|rap|song|bullet points?)$
  |go (?:back )?to (?:sleep|bed|hell|what|the (?:last|previous|first) (?:point|question|step|topic))|close (?:enough|call)
  |make (?:it|that|this) (?:make sense|simpler|easier|quick|stop|up)|turn (?:left|right|out)|put (?:it|that) (?:simply|another way|differently|this way)
  |start (?:the lesson|the explanation)|stop (?:this|the (?:lesson|task|walkthrough))$|remind me (?:about )?(?:what|how|why|who)
  |(?:cross|strike|ring|tick) (?:my|your|a (?:bell|balance|deal))|number (?:\d+|one|two|three)
  |(?:go through|fill(?: in| out)?) ${someWords(1, 4)}(?:in |out )?with me
  |${someWords(1, 8)}(?:if you were (?:me|in my)|in my (?:place|shoes|position))`;

/** The words open on an act in its base form. */
export function actsAsIs(words: string): boolean {
  const looked = DO_LOOK_UP_RE.exec(words);
  if (looked && DO_TOLD_RE.test(after(looked))) return false;
  return (
    DO_ALONE_RE.test(words) || DO_VERB_RE.test(words) || DO_SHAPED.some((re) => re.test(words))
  );
}

/** The ask, without its openers, opens on something that the computer does. */
export function actsVerb(rest: string): boolean {
  if (actsAsIs(rest)) return true;
  const find = DO_FIND_RE.exec(rest);
  if (find) return isFetched(after(find)) && !DO_TOLD_RE.test(after(find));
  const show = DO_SHOW_RE.exec(rest);
  if (show) {
    const shown = after(show);
    const isThere = DO_SHOW_PLACE_RE.test(shown) || DO_SHOW_CONTENT_RE.test(shown);
    return isThere && isFetched(shown) && !SUBJECT_WORD_RE.test(shown) && !DO_TOLD_RE.test(shown);
  }
  const chain = DO_CHAIN_FIND_RE.exec(rest);
  if (!chain) return false;
  const step = (chain[1] ?? "").trim();
  return stepGoesSomewhere(step) && !DO_CHAIN_SCREEN_RE.test(step) && isFetched(after(chain));
}

const TOGETHER_RE = opens`(?:${LEAD} ){0,8}(?:(?:can|could|shall|might) we|why don'?t (?:you|we)(?: just)?|(?:can|could|may) i(?= (?:see|hear) ))`;
const SHOWN_RE = opens`(?:see|hear|look at|have a look at) (?!if|what|how|why|you(?: |$))[^ ]+`;

/**
 * The act after "can we", "why don't you" or "may I see", or null. It may be asked of Moxel, or be a question: the
 * do-or-ask check decides.
 */
export function actTogether(text: string): string | null {
  if (!TOGETHER_RE.test(text)) return null;
  const act = past(TOGETHER_RE, text);
  return (actsVerb(act) || SHOWN_RE.test(act)) && !DO_NEVER_RE.test(act) ? act : null;
}

/** True for an act that needs no object, such as "undo" or "scroll down". */
export function actsAlone(transcript?: Transcript): boolean {
  return DO_ALONE_RE.test(bareAsk(normalize(transcript).text));
}

/** Neither a result to work out nor a control to point at. */
function isFetched(thing: string): boolean {
  return !DO_LESSON_RE.test(thing) && !DO_UI_HEAD_RE.test(thing);
}
