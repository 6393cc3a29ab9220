/**
 * NAME     wishes: wishes and complaints about an edit that name no editing action
 * PURPOSE  "The music is too loud" and "no captions, please" ask for a change as "turn the music down" does.
 * SCOPE    readWish. It reads normalised words without their openers.
 */
import { anyOf, holds, someWords, whole } from "../patterns.ts";
import { ELSEWHERE, IN_MOVIE } from "./movie-parts.ts";

// ---- What a wish speaks of

const OWNED = anyOf`the|my|his|her|their`;
/** "The", "the very last" */
const FEW_WORDS = someWords(0, 4);
const REST = "(?: .+)?";

// ---- How it is, or should be

const A_BIT = `${anyOf`(?:a (?:bit|little)|slightly|much|way|still|just|really|far|kinda|kind of) `}*`;
const BIGGER = anyOf`bigger|smaller|louder|quieter|shorter|longer|brighter|darker|warmer|cooler|calmer|faster|slower
  |tighter|clearer|softer|snappier|happier|sadder|funnier|colder|sharper`;
const LONG = anyOf`long|short|slow|fast|dark|bright|loud|quiet|busy|choppy|jumpy`;
const NOT_PRAISE = `(?!${anyOf`great|good|lovely|perfect|nice|amazing|fine|beautiful|fantastic|brilliant|cool|so good`}(?: |$)).+`;
const SHAPE = anyOf`vertical|horizontal|square|landscape|portrait|(?:in )?monochrome
  |(?:under |about |exactly |only )?(?:an?|one|two|three|\d+|thirty|sixty|ninety) (?:seconds?|minutes?)(?: long)?`;

// ---- The wishes

/** "No captions", "there are too many zooms in it", "I'd rather have it without music" */
const MORE_OR_LESS = anyOf`(?:i'd (?:rather|prefer)(?: have)?(?: it)? )?(?:there(?:'s| is| are| was) )?${A_BIT}
  (?:no|not|without|with|less|fewer|more|only|skip(?! to )|too many|too much|not enough) ${FEW_WORDS}(?!words?(?: |$))${IN_MOVIE}${REST}`;
/** "Too long", "it's way too loud" */
const TOO = anyOf`(?:it's |that's |it is |this is )?${A_BIT}too ${LONG}${REST}`;
/** "You forgot the logo", "you cut off my last word" */
const YOU_DID = anyOf`you (?:missed|forgot) (?:the|an?) ${FEW_WORDS}${IN_MOVIE}${REST}|you (?:cut off|left in|cut out|cut too) .+`;
/** "The title is spelled wrong" */
const SPELLED = anyOf`(?:.+ )?(?:spelled|spelt) (?:wrong|with) ?.*`;

/** "Can the music be quieter", "louder", "I need it under a minute" */
const IT_SHOULD_BE = anyOf`(?:(?:i|we) (?:want|need)|i'd like|get) it|(?:it|the (?:edit|video|film|movie)) (?:should|has to|needs to|must) be|i'd rather have it|(?:can|could) it be`;
const SHOULD_BE = anyOf`(?:can|could|should|couldn't|shouldn't) ${OWNED} ${FEW_WORDS}${IN_MOVIE} (?:be|come|go|move|start|end) .+|${OWNED} ${FEW_WORDS}${IN_MOVIE}(?: .+?)?? should .+
  |${A_BIT}(?:${BIGGER}|(?:more|less) (?:colou?rful|dramatic|boring|zooming|music))
  |(?:(?:i|we) (?:want|need|'d like)|i'd like|get) (?:it )?${A_BIT}${BIGGER}${REST}
  |${IT_SHOULD_BE} (?:down to |to be )?(?:${A_BIT}${BIGGER}|${SHAPE})${REST}
  |(?:in )?monochrome`;
/** "I don't like the font", "another song", "something calmer for the ending" */
const DISLIKE = anyOf`(?:i|we) (?:really |still )?(?:don't like|hate|liked|preferred|prefer|want|miss)|i'd like`;
const OTHER = anyOf`${DISLIKE} (?:the|that|this) ${FEW_WORDS}(?:${IN_MOVIE}|version|joke)${REST}
  |(?:(?:an?|some) ?)?(?:another|different|other|new|better|nicer|wrong|${BIGGER}) ${IN_MOVIE}
  |(?:maybe )?something (?:\w+er for the ${IN_MOVIE}${REST}|more [^ ]+)`;
/** "Can it start with the joke", "end on the boat" */
const STARTS_WITH = anyOf`(?:can|could|let) it (?:start|end|open) .+
  |(?:start|begin|open|end|finish) (?:it |the (?:video|film|edit) )?(?:with|on) (?:the|my|our|a|his|her) .+`;
/** "Slow motion for the jump", "hide my address", "go back to the old version" */
const DO = anyOf`slow motion (?:for|on|at|in) .+|(?!zoom in )${IN_MOVIE} (?:in|at|on|with) .+|hide (?:(?:my|his|her|their|our) .+|the (?:address|names?|faces?|plates?|numbers?|logos?)(?: .+)?)|let it fade .+
  |undo (?:the|that|my) (?:last )?change|go back to the (?:old|first|last|previous) .+`;

const WISHES_RE = whole`${MORE_OR_LESS}|${TOO}|${YOU_DID}|${SPELLED}|${SHOULD_BE}|${OTHER}|${STARTS_WITH}|${DO}`;

// ---- Remarks, which may be about something else

/** "There's still a long pause at the start" */
const FLAW = anyOf`there(?:'s| is| are) (?:still )?(?:an?|some|lots of) ${FEW_WORDS}
  (?:pauses?|black screen|typos?|hiss|noise|gap|hum|echo|glitch)${REST}`;
/** "The intro's way too long", "the captions cover my face" */
const PART_IS = anyOf`(?:i think |i feel like )?(?:${OWNED}|that|those|these|our) ${FEW_WORDS}${IN_MOVIE}(?: .+?)??
  (?:'s| is| are| isn't| aren't| feels?| sounds?| looks?| seems?| need(?:s|ing)?| covers?| don't| doesn't| keeps?) ${NOT_PRAISE}`;
/** "It's really slow" */
const IT_IS = anyOf`(?:it's|it is|it looks) (?:a (?:bit|little)|kinda|kind of|really|very) (?:${LONG}|boring)`;
/** "I can't hear the birds" */
const NOT_HEARD = anyOf`(?:i|you|we|nobody) (?:can't|can|cannot) (?:hear|read|see) (?!(?:you|me|it|this|that|them)$).+`;

/** It could be the computer's sound. */
const LOUDNESS = "turn it (?:up|down)";

const REMARKS_RE = whole`${FLAW}|${PART_IS}|${IT_IS}|${NOT_HEARD}|${LOUDNESS}`;
/** Makes a remark a wish: "the captions are too small", but not "my voice is gone". */
const FAULT_RE = holds`too [^ ]+|enough|wrong|needs?|covers?|pauses?|typos?|boring|dull|ugly|shaky`;

/** The patterns try many ways to read a long turn. */
const MAX_LENGTH = 120;

/** A "wish" asks for a change. A "remark" does only if the edit is what the user speaks of. */
export function readWish(words: string): "wish" | "remark" | null {
  if (words.length > MAX_LENGTH || ELSEWHERE.test(words)) return null;
  const said = words.replace(/(?: (?:please|a bit|a little))+$/, "");
  if (WISHES_RE.test(said)) return "wish";
  if (!REMARKS_RE.test(said)) return null;
  return FAULT_RE.test(said) ? "wish" : "remark";
}
