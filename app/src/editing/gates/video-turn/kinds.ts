/**
 * NAME     kinds: what can be asked of a movie that is in front, or that the words name
 * NOTES    The movie is known here, so plainer words count than in quiet-kinds.ts.
 */
import { anyOf, opens, someWords } from "#main/shared/patterns.ts";
import { ZOOM_ON } from "./commands.ts";
import { type Kinds, LENGTH, PIECE, QUIET_KINDS, STRETCH } from "./quiet-kinds.ts";

/**
 * The same list stands in commands.ts and quiet-kinds.ts. Each file has its own copy, so a word
 * added here does not reach the patterns there.
 */
const PRONOUN = anyOf`it|this|that`;
/**
 * One free word may stand before the noun: "my wedding video" fits as "my", "wedding", "video",
 * and a bare "video" fits as well. "My old wedding video" has two words in between and does not.
 * "Cut" and "edit" count as nouns here, though elsewhere they are verbs.
 */
const MOVIE = anyOf`(?:(?:the|this|that|my|our) )?(?:[^ ]+ )?(?:video|videos|clip|footage|recording|film|movie|vlog|interview|podcast|talk|lecture|webinar|screencast|reel|cut|edit)`;
/** What is said in a recording. */
const SPOKEN = anyOf`(?:questions?|answers?|jokes?|anecdotes?)(?! marks?(?: |$))`;
/**
 * What an order can be aimed at. The alternatives overlap, and the words after the target decide
 * between them: in "make this video shorter" the pronoun "this" is tried first, fails because
 * "shorter" does not follow it, and the match falls back to "this video". In "make the ending
 * darker" it is the stretch that fits.
 */
const TARGET = anyOf`${PRONOUN}|${MOVIE}|${STRETCH}`;
/**
 * Optional filler of up to `words` words. The patterns write the next word directly after it, with
 * no space between, because the space belongs to the filler. A space added there would break the
 * match.
 */
const some = (words: number): string => someWords(0, words);

/** What is done to something that the movie has already. "Make a song" asks for something else. */
const CHANGING = anyOf`(?:make|turn|bring|put|move|set) (?:all )?(?:the|this|that|these|those|my|our)
  |use|pick|choose|try|change|swap|replace|redo|restyle|adjust|translate|shorten
  |remove|delete|take (?:out|away|off)|get rid of|lose|drop|cut|kill|(?:make )?(?:more|less|fewer)`;
/** What is selected on the editor's timeline is changed there. */
const changeOf = (parts: string): RegExp =>
  opens`${CHANGING} (?!(?:[^ ]+ )?selected )${some(4)}${parts}(?! (?:files?|folders?|apps?|library)(?: |$))`;

/** Shown and hidden by the editor or the computer. */
const EDITOR_PART = anyOf`windows?|tabs?|side ?bar|tool ?bar|panels?|inspector|browser|timeline|viewer|meters|board|dock|menu(?: bar)?
  |apps?|files?|folders?|library|libraries|events?|projects?`;

/**
 * Keyed by the kind names of QUIET_KINDS. KINDS looks them up from there, so a key that
 * QUIET_KINDS lacks would be ignored without an error. The lookaheads keep out the editor's own
 * things: "change the song" is music, but "change the selected song" is not; "bring back the joke"
 * is a part, but "bring back the sidebar" is not.
 */
const PLAINER: ReadonlyMap<string, readonly RegExp[]> = new Map([
  [
    "music",
    [
      changeOf(anyOf`music|soundtrack|song`),
      opens`(?:turn (?:up|down)|lower|raise|duck|fade|soften|boost) (?:(?:in|out|down|up) )?(?:the|my) ${some(1)}(?:music|soundtrack|song)`,
    ],
  ],
  [
    "title",
    [
      opens`(?:add|put|insert) (?:(?:an?|some|my) )?${some(2)}(?:titles?|text|intro|outro|credits)`,
      // The title of a video is its name.
      changeOf(anyOf`(?:titles?|lower thirds?|headlines?|credits)(?! (?:of|for) )`),
      opens`(?:fix|correct) ${some(4)}(?:titles?|captions?|subtitles?|credits)(?! (?:of|for) )`,
      opens`make the text (?:much |a bit |a little )?(?:bigger|larger|smaller|bolder)`,
      opens`put (?:my|our|his|her|their|the) names? on (?:the )?screen`,
    ],
  ],
  ["logo", [changeOf(anyOf`logos?|watermarks?`)]],
  [
    "look",
    [
      opens`(?:make|get) (?:${TARGET}) (?:look )?(?:a bit |a little |much )?(?:warmer|cooler|brighter|darker|better|nicer|cinematic)`,
      opens`(?:make|put|turn) (?:${TARGET}) (?:in |into )?black and white`,
      opens`(?:make|fix|correct|grade|match|balance) (?:the )?colou?rs?`,
      opens`(?:brighten|darken|lighten|sharpen) (?:up )?(?:${TARGET}|(?:the|my) (?:picture|image|background|faces?|colou?rs))`,
      opens`blur (?:out )?(?:the|my|his|her|their|our|all|every|that|those) [^ ]+`,
    ],
  ],
  [
    "sound",
    [
      opens`(?:fix|clean up|improve|boost|even out) (?:the |my )?(?:sound|audio|voice)`,
      opens`(?:make|turn|bring) (?:my|his|her|their|the) voices? (?:up|down|louder|quieter|clearer)`,
    ],
  ],
  ["speed", [opens`(?:speed|slow) ${TARGET} (?:up|down)`, opens`(?:speed up|slow down) ${TARGET}`]],
  ["steady", [opens`(?:steady|stabili[sz]e) ${TARGET}`]],
  [
    "version",
    [
      opens`(?:make|cut|give me|create) ${some(4)}${PIECE}`,
      opens`(?:make|cut|trim|get) ${TARGET} (?:(?:of|in) ${MOVIE} )?(?:down )?(?:shorter|longer|tighter|snappier|vertical|square|(?:to )?${LENGTH})`,
    ],
  ],
  [
    "captions",
    [
      changeOf(anyOf`captions|subtitles|subs`),
      opens`turn (?:off|on) (?:the |my )?(?:captions|subtitles|subs)`,
    ],
  ],
  [
    "part",
    [
      opens`(?:take out|cut out|cut|remove|delete|drop|lose|trim) ${some(5)}(?:${STRETCH}|sentences?|words?|takes?|ums?|pauses?|silences?|fillers?|mistakes?|(?:first|last) ${LENGTH})`,
      opens`(?:take out|cut out|cut|remove|delete|drop|lose|keep|move) (?:the|my|his|her|their|that) ${some(2)}${SPOKEN}`,
      opens`(?:swap|reorder|rearrange) ${STRETCH}(?= (?:and|with|around|so) |$)`,
      opens`put ${STRETCH} (?:first|last|before|after|at the (?:start|beginning|end))`,
      opens`(?:change|redo|rework) (?:the|my) (?:opening|ending|intro|outro)(?= (?:to|so|and|of) |$)`,
      opens`(?:keep|bring back|put back|move) (?:${STRETCH}|(?:the |my |all the )?(?:pauses|silences|ums|fillers))`,
      opens`bring back (?:the|that|my) (?!${some(2)}${EDITOR_PART}(?:$| (?:i|please|now|again) ?))[^ ]+`,
      opens`(?:bring|put) (?:the|that|my) (?!${some(2)}${EDITOR_PART} back)${someWords(1, 4)}back`,
    ],
  ],
]);

/**
 * Each quiet kind gets a new array, its own patterns first and then the plainer ones, so
 * QUIET_KINDS itself stays as it is for others that read it. The empty fallback serves "skin",
 * which has no plainer wording. Words can fit more than one kind: "trim the ending" is both "edit"
 * and "part", so the order of the entries matters to a reader that stops at the first match.
 */
export const KINDS: Kinds = [
  [
    "edit",
    [
      opens`(?:edit|tighten|trim|recut|re ?edit|clean up|polish|shorten) ${some(1)}${TARGET}`,
      opens`(?:make|do) (?:an? )?(?:video )?edit`,
    ],
  ],
  [
    "zoom",
    [
      opens`(?:add|use|put) ${some(2)}(?:zooms?|punch ins?|transitions?|fades?|dissolves?|b roll|effects?)`,
      opens`fade (?:in|out|to black)`,
      opens`cover ${some(5)}with ${some(2)}(?:cutaways?|b roll)`,
      opens`zoom in ${ZOOM_ON}`,
      changeOf(anyOf`zooms?|punch ins?|transitions?|fades?|dissolves?|b roll|cutaways?`),
    ],
  ],
  ...QUIET_KINDS.map(([kind, asks]) => [kind, [...asks, ...(PLAINER.get(kind) ?? [])]] as const),
];

/**
 * Used for what is kept or cut in the Studio. With "keep the joke about my dog in", the words
 * between "the" and the closing "in" may be one to five, here four.
 */
const THE = anyOf`the|my|his|her|our|their|that|those`;
/**
 * None, one or two of these, each with its space, so it can be empty and the next word follows
 * directly. "Make it look a bit more cinematic" takes "look" and "a bit" here and leaves "more
 * cinematic" to the pattern. Unlike the DEGREE of quiet-kinds.ts, it needs no optional group
 * around it.
 */
const DEGREE = "(?:(?:look|feel|sound|a bit|a little|a lot|much) ){0,2}";

/** In the Studio, these can only be meant of its edit. */
export const STUDIO_KINDS: Kinds = [
  ...KINDS,
  [
    "part",
    [
      opens`(?:use|try|pick|choose|replace|swap|change|delete|remove|drop|lose|cut|shorten|lengthen
        |bring back) (?!(?:[^ ]+ )?selected )${some(4)}(?:clips?|takes?|shots?)`,
      opens`(?:keep|leave) (?:in ${THE}|${THE} ${someWords(1, 5)}in(?= please|$))`,
      opens`(?:keep|cut|cut out|take out|remove|lose|drop) ${THE} ${some(2)}(?:laughs?|laughter)`,
    ],
  ],
  ["title", [opens`(?:add|put in|insert|create|change|rename|remove|delete) ${some(2)}chapters?`]],
  [
    "edit",
    [
      opens`(?:make|get) (?:${TARGET}|the opening) ${DEGREE}(?:(?:more|less) [^ ]+|funnier|livelier)`,
      opens`${DEGREE}(?:tighter|looser|snappier)(?= please|$)`,
    ],
  ],
];
/** "Mute the part where the dog barks". A bare "mute" is for the computer. */
export const MUTES_PART_RE = opens`(?:mute|silence|bleep(?: out)?) (?:${STRETCH}|(?:all )?(?:the|my|his|her|their) [a-z]{3,}ing)`;

/** Over a web page, a bare "my video" could be the page's own. */
export const PAGE_KINDS: ReadonlySet<string> = new Set(["title", "captions", "logo", "speed"]);
/**
 * Taken from KINDS and not from STUDIO_KINDS, which names "part", "title" and "edit" a second
 * time. Here each name comes once, in the order of KINDS.
 */
export const TURN_KINDS: readonly string[] = KINDS.map(([kind]) => kind);
