/**
 * NAME     drawing: asks to mark something on the screen, or to work something out in pen
 * PURPOSE  The same verbs also name app acts ("mark it as read"), phone calls ("ring mom") and idioms.
 * SCOPE    drawAsk, pointAsk, pointYields, crossMark, withoutCircleIdiom, isInkAsk
 */
import { normalize, type Transcript } from "../normalize.ts";
import { bareAsk } from "#main/shared/said-words/openers.ts";
import { after, anyOf, holds, opens, past, someWords, whole } from "#main/shared/patterns.ts";
import type { DrawMark } from "../verdict.ts";
import { APP_NAME, COLOUR, CONTROL, DRAW_FIGURE_RE } from "../vocabulary.ts";
import { DO_UI_HEAD_RE } from "./acts.ts";
import { isRemark } from "./plain-order.ts";

export interface DrawAsk {
  readonly intent: "point" | "teach";
  readonly mark?: DrawMark;
}

const CIRCLE_IDIOM_RE = /\b(circl(?:e|es|ed|ing))\s+(back)\b(?! (?:button|arrow|icon))/gi;
const CIRCLE_AS_GET: ReadonlyMap<string, string> = new Map([
  ["circles", "gets"],
  ["circled", "got"],
  ["circling", "getting"],
]);

const POINT_LOST_OWN_RE = holds`(?:where(?:'?s| is| are| did i (?:put|save|leave))|find|locate|lost|misplaced
  |looking for) (?:my|our) ((?:(?!(?:and|can|could|please|in|on|from|for|i) )[^ ]+ ){0,3}
  (?!(?:and|can|could|please|in|on|from|for|i)(?: |$))[^ ]+)`;
export const POINT_LOST_UI_RE = holds`${CONTROL}|window|pointer|mouse|popup|pop up|badge|dot|thing(?:y|ie)`;
const POINT_LOST_FILE_RE = holds`(?:file|photo|picture|document|doc|scan|pdf|report|invoice|receipt|essay|contract
  |presentation|spreadsheet|screenshot|video|recording|draft|ticket|statement|note|resume|return)s?|cv`;
const POINT_LOST_ASKED_RE = holds`(?:find|get|open|locate|look for|search for) (?:it|them)`;
const POINT_COLOUR_TEXT_RE = holds`(?:text|font) colou?r to|colou?r of (?:the|this|my) (?:text|font)
  |(?:make|turn|colou?r|highlight|underline|mark) ${someWords(1, 5)}in ${COLOUR} (?:text|font)
  |(?:make|turn|colou?r) ${someWords(0, 2)}(?:text|font|words?|heading|title) ${COLOUR}`;

const DRAW_IDIOM_RE = holds`draw (?:(?:an?|the|your own|any|some) )?(?:conclusions?|blank|comparison|parallel|attention
  |inspiration|curtains)|draw the line|draw up|mark my words|cross (?:my|your) (?:fingers|heart|mind)|rings? a bell
  |cross that bridge|strike a|ticks? (?:me off|all the boxes)|underline the importance|highlight reel
  |point (?:taken|being|is)`;
const DRAW_SHOW_LESSON_RE = opens`(?:draw|sketch|illustrate|diagram|plot|graph|visuali[sz]e)(?: me| us| out)?
    (?: (?:how|why|what)| ${someWords(0, 6)}(?:to (?:show|explain)|showing|explaining))
  |show (?:me|us) ${someWords(0, 6)}(?:with|in|as) a (?:drawing|diagram|sketch)`;
const DRAW_CIRCLE_BACK_RE = opens`circle back`;
const BOARD = anyOf`on (?:the|my) (?:screen|board|whiteboard)`;
const DRAW_WRITE_RE = opens`(?:write|jot|scribble|spell) ${someWords(0, 12)}(?:${BOARD}|with your pen|by hand)
  |write (?:it|that|this) out`;
const DRAW_WRITE_FIELD_RE = holds`(?:in|into) (?:the|this|that|my|an?) ${someWords(0, 2)}
  (?:field|box|form|cell|bar|document|doc|note|e ?mail|message|chat)`;
const DRAW_SUM_RE = opens`(?:work out|work through|solve|simplify|factori[sz]e|factor|differentiate|integrate)
    (?= ${someWords(0, 4)}(?:\d\w*|[xyz]|sum|problem|question|equation|maths?)(?: |$)| (?:this|it|that)(?: one)?$)
  |(?:add up|multiply|divide|subtract)(?= (?:\d+|these|those|them|the numbers))|work (?:it|this|that) out
  |do (?:the|this) (?:sum|maths?)|calculate(?= ${someWords(1, 10)}(?:step by step|${BOARD}))`;
const DRAW_SUM_PLACE_RE = holds`(?:in|into|on|using) (?:(?:the|this|my|a) )?(?:cell|column|row|spreadsheet|sheet
  |calculator|${APP_NAME})|column [a-z]`;
const DRAW_AROUND_RE = opens`(?:draw|put|make|place|add) (?:me )?(?:an? )?(?:(?:big|little|small|${COLOUR}) )?
  (circle|ring|oval|box|rectangle|square|line|arrow|check ?mark|tick|cross|x|star)
  (?: (?:around|round|through|across|under|underneath|below|beneath|beside|next to|by|over|on|at|to|pointing (?:at|to)))(?= )`;
const DRAW_AROUND_MARK: ReadonlyMap<string, DrawMark> = new Map([
  ["circle", "ring"],
  ["ring", "ring"],
  ["oval", "ring"],
  ["box", "box"],
  ["rectangle", "box"],
  ["square", "box"],
  ["tick", "tick"],
  ["check mark", "tick"],
  ["checkmark", "tick"],
  ["x", "cross"],
]);

/** An object must follow: "number the steps" marks, "number seven" and "Mark Twain" do not. */
const OBJECT = anyOf`(?= (?:the|this|that|these|those|it|them|each|every|all|both|any|my|our|where|what|which)(?: |$))`;
const DRAW_MARK_RES: readonly { re: RegExp; mark?: DrawMark }[] = [
  { re: opens`(?:circle|encircle|ring)(?= )`, mark: "ring" },
  { re: opens`underline(?= )`, mark: "underline" },
  { re: opens`highlight(?= )`, mark: "highlight" },
  { re: opens`strike(?: out| through| off|${OBJECT})|strikethrough`, mark: "strike" },
  { re: opens`cross(?: out| off|${OBJECT}|(?= ${someWords(1, 3)}(?:out|off)\b))`, mark: "cross" },
  { re: opens`tick(?: off)?(?= )`, mark: "tick" },
  { re: opens`(?:mark|label|number|annotate)(?: up)?${OBJECT}` },
];
const DRAW_CALL_RE = opens`(?:up )?(?:me|him|her|us|mom|mum|dad|home|back|\d+
  |my (?:mom|mum|mother|dad|father|wife|husband|brother|sister|friend|boss))|[^ ]+ (?:back|up)`;
const DRAW_RING_CALL_RE = opens`(?!(?:the|this|that|these|those|it|each|every|all|both|around|round|where|what)(?: |$))[^ ]+
  |the (?:office|doctor|bank|school|restaurant|shop|hotel|clinic|plumber|landlord|police|vet|garage|neighbours?|lawyer|solicitor
    |babysitter|cleaner|builder|hairdresser|teacher|surgery|pharmacy|council|airline|reception|[a-z]+ician|[a-z]{3,}ist|[a-z]+smith)
  |the ${someWords(1, 3)}(?:and|to) (?:ask|tell|say|see|check|find out|book|order|let)`;
const CROSS_TEXT_RE = holds`(?:word|line|sentence|paragraph|phrase|heading|title|name|number|letter|typo|date|total)s?|text`;
const CROSS_THING_RE = holds`${CONTROL}|(?:picture|image|photo|shape|answer|one|box|chart)s?`;
const DRAW_ACT_RE = holds`as [^ ]+|(?:read|unread|done|complete|completed|spam|junk|important|urgent)$`;
const DRAW_ON_SCREEN_RE = holds`on (?:the |my )?screen|with (?:your|the|a) pen|in (?:pen|ink)`;
const DRAW_THROUGHOUT_RE = holds`throughout|everywhere|(?:every|all|each) (?:the )?(?:instance|occurrence|mention)s?
  |(?:whole|entire) (?:document|doc|file|essay|pdf|spreadsheet)`;
const DRAW_MARK_NOTE_RE = holds`down|(?:my|the) (?:calendar|diary|schedule|attendance)`;
const DRAW_LABEL_APP_RE = holds`(?:e ?mail|message|file|folder|thread|issue|ticket|conversation)s?|gmail|inbox|mail`;
const DRAW_LIST_RE = holds`(?:off|on|from|in) (?:my|the|our) ${someWords(0, 2)}(?:list|checklist|reminders|to ?dos?)
  |(?:task|reminder|to ?do)s?`;
const BOX_LEAD_RE = /^(?:(?:the|this|that|these|those|it|each|every|all|both|my|our|your) )+/;
const DRAW_BOX_RE = opens`${someWords(0, 3)}(?:check ?|tick ?)?box(?:es)?`;
const FORMAT_LEAD_RE = opens`the|this|that|these|those|my|our|your|all|each`;
const DRAW_FORMAT_RE = opens`(?:the )?(?:pages?|slides?|list|rows|headings|chapters|sections|lines|bullets)`;
const PARTS = anyOf`parts?|bones|organs|layers|stages`;
const PARTS_OF_RE = holds`${PARTS} of`;
const PARTS_RE = holds`${PARTS}`;

const PEN_RE = opens`draw|sketch|doodle|illustrate|plot|graph|diagram|visuali[sz]e`;
export const WHERE_WHICH_RE = holds`where(?:'?s)?|which`;
export const POINT_ANCHOR_RE = holds`${CONTROL}|thing(?:y|ie)?|click|press|tap|on (?:the|my|this) (?:screen|page)|(?<!(?:around|near|round|from) )here
  |in (?:this (?:app|window)|${APP_NAME})`;
const POINT_RE = opens`point(?: me)? (?:at|to|out|towards?)|point (?:it|that|them) out|show (?:me|us) (?:where|which)`;
const SEEK_RE = holds`^(?:find|locate|spot|show me)|(?:can'?t|cannot|don'?t) (?:find|see)|looking for`;
const WHAT_TO_CLICK_RE = whole`what (?:button |icon )?(?:do|should) i (?:click|press|tap)(?: on)?(?: next| now| here| to [^ ]+(?: [^ ]+){0,6})?`;
/** Places that apps show, and commands that people look for by name. */
const WHERE_IN_APP_RE = holds`where(?:'?s| is| are| (?:do|can) i (?:find|see)) (?:(?:the|my) )?
  (?:photos|documents|downloads|bookmarks|drafts|history|trash|layers|filters|save|export|share|print|undo|search
  |reply|redo|send|total|mistake|error|typo)|where (?:do|can) i (?:type|enter|sign|log|change|turn|upload|add)
  |where (?:do|should) i put (?:in )?(?:my|the|an?) ${someWords(0, 2)}(?:code|name|address|number|details|password
    |e ?mail|date|signature|title|link)`;

/** The raw words with "circle back" read as "get back". "circle Back" names the Back control and stays. */
export function withoutCircleIdiom(transcript?: Transcript): string {
  return (transcript ?? "").replace(CIRCLE_IDIOM_RE, (said, verb: string, back: string) =>
    verb.startsWith("c") && back === "Back"
      ? said
      : `${CIRCLE_AS_GET.get(verb.toLowerCase()) ?? "get"} ${back}`,
  );
}

/** The words are about a lost file or the colour of text, which no pen helps with. */
export function pointYields(text: string): boolean {
  const lost = POINT_LOST_OWN_RE.exec(text);
  const thing = lost?.[1]?.trim() ?? "";
  if (lost && !POINT_LOST_UI_RE.test(thing)) {
    // "My photos" alone is a place that an app shows; "my holiday photos" are files.
    const inFile = POINT_LOST_FILE_RE.test(thing) && !/^[a-z]+s$/.test(thing);
    if (inFile || POINT_LOST_ASKED_RE.test(after(lost))) return true;
  }
  return POINT_COLOUR_TEXT_RE.test(text);
}

export function drawAsk(text: string): DrawAsk | null {
  if (pointYields(text) || DRAW_IDIOM_RE.test(text)) return null;
  const ask = bareAsk(text);
  if (DRAW_SHOW_LESSON_RE.test(ask)) return { intent: "teach" };
  if (DRAW_CIRCLE_BACK_RE.test(ask)) return pointWith("ring");
  if (DRAW_WRITE_RE.test(ask) && !DRAW_WRITE_FIELD_RE.test(ask)) return { intent: "teach" };
  const sum = DRAW_SUM_RE.exec(ask);
  if (sum && !DRAW_SUM_PLACE_RE.test(after(sum))) return { intent: "teach" };

  const around = DRAW_AROUND_RE.exec(ask);
  if (around) {
    const object = after(around);
    return DRAW_FIGURE_RE.test(object) ? null : pointWith(shapeMark(around[1] ?? "", object, text));
  }
  if (isRemark(ask)) return null;
  for (const { re, mark } of DRAW_MARK_RES) {
    const phrase = re.exec(ask);
    if (phrase) return markingAsk(phrase[0], after(phrase), mark);
  }
  return null;
}

/** An ask to draw a picture or a figure, as opposed to a mark on something that is there. */
export function sketchAsk(text: string): boolean {
  const ask = bareAsk(text);
  return PEN_RE.test(ask) && !DRAW_IDIOM_RE.test(ask) && !isRemark(ask);
}

/** An ask to be shown where something is on the screen. */
export function pointAsk(text: string): boolean {
  if (pointYields(text) || DRAW_IDIOM_RE.test(text)) return false;
  const ask = bareAsk(text);
  if (POINT_RE.test(ask) || WHERE_IN_APP_RE.test(ask)) return true;
  if (WHERE_WHICH_RE.test(ask) && POINT_ANCHOR_RE.test(ask)) return true;
  const seek = SEEK_RE.exec(ask);
  return WHAT_TO_CLICK_RE.test(ask) || (seek !== null && DO_UI_HEAD_RE.test(after(seek)));
}

/** True for words that ask for ink on the screen. */
export function isInkAsk(transcript?: Transcript): boolean {
  const { text } = normalize(withoutCircleIdiom(transcript));
  return drawAsk(text) !== null || sketchAsk(text);
}

/** Text is struck through, a thing is crossed. */
export function crossMark(object: string, fallback: "cross" | "strike" = "cross"): DrawMark {
  if (CROSS_TEXT_RE.test(object)) return "strike";
  return CROSS_THING_RE.test(object) ? "cross" : fallback;
}

function shapeMark(shape: string, object: string, text: string): DrawMark | undefined {
  if (shape === "line") return /\b(?:through|across)\b/.test(text) ? "strike" : "underline";
  return shape === "cross" ? crossMark(object) : DRAW_AROUND_MARK.get(shape);
}

function markingAsk(phrase: string, object: string, mark: DrawMark | undefined): DrawAsk | null {
  const [verb = ""] = phrase.split(" ");
  if (verb === "ring" && DRAW_CALL_RE.test(object)) return null;
  if ((verb === "mark" || verb === "label") && DRAW_ACT_RE.test(object)) return null;
  if (verb === "label" && PARTS_OF_RE.test(object)) return { intent: "teach" };
  if (!DRAW_ON_SCREEN_RE.test(object) && actsInApp(verb, object)) return null;
  if (verb === "tick" && DRAW_BOX_RE.test(past(BOX_LEAD_RE, object))) return null;
  if (verb === "number" && DRAW_FORMAT_RE.test(past(FORMAT_LEAD_RE, object))) return null;
  if (verb === "label" && (PARTS_RE.test(object) || DRAW_FIGURE_RE.test(object))) {
    return { intent: "teach" };
  }
  if (verb !== "cross") return pointWith(mark);
  return pointWith(crossMark(object, phrase === "cross off" ? "strike" : "cross"));
}

/** The readings of a marking verb that hold unless the words place the mark on the screen. */
function actsInApp(verb: string, object: string): boolean {
  switch (verb) {
    case "ring":
      return (
        DRAW_RING_CALL_RE.test(object) &&
        !CROSS_TEXT_RE.test(object) &&
        !CROSS_THING_RE.test(object)
      );
    case "mark":
      return DRAW_THROUGHOUT_RE.test(object) || DRAW_MARK_NOTE_RE.test(object);
    case "highlight":
    case "underline":
      return DRAW_THROUGHOUT_RE.test(object);
    case "label":
      return DRAW_LABEL_APP_RE.test(object);
    case "tick":
    case "cross":
    case "strike":
      return DRAW_LIST_RE.test(object);
    default:
      return false;
  }
}

function pointWith(mark: DrawMark | undefined): DrawAsk {
  return mark ? { intent: "point", mark } : { intent: "point" };
}
