/**
 * NAME     captions: what the words ask of the captions
 * SCOPE    The caption look table, captionHints for hintsFromWords, captionPasses, and captionLookChange
 */
import { anyOf, holds, someWords, whole } from "#main/shared/patterns.ts";
import type { OPTION_SETS } from "../option-sets.ts";
import {
  asksFor,
  firstHint,
  type HintTable,
  NUMBER_ITEM,
  numberSaid,
  plainWords,
  withoutRefused,
} from "./words.ts";

type Look = (typeof OPTION_SETS.captionLooks)[number];

export const CAP = anyOf`captions?|captioned|captioning|subtitles?|subtitled|subtitling`;
const CAPS = anyOf`captions|subtitles`;
/** "Drop the captions a bit lower", "remove the captions box", "no captions over my face" leave them on. */
const CAPS_CHANGED = anyOf`an? (?:bit|little)|slightly|down|lower|higher|up|box|background|outline|shadow|size|font|colou?r
  |(?:on|over|across) (?:my|his|her|our|their|the|any) (?:faces?|heads?|mouths?|eyes|logos?)`;
const STYLE = "(?: style| look)?";
const EACH = anyOf`each|every|the`;
const WORD = `${EACH} (?:spoken )?word`;

/** A look that only the Edit Studio offers, since it moves. */
export const MOTION_LOOKS: readonly Look[] = ["bounce", "rise", "soft-fade", "type-on"];

/** The first row that matches wins, so "no captions" beats every look. */
const CAPTION_HINTS: HintTable<Look> = [
  ["none", holds`no ${CAPS}(?! ${CAPS_CHANGED}(?![\w']))|not (?:caption|subtitle) (?:it|this)`],
  ["classic-yellow", holds`classic yellow|yellow ${CAP}|${CAP} in yellow`],
  [
    "word-box",
    holds`word ?box(?:es)?|boxed words?|(?:each|every) word in a box
      |a box (?:around|on|behind|over) ${WORD}`,
  ],
  ["karaoke", holds`karaoke`],
  ["bounce", holds`(?:bounce|bouncy|bouncing)${STYLE} ${CAP}|${CAP} that bounce(?: in)?`],
  ["rise", holds`(?:rising|slide up|sliding)${STYLE} ${CAP}|${CAP} that (?:rise|slide) (?:in|up)`],
  [
    "soft-fade",
    holds`(?:fading|fade in|soft)${STYLE} ${CAP}|${CAP} that fade (?:in and out|in|out)`,
  ],
  [
    "type-on",
    holds`(?:typed on|typed|typewriter|type on)${STYLE} ${CAP}|${CAP} (?:typed|that type) (?:on|out)
      |words? typed (?:on|out)`,
  ],
  ["stacked", holds`(?:stacked|two line|double line)${STYLE} ${CAP}|${CAP} (?:on|in) two lines`],
  ["bold-pop", holds`bold pop|(?:pop|popping|poppy)${STYLE} ${CAP}|${CAP} that pop`],
  ["neon", holds`neon|(?:glow|glowing|glowy) ${CAP}`],
  [
    "outline",
    holds`outline[ds]?${STYLE} ${CAP}|${CAP} with (?:an? )?(?:(?:thick|black|heavy|bold) )?outlines?`,
  ],
  [
    "headline",
    holds`headlines?${STYLE} ${CAP}|${CAP} like (?:a )?headlines?|meme(?: style)? ${CAP}`,
  ],
  ["news", holds`(?:breaking )?news${STYLE} ${CAP}|${CAP} (?:like|in) (?:(?:the|a) )?news${STYLE}`],
  ["podcast", holds`podcast${STYLE} ${CAP}|${CAP} (?:like|in) (?:(?:the|a) )?podcast${STYLE}`],
  [
    "minimal",
    holds`(?:minimal|minimalist)${STYLE} ${CAP}|understated ${CAP}|${CAP} (?:kept )?minimal`,
  ],
  ["boxed", holds`boxed|captions? (?:in|on|with) (?:an? )?(?:box|background|black bar)`],
  ["subtitle", holds`(?:small|subtle|film|movie|cinema|cinematic|classic)(?: style)? ${CAPS}`],
  ["clean", holds`(?:plain|simple|clean|basic|normal|regular|standard)(?: style)? ${CAPS}`],
  [
    "bold-highlight",
    holds`(?:bold|big|punchy|highlighted|animated|word by word) ${someWords(0, 2)}captions?
      |captions? (?:in bold|highlighted)|highlight ${WORD}s?`,
  ],
];
/** What is offered while the Edit Studio is off. */
const STILL_CAPTION_HINTS: HintTable<Look> = CAPTION_HINTS.filter(
  ([look]) => !MOTION_LOOKS.includes(look),
);

/** The look that is asked for, with the words that say so. */
export function lookSaid(words: string, isStudio: boolean): HintTable<Look>[number] | [] {
  const looks = isStudio ? CAPTION_HINTS : STILL_CAPTION_HINTS;
  const look = firstHint(looks, words);
  return looks.find(([value]) => value === look) ?? [];
}

const POLITE = "(?:(?:can you|could you|now|please) )*";
const ARTICLE = "(?:an? |my |the )?";
const CHANGE = `${POLITE}(?:(?:change|give me|have|make|set|show|switch|turn|use) )?${ARTICLE}`;
/** "Change the yellow captions" doesn't ask for yellow ones. */
const GIVE = `${POLITE}(?:(?:(?:change|switch) to|give me|have|make|set|show|use) )?${ARTICLE}`;
const SAID_CAPTIONS = "(?:captions?|subtitles?)";
const LOOK_NAME = "(?<look>[^ ]+(?: [^ ]+)??)";
const ENOUGH = "(?: instead)?(?: please)?";
/** Nothing but one look: "Make the title yellow, and check the captions" is about something else. */
const ONLY_A_LOOK = [
  whole`${CHANGE}${SAID_CAPTIONS}${STYLE}(?: to| in| into| as)?(?: the)? ${LOOK_NAME}${STYLE}${ENOUGH}`,
  whole`${GIVE}${LOOK_NAME}${STYLE} ${CAPS}${ENOUGH}`,
  whole`${GIVE}${LOOK_NAME}${STYLE} (?:for|on) (?:my |the )?${CAPS}${ENOUGH}`,
];

/** The look that a change to a made edit asks for. Null for words that ask for anything else, too. */
export function captionLookChange(text: string): Look | null {
  const words = plainWords(text);
  const names = ONLY_A_LOOK.map((said) => said.exec(words)?.groups?.["look"]);
  const isNamed = ([look]: HintTable<Look>[number]) =>
    look !== "none" &&
    names.some((name) => name === look.replace("-", " ") || `classic-${name}` === look);
  return CAPTION_HINTS.find(isNamed)?.[0] ?? null;
}

const ANIMATIONS: HintTable = [
  ["fill", holds`(?:words?|${WORD}) (?:fill|fills|filling)(?: in)?|fill in (?:each|every) word`],
  ["scale", holds`(?:words?|${WORD}) (?:grow|grows|growing)|(?:grow|scale) (?:each|every) word`],
  ["fade", holds`(?:words?|${WORD}) (?:fade|fades|fading)(?: in)?|fade in (?:each|every) word`],
  [
    "highlight",
    holds`highlight(?:ing)? (?:each|every) (?:spoken )?word
      |(?:each|every) (?:spoken )?word (?:is )?(?:highlighted|lit)`,
  ],
];
export const ANIMATION_WORDS = holds`(?:words?|${WORD}) (?:fade|fades|fading)(?: in)?
  |fade in (?:each|every) word`;

const TITLES: HintTable = [
  ["finalcut", holds`final cut(?:'s)? (?:own )?(?:subtitle|caption) titles?|subtitle title`],
  ["pack", holds`(?:my|our|the) (?:own )?(?:caption|subtitle|title) pack`],
];
const PACK_LOOKS = 10;
const PACK_ITEM = holds`(?:look|style|number|item) (${NUMBER_ITEM})`;
const KIDS = holds`for (?:my |our |the |small |young )?(?:kids|children)|(?:kid|child) friendly`;
const OWN_FILE = holds`(?:my|our) (?:own )?(?:srt|vtt|(?:caption|subtitle)s? file)
  |(?:use|with|from) my (?:own )?subtitles`;

export interface CaptionHints {
  captionTitle: string | null;
  packItem: number | null;
  animate: string | null;
  audience: string | null;
  ownSubtitles?: true;
}

export function captionHints(words: string, isStudio: boolean): CaptionHints {
  const captionTitle = firstHint(TITLES, words);
  const item = captionTitle === "pack" ? PACK_ITEM.exec(words)?.[1] : undefined;
  return {
    captionTitle,
    packItem: item && numberSaid(item) <= PACK_LOOKS ? numberSaid(item) || null : null,
    animate: firstHint(ANIMATIONS, words),
    audience: asksFor(KIDS, words) ? "kids" : null,
    ...(isStudio && asksFor(OWN_FILE, words) && { ownSubtitles: true }),
  };
}

// ---- Passes over the text

const SCRIPTS: HintTable = [
  [
    "roman",
    holds`(?:roman|latin|english) (?:letters|script|alphabet)|romani[sz]ed|transliterated?`,
  ],
  ["native", holds`(?:native|own|original|devanagari) (?:letters|script|alphabet)|devanagari`],
];
const BILINGUAL = holds`bilingual|both languages|two languages|dual language`;
const PROOFREAD = holds`proof ?read(?:ing)?|spell ?check|(?:check|fix|correct) (?:the |my |any )?
  (?:spelling|typos|caption (?:spelling|mistakes))`;
const KEYWORDS = holds`(?:light up|highlight|colou?r|pick out) (?:the )?(?:key ?|important )words
  |key ?words? (?:lit|highlighted|in colou?r)|lit key ?words`;
const EMOJI = holds`emojis?`;
const NO_EMOJI = holds`no emojis?`;

const FONTS = anyOf`comic sans(?: ms)?|times new roman|courier new|trebuchet ms|gill sans|open sans
  |arial|avenir(?: next)?|baskerville|didot|futura|garamond|georgia|helvetica(?: neue)?|impact|inter
  |lato|menlo|montserrat|optima|oswald|palatino|poppins|roboto|rockwell|tahoma|verdana`;
const FONT_PHRASES = [
  holds`(?:in|use|using|with) (${FONTS})`,
  holds`font (?:called|named|to) ((?:[^ ,]+ ?){1,2})`,
  holds`(?:in|use|using|with) (?:the |an? )?((?:[^ ,]+ ){1,3}?)font`,
];
const NOT_A_FONT = holds`a|any|another|big|bigger|bold|clean|clear|custom|different|easy|good|large|larger
  |my|new|nice|other|own|readable|same|simple|small|smaller|that|the|their|thick|thin|this|your
  |caption|subtitle`;

export interface CaptionPassHints {
  captionScript?: string;
  bilingual?: true;
  proofread?: true;
  keywords?: true;
  emoji?: true;
  captionFont?: string;
}

export function captionPasses(transcript: string): CaptionPassHints {
  const words = plainWords(transcript);
  const script = firstHint(SCRIPTS, words);
  const font = fontSaid(words);
  return {
    ...(script && { captionScript: script }),
    ...(asksFor(BILINGUAL, words) && { bilingual: true }),
    ...(asksFor(PROOFREAD, words) && { proofread: true }),
    ...(asksFor(KEYWORDS, words) && { keywords: true }),
    ...(EMOJI.test(words) && !NO_EMOJI.test(words) && { emoji: true }),
    ...(font && { captionFont: font }),
  };
}

/** "Comic Sans" */
function fontSaid(words: string): string | null {
  for (const phrase of FONT_PHRASES) {
    const said = phrase.exec(withoutRefused(phrase, words))?.[1]?.trim();
    if (said && !NOT_A_FONT.test(said))
      return said.replace(
        /(^| )(\p{Ll})/gu,
        (_, gap: string, letter: string) => gap + letter.toUpperCase(),
      );
  }
  return null;
}
