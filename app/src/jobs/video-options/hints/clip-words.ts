/**
 * NAME     clip-words: short clips and shapes in the user's words
 * NOTES    "a square video and three vertical clips" names two shapes: the clips' own phrase is read apart.
 */
import { anyOf, holds, holdsAll, singleSpaced } from "#main/shared/patterns.ts";
import { firstHint, type HintTable, NUMBER_ITEM, numberSaid, without } from "./words.ts";

export const MAX_CLIPS = 10;

const RATIO = /(?<![\w'])(?:9 16|16 9|4 5|1 1)(?![\w'])/g;

const ASPECT_HINTS: HintTable = [
  ["4:5", holds`4 5|portrait posts?|feed posts?`],
  ["9:16", holds`9 16|vertical(?:ly)?|portrait|tik ?toks?|shorts|reels?|instagram stories`],
  ["1:1", holds`1 1|squared?`],
  ["16:9", holds`16 9|wide ?screen|landscape|horizontal(?:ly)?`],
];

/** "not vertical" */
const REFUSED_SHAPE = holds`(?:no|not)(?: (?:want|need|make)(?: it| this| that)?)? (?:an? )?
  (?:4 5|9 16|1 1|16 9|vertical(?:ly)?|portrait|squared?|wide ?screen|landscape|horizontal(?:ly)?)`;

const KIND = anyOf`best|better|bite sized|funny|good|great|highlight|instagram|landscape|little|portrait|quick
  |short|shareable|social(?: media)?|square|teaser|tik ?tok|top|vertical|viral|wide(?:screen)?|youtube
  |9 16|16 9|4 5|1 1`;
const CLIPS = anyOf`clips|shorts|reels|tik ?toks|teasers|highlights|snippets`;
const CLIP = anyOf`clip|short|teaser|snippet|highlight`;
const MAKE = anyOf`make|cut|pull|create|get|give|find|want|need|add|and|plus|also|with|into`;

/** The length in "five 30 second clips" or "15 to 30 second clips". Its numbers don't count the clips. */
const CLIP_LENGTH = holdsAll`(?<!(?:my|that|the|this) )(?:${NUMBER_ITEM} (?:to|or) |[1-9]\d )?${NUMBER_ITEM} ?(?:seconds?|secs?|s|minutes?|mins?)
  (?= (?:${KIND} ){0,3}(?:${CLIPS}|${CLIP}))`;

const COUNT = holds`(${NUMBER_ITEM}) (?:of the )?(?:${KIND} ){0,3}${CLIPS}`;
const ONE_CLIP = holds`(?:${MAKE} (?:me |us |out )?|^)(?:an?|one|just one|a single|the) (?:${KIND} ){0,3}${CLIP}
  (?= (?:of|from|out|for|to|with|in|and|too|as well)|$|,)`;
const REFUSED = holds`(?:no|not cut(?: any)?) (?:${KIND} ){0,3}(?:${CLIPS}|reel)`;
const SOME_CLIPS = holds`(?:some|a few|a couple of|several|(?<!between )the|into|make|cut|get|${KIND}) (?:${KIND} ){0,3}${CLIPS}
  |${CLIPS} (?:from|of|out of)`;
const REEL = holds`(?:an?|one|the|highlight|show|sizzle) (?:${KIND} )?reel|reel of`;
const SHORT_FORM = holds`short form|shorts|reels?|tik ?toks?`;

/** They are there already: "edit these two clips", "the clips I shot yesterday", "make the highlights brighter". */
const NAMED_CLIPS = holds`(?:(?:edit|tighten|trim|shorten|use|take|combine|merge|join) (?:all )?(?:these|those|the|my|our)
  |(?:these|those|my|our)) (?:${NUMBER_ITEM} )?(?:${KIND} ){0,2}${CLIPS}
  |the (?:${NUMBER_ITEM} )?${CLIPS} (?:(?:that )?(?:i|we) |from (?:yesterday|today|this|last|my|our) )
  |make the ${CLIPS}(?= (?!(?:as|for|from|in|of|out|and|with|vertical|portrait|square|wide ?screen|landscape|horizontal)(?: |$)))`;

/** With the shape that follows it: "two clips in 9:16". */
const CLIP_PHRASE = holdsAll`(?:(?:${NUMBER_ITEM}|some|a few|an?|the) )?(?:${KIND} ){0,3}
  (?:${CLIPS}|clip|reel)(?: (?:in|as|for) (?:an? )?(?:${KIND}|reels|shorts))?`;

/** Null when no number of clips is said. */
function clipCount(words: string): number | null {
  const plain = words.replace(RATIO, "vertical");
  const said = COUNT.exec(plain)?.[1];
  if (said) {
    const count = numberSaid(said);
    return count > 0 ? Math.min(count, MAX_CLIPS) : null;
  }
  return ONE_CLIP.test(plain) ? 1 : null;
}

export interface ClipHints {
  aspect: string | null;
  aspectBesideClips: string | null;
  clipsShape: string | null;
  clips: number | null;
  clipsExplicit: boolean;
  shortForm: boolean;
  reel: boolean;
}

export function clipHints(given: string): ClipHints {
  const clipsUnsized = singleSpaced(given.replace(CLIP_LENGTH, ""));
  const words = without(clipsUnsized, REFUSED_SHAPE, REFUSED, NAMED_CLIPS);
  const count = clipCount(words);
  const reel = REEL.test(words);
  const asksSome = reel || SOME_CLIPS.test(words);
  const clips = count ?? (asksSome ? 3 : null);
  const besideClips = words.replace(CLIP_PHRASE, ",");
  const aspectBesideClips = firstHint(ASPECT_HINTS, besideClips);
  return {
    aspect: clips ? aspectBesideClips : firstHint(ASPECT_HINTS, words),
    aspectBesideClips,
    clipsShape: firstHint(ASPECT_HINTS, (words.match(CLIP_PHRASE) ?? []).join(" , ")),
    clips,
    clipsExplicit: count !== null,
    shortForm: SHORT_FORM.test(words),
    reel,
  };
}
