/**
 * NAME     acts: whether an ask opens on something that a computer does
 * PURPOSE  The verb alone cannot tell: "find me a hotel" is an act, "find the save button" asks for a pointer.
 * SCOPE    actsVerb, actsAsIs, actsAlone, actTogether. Whether such words are a plain order, plain-order.ts decides.
 */
import { normalize, type Transcript } from "../normalize.ts";
import { bareAsk, LEAD } from "#main/shared/said-words/openers.ts";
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
  return actsVerb(act) || SHOWN_RE.test(act) ? act : null;
}

/** True for an act that needs no object, such as "undo" or "scroll down". */
export function actsAlone(transcript?: Transcript): boolean {
  return DO_ALONE_RE.test(bareAsk(normalize(transcript).text));
}

/** Neither a result to work out nor a control to point at. */
function isFetched(thing: string): boolean {
  return !DO_LESSON_RE.test(thing) && !DO_UI_HEAD_RE.test(thing);
}
