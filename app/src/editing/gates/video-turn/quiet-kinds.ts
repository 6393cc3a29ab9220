/**
 * NAME     quiet-kinds: edits that only a recording takes, so that none needs to be named
 */
import { anyOf, opens } from "#main/shared/patterns.ts";

/**
 * A list of pairs and not a map, so the order is kept and a kind may come twice, as in
 * STUDIO_KINDS. The kind is a plain string, so the compiler does not notice a misspelt one.
 */
export type Kinds = readonly (readonly [kind: string, asks: readonly RegExp[]])[];

/**
 * A pronoun is enough where the rest of the pattern names something that a recording takes, as in
 * "caption it" or "stabilize this".
 */
const PRONOUN = anyOf`it|this|that`;
/** Up to so many words, with the space after each. */
const upTo = (words: number): string => `(?:[^ ]+ ){0,${words}}?`;

/**
 * The gap before the unit may be a space, a hyphen or nothing, so "a 30-second", "30 seconds" and
 * "30s" all fit. "Half a minute" and "two and a half minutes" do too. In digits any number will
 * do, but in words only those listed: "45 seconds" fits, "forty five seconds" does not as a whole.
 */
export const LENGTH = anyOf`a minute(?: and a half)?|(?:an? )?(?:\d+|one|two|three|four|five|ten|fifteen|twenty|thirty|sixty|ninety
  |half a)(?: and a half)?(?: |-)?(?:seconds?|secs?|minutes?|mins?|s)(?: long)?`;
/**
 * Carries no space of its own, so patterns wrap it as an optional group with one. Only a single
 * entry is taken: "make it much more cinematic" passes because "much more" is itself in the list.
 */
const DEGREE = anyOf`a bit|a little|more|much more|much|really|very|super|way more|a lot more|all`;
/**
 * The article is optional and up to two words may come before the noun: "the really boring part"
 * fits, and so does a bare "end". With three words in between, as in "the very long boring part",
 * it does not.
 */
export const STRETCH = anyOf`(?:(?:all the|the|this|that|those|these|my) )?${upTo(2)}(?:parts?|bits?|sections?|segments?|shots?
  |scenes?|moments?|middle|intro|start|beginning|ending|end|stretch|stretches|b roll)`;
/**
 * "Short" is meant as a noun. The lookahead drops it where it describes a piece of writing: "make
 * a one minute short" fits, "make a one minute short summary" does not.
 */
export const PIECE = anyOf`versions?|cuts?|edits?|clips?|teasers?|trailer|shorts?(?! (?:answer|summary|explanation|description|overview|break))|reels?|promo|highlight reel|highlights`;
/**
 * "Part" or "bit" alone is too plain without a known movie, since a text has parts too. It needs a
 * clause or a telling adjective: "cut the bit where i cough" and "cut the boring part" fit, "cut
 * the first part" does not. The plain form is accepted in kinds.ts.
 */
const UNWANTED = anyOf`(?:bits?|parts?|sections?|moments?|pieces?|segments?|scenes?|portions?|stretch|stretches) (?:where|when) (?:
   i|we|he|she|they|you|it|the)
  |(?:boring|dull|slow|dead|silent|blank|awkward) (?:bits?|parts?|moments?|spots?|stretch|stretches)
  |stumbles?|flubs?|coughs?|sneezes?|coughing|sneezing|awkward silences?|dead air|false starts?|retakes?|bad takes?`;
/**
 * Proves nothing by itself, so the patterns ask for a length or a format after it. "Turn this into
 * a 30 second teaser" is read as "turn this into", the length "a 30 second" and the piece
 * "teaser".
 */
const MAKING = anyOf`make|give me|get me|cut|create|do|pull|build|turn ${PRONOUN} into|put together|whip up`;
/**
 * Serves the title cards, as in "create an outro card". The pattern for plain titles below has a
 * shorter list, without "include" and "create".
 */
const ADDING = anyOf`add|put|insert|include|create|stick|pop|drop`;
/**
 * The ratios are written with a space, so "9:16" has to arrive as "9 16" to be seen. A format
 * counts only with a noun such as "version" or "cut" after it: "make a vertical cut".
 */
const FORMAT = anyOf`vertical|square|portrait|landscape|widescreen|9 16|16 9|1 1|4 5|instagram|tiktok|youtube|reels?|shorts`;

/**
 * KINDS and STUDIO_KINDS are built on this list, so a pattern loosened here is loosened for them
 * too. Wording that needs a known movie belongs in PLAINER in kinds.ts: "add some music" is
 * matched here, "fix the audio" only there.
 */
export const QUIET_KINDS: Kinds = [
  [
    "music",
    [
      opens`(?:add|put|lay|throw|drop|include|stick|insert|use|set) (?:(?:in|down|under) )?${upTo(3)}(?:background music|music|soundtrack|music bed|instrumental)`,
      opens`give ${PRONOUN} ${upTo(2)}(?:music|soundtrack)`,
      opens`(?:score|soundtrack) ${PRONOUN}`,
      opens`(?:change|swap|replace) (?:(?:the|this|that) )?(?:background music|soundtrack)`,
    ],
  ],
  [
    "title",
    [
      opens`${ADDING} (?:(?:in|on) )?${upTo(3)}(?:title cards?|intro cards?|outro cards?|lower thirds?|end cards?|end credits|opening title|name titles?|text overlay|text cards?)`,
      opens`(?:add|put|insert|stick|pop|drop) (?:(?:in|on) )?(?:(?:an?|the|some|my) )?(?:titles?|intro|outro) (?:at|to|on|over) (?:${PRONOUN}|the (?:start|beginning|end|opening))`,
    ],
  ],
  [
    "logo",
    [
      opens`(?:add|put|place|stick|overlay|burn|slap|pop|insert|apply) (?:(?:in|on) )?${upTo(3)}(?:logos?|watermarks?)`,
      opens`watermark ${PRONOUN}`,
    ],
  ],
  [
    "look",
    [
      opens`colou?r (?:grade|correct|match)(?: ${PRONOUN}|$)`,
      opens`(?:make|get) ${PRONOUN} (?:(?:look|feel) )?(?:${DEGREE} )?(?:cinematic|filmic|film like|moody|vintage|retro)`,
      opens`(?:add|apply|put) (?:(?:on|in) )?${upTo(3)}(?:luts?|film grain|vignette|film look|colou?r grade)`,
      opens`give ${PRONOUN} (?:an? )?${upTo(2)}(?:cinematic|filmic|film|moody|vintage|retro|movie|documentary) (?:look|feel|grade)`,
    ],
  ],
  [
    "sound",
    [
      opens`(?:clean up|clean|enhance|sweeten|master|isolate|equali[sz]e|normali[sz]e|even out) (?:up )?${upTo(2)}(?:audio|vocals|loudness)`,
      opens`(?:remove|reduce|cut|kill|get rid of|take out|lower|lose|strip|filter out|clean up|clean out|denoise|de noise|lessen) (?:out )?${upTo(3)}(?:background noise|noise|hiss|hum|buzz|buzzing|echo|reverb|wind noise|room noise|room tone|plosives|breaths|static|crackle|crackling)`,
    ],
  ],
  [
    "speed",
    [
      opens`(?:speed up|slow down|speed ramp) ${STRETCH}`,
      opens`(?:speed|slow) ${STRETCH} (?:up|down)`,
      opens`(?:put|make|turn) (?:${PRONOUN}|${STRETCH}) (?:(?:into|in) )?(?:slow motion|slow? mo|a time ?lapse|double speed|half speed)`,
      opens`(?:add|use|do) ${upTo(2)}(?:slow motion|slow? mo|speed ramps?|time ?lapses?)`,
    ],
  ],
  [
    "steady",
    [
      opens`stabili[sz]e(?: (?:it|this|that|the|my|our)|$)`,
      opens`(?:fix|remove|reduce|smooth out|smooth|get rid of|take out|clean up|lose|kill) (?:out )?${upTo(3)}(?:camera shake|shake|shaking|shakiness|shaky|wobble|wobbly)`,
    ],
  ],
  [
    "skin",
    [
      opens`(?:touch up|retouch|smooth out|smooth|soften|even out|beautify) (?:up )?${upTo(3)}(?:skin|complexion|blemish|blemishes|pimples?|zits?|acne|wrinkles|dark circles|pores|redness)`,
      opens`(?:make|get) (?:my|his|her|their|the|our) (?:skin|complexion) (?:look )?(?:(?:a bit|a little|much|way|really|so) )?(?:better|smoother|nicer|clearer|softer|even|fresher|younger|healthier|brighter|flawless)`,
    ],
  ],
  [
    "version",
    [
      opens`${MAKING} (?:me )?${upTo(3)}${LENGTH} ${PIECE}`,
      opens`${MAKING} (?:me )?${upTo(3)}${FORMAT} ${upTo(2)}(?:versions?|cut|edit|teaser|trailer|promo|highlight reel|highlights)`,
      opens`(?:make|cut|create|pull|get|give me|build|grab|snip) (?:me )?${upTo(3)}(?:clip|teaser|trailer|highlight reel|promo|sizzle reel|supercut|montage) ${upTo(4)}(?:from|out of|of)`,
      opens`(?:cut|trim|shorten|bring|get) ${PRONOUN} (?:down )?to ${LENGTH}`,
    ],
  ],
  [
    "captions",
    [
      opens`(?:add|burn in|burn|generate|create) (?:(?:in|on) )?${upTo(2)}(?:captions|subtitles|subs)`,
      opens`(?:caption|subtitle) ${PRONOUN}`,
    ],
  ],
  [
    "part",
    [
      opens`(?:take out|cut out|cut|remove|delete|drop|lose|get rid of|trim out|trim|chop out|chop|edit out|leave out) (?:out )?(?:(?:all the|the|that|this|those|these|all|every|any|my) )?${upTo(2)}${UNWANTED}`,
    ],
  ],
];
