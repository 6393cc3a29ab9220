/**
 * NAME     not-carried: what was asked for that no project file carries yet
 * PURPOSE  The plan card lists it as "Not yet"; the description of the edit never promises it.
 */
import type { EditorId } from "#main/shared/video-wire.ts";
import { CAPTION_ANIMATIONS } from "#page/lib/video-lane/edit-rules.ts";
import type { OptionFlags } from "./hints/index.ts";
import { languageName } from "./hints/languages-said.ts";
import { HELD_MOVE_WHY } from "./hints/picture.ts";
import type { NotDone, VideoOptions } from "./types.ts";
import { numberWord } from "./hints/words.ts";

/** These light every word as it is said. */
const HIGHLIGHT_LOOKS: readonly string[] = ["bold-highlight", "karaoke", "word-box", "bold-pop"];

const NOT_YET_WHY = {
  moves: "words move one by one only in a Final Cut edit",
  movesStill: "captions keep still for now",
  title: "it waits until Final Cut shows how it stores that title",
  translated: "only captions in the spoken language get them",
  oneColour: "that look keeps each caption one colour",
  allLit: "that look already lights every word in turn",
  glossary: "only proofreading, translating or a new script use it",
  isolate: "your sound engineer cleans up background noise and hum instead",
} as const;

export function notCarried(
  options: VideoOptions,
  editor?: EditorId | null,
  flags: OptionFlags = {},
): NotDone[] {
  const isFinalCut = !editor || editor === "finalcut";
  const isStudio = flags.studio === true;
  const asks: NotDone[] = [];
  const add = (kind: string, ask: string, why: keyof typeof NOT_YET_WHY) =>
    asks.push({ kind, ask, why: NOT_YET_WHY[why] });

  if (options.captions && options.captions !== "none") {
    if (!(isStudio && isFinalCut && options.captionTitle)) addTitleAsks(options, isStudio, add);
    addPassAsks(options, add);
    if (isStudio && options.glossary?.length && !isRewritten(options))
      add("caption-glossary", "your word list", "glossary");
  }
  if (options.isolate && isFinalCut) add("isolate", "the voice isolated", "isolate");
  for (const move of options.heldMoves ?? []) {
    asks.push({ kind: "moves-held", ask: move, why: HELD_MOVE_WHY.get(move) ?? "" });
  }
  return asks;
}

type Add = (kind: string, ask: string, why: keyof typeof NOT_YET_WHY) => void;

function addTitleAsks(
  { animate, captionTitle, packItem }: VideoOptions,
  isStudio: boolean,
  add: Add,
): void {
  if (animate && animate !== "highlight") {
    const ask = CAPTION_ANIMATIONS.get(animate) ?? animate;
    add("caption-animation", ask, isStudio ? "moves" : "movesStill");
  } else if (captionTitle === "finalcut") {
    add("caption-title", "captions in Final Cut’s Subtitle title", "title");
  }
  if (captionTitle !== "pack") return;
  const pack = packItem
    ? `look ${numberWord(packItem)} of your caption pack`
    : "your own caption pack";
  add("caption-title", pack, "title");
}

function addPassAsks(options: VideoOptions, add: Add): void {
  const language = options.burnLang ? languageName(options.burnLang) : null;
  const isLit = HIGHLIGHT_LOOKS.includes(options.captions);
  if (options.animate === "highlight") {
    if (language) add("caption-passes", `each word highlighted in ${language}`, "translated");
    else if (!isLit) add("caption-animation", "each word highlighted", "oneColour");
  }
  if (options.keywords) {
    if (language) add("caption-passes", `lit keywords in the ${language} captions`, "translated");
    else if (isLit) add("caption-keywords", "lit keywords", "allLit");
  }
  if (options.emoji && language)
    add("caption-passes", `emoji in the ${language} captions`, "translated");
}

/** A word list only helps where the text of the captions is written anew. */
function isRewritten(options: VideoOptions): boolean {
  const base = (code: string) => code.split("-", 1)[0];
  const spoken = base(options.language ?? "en");
  const named = [...options.languages, ...(options.bilingual ? [options.bilingual] : [])];
  return Boolean(
    options.proofread || options.captionScript || named.some((code) => base(code) !== spoken),
  );
}
