/**
 * NAME     kinds: what can be asked of a movie that is in front, or that the words name
 * NOTES    The movie is known here, so plainer words count than in quiet-kinds.ts.
 */
import { anyOf, opens } from "#main/shared/patterns.ts";
import { type Kinds, LENGTH, PIECE, QUIET_KINDS, STRETCH } from "./quiet-kinds.ts";

const PRONOUN = anyOf`it|this|that`;
const MOVIE = anyOf`(?:(?:the|this|that|my|our) )?(?:[^ ]+ )?(?:video|videos|clip|footage|recording|film|movie|vlog|interview|podcast|talk|reel|cut|edit)`;
const TARGET = anyOf`${PRONOUN}|${MOVIE}|${STRETCH}`;
const some = (words: number): string => `(?:[^ ]+ ){0,${words}}?`;

const PLAINER: ReadonlyMap<string, readonly RegExp[]> = new Map([
  [
    "music",
    [opens`(?:turn|bring|make) (?:the )?(?:music|soundtrack) (?:up|down|quieter|louder|softer)`],
  ],
  [
    "title",
    [opens`(?:add|put|insert) (?:(?:an?|some|my) )?${some(2)}(?:titles?|text|intro|outro|credits)`],
  ],
  [
    "look",
    [
      opens`(?:make|get) (?:${TARGET}) (?:look )?(?:a bit |a little |much )?(?:warmer|cooler|brighter|darker|better|nicer|cinematic)`,
      opens`(?:fix|correct|grade|match|balance) (?:the )?colou?rs?`,
    ],
  ],
  ["sound", [opens`(?:fix|clean up|improve|boost|even out) (?:the |my )?(?:sound|audio|voice)`]],
  ["speed", [opens`(?:speed|slow) ${TARGET} (?:up|down)`, opens`(?:speed up|slow down) ${TARGET}`]],
  ["steady", [opens`(?:steady|stabili[sz]e) ${TARGET}`]],
  [
    "version",
    [
      opens`(?:make|cut|give me|create) ${some(4)}${PIECE}`,
      opens`(?:make|cut|trim|get) ${TARGET} (?:down )?(?:shorter|longer|tighter|snappier|vertical|square|(?:to )?${LENGTH})`,
    ],
  ],
  [
    "part",
    [
      opens`(?:take out|cut out|cut|remove|delete|drop|lose|trim) ${some(5)}(?:${STRETCH}|sentences?|words?|takes?|ums?|pauses?|silences?|fillers?|mistakes?)`,
    ],
  ],
]);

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
    ],
  ],
  ...QUIET_KINDS.map(([kind, asks]) => [kind, [...asks, ...(PLAINER.get(kind) ?? [])]] as const),
];

/** Over a web page, a bare "my video" could be the page's own. */
export const PAGE_KINDS: ReadonlySet<string> = new Set(["title", "captions", "logo", "speed"]);
export const TURN_KINDS: readonly string[] = KINDS.map(([kind]) => kind);
