/**
 * NAME     card-promises: keeps the plan card to what the project will really carry
 * NOTES    Only words change here. The files are as they are.
 */
export const STILL_STAGES: readonly string[] = ["retouch", "follow", "broll-index"];

/** What this computer couldn't pick or find, with the words it takes back. */
const NOT_DONE_LEAVES: ReadonlyMap<string, string> = new Map([
  ["music", "music"],
  ["cameras", "cameras"],
  ["broll", "broll"],
  ["style", "style"],
  ["reference", "reference"],
  ["colour", "grade"],
  ["subtitles", "ownSubtitles"],
]);
/** What the card already names as not done. */
const BLOCKED_LEAVES: ReadonlyMap<string, string> = new Map([
  ["caption-font", "captionFont"],
  ["premiere-retouch", "retouch"],
  ["resolve-retouch", "retouch"],
  ["resolve-look", "look"],
  ["resolve-grade", "grade"],
  ["look-held", "look"],
  // What the engine itself can't do.
  ["engine-shape", "shape"],
  ["engine-zooms", "zooms"],
  ["engine-grade", "grade"],
  ["engine-look", "look"],
  ["engine-clips", "clips"],
  ["engine-write", "write"],
]);
/** For an editor other than Final Cut Pro, by the words of what it leaves out. */
const OTHER_EDITOR_LEAVES: readonly string[] = ["look", "grade", "retouch"];

/** Asks that no step of the edit does, but a tool of DaVinci Resolve's, which the card names in their place. */
const DONE_BY_RESOLVE: ReadonlyMap<string, string> = new Map([["stabilization", "stabilise"]]);

export interface CardRowAsk {
  kind: string;
  ask: string;
  why: string;
}

export interface PromisesInput {
  editor: string;
  notDone?: readonly CardRowAsk[];
  blocked?: readonly CardRowAsk[];
  /** The words that the edit's style may belie, such as "zooms". */
  byStyle?: readonly string[];
  /** The stages' ids. */
  stages?: readonly string[];
  skinHeld?: boolean;
  /** What was asked of DaVinci Resolve itself. */
  finish?: readonly string[];
  /** Final Cut's own captions are planned. */
  nativeCaptions?: boolean;
  font?: { name: string; listed: boolean; line: string } | null;
  pc?: boolean;
}

export interface Promises {
  leave: string[];
  closedCaptions: boolean;
  lookColour: boolean;
  stills: boolean;
  /** The kinds of rows that come off the card. */
  dropKinds: string[];
  notYet: CardRowAsk[];
  fontWhy: string | null;
}

export function planPromises(plan: PromisesInput): Promises {
  const {
    editor,
    notDone = [],
    blocked = [],
    byStyle = [],
    stages = [],
    nativeCaptions = false,
  } = plan;
  const isFinalCut = editor === "finalcut";
  const leave = [
    ...notDone.flatMap(({ kind }) => NOT_DONE_LEAVES.get(kind) ?? []),
    ...blocked.flatMap(({ kind }) => BLOCKED_LEAVES.get(kind) ?? []),
    ...byStyle,
    ...(isFinalCut ? [] : OTHER_EDITOR_LEAVES),
  ];
  return {
    leave: [...new Set(leave)],
    // Final Cut's own captions and another editor's both come as a caption track.
    closedCaptions: nativeCaptions || !isFinalCut,
    lookColour: false,
    stills: stages.some(
      (stage) => STILL_STAGES.includes(stage) && !(stage === "retouch" && plan.skinHeld),
    ),
    dropKinds: (plan.finish ?? []).flatMap((feature) => DONE_BY_RESOLVE.get(feature) ?? []),
    notYet: notDone.map(({ kind, ask, why }) => ({ kind, ask, why })),
    fontWhy: fontReason(plan),
  };
}

const FALLBACK = /\bso they use (.+)$/;

/** The engine only hears of fonts that match, and takes none for an unread list. */
function fontReason({ font, pc }: PromisesInput): string | null {
  if (!font?.listed || !/\bdid not list its fonts\b/.test(font.line)) return null;
  const name = font.name.trim().slice(0, 40);
  const fallback = FALLBACK.exec(font.line)?.[1]?.replace(/\.$/, "");
  if (!name || !fallback) return null;
  return `“${name}” isn’t a font on this ${pc ? "PC" : "Mac"}, so they use ${fallback}`;
}
