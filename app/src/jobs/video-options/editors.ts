/**
 * NAME     editors: the video editors that an edit can be written for, and what each one's project takes
 */
import { holds } from "#main/shared/patterns.ts";
import type { EditorId } from "#main/shared/video-wire.ts";
import { EDITOR_LABELS } from "#page/lib/video-lane/edit-rules.ts";
import type { NotDone } from "./types.ts";
import { plainWords } from "./hints/words.ts";

export { EDITOR_LABELS } from "#page/lib/video-lane/edit-rules.ts";

export const JOB_EDITORS: readonly EditorId[] = ["finalcut", "resolve", "premiere"];
/** The app's own editor. */
export const STUDIO = "Edit Studio";

export const FINAL_CUT_BUNDLES: readonly string[] = [
  "com.apple.FinalCutApp",
  "com.apple.FinalCut",
  "com.apple.FinalCutTrial",
];
const BUNDLES: readonly (readonly [bundle: RegExp, editor: EditorId])[] = [
  [/^com\.blackmagic-design\.DaVinciResolve(?:Lite)?$/, "resolve"],
  [/^com\.adobe\.PremierePro(?:\.|$)/, "premiere"], // the id carries the release year
];

export function editorOfBundle(bundleId: string | null | undefined): EditorId | null {
  if (FINAL_CUT_BUNDLES.includes(bundleId ?? "")) return "finalcut";
  return BUNDLES.find(([bundle]) => bundle.test(bundleId ?? ""))?.[1] ?? null;
}

const NAMED: readonly (readonly [editor: string, said: RegExp])[] = [
  ["finalcut", holds`final cut(?: pro)?|fcpx?`],
  // "How to resolve conflicts" and "for the premiere" name none.
  [
    "resolve",
    holds`da ?vinci|resolve(?= (?:studio|projects?|timelines?)(?: |$))|(?:an?|for|from|in|into|open|use|using|with) resolve(?! (?:it|this|that|the)(?: |$))
      |to resolve(?=$| (?:and|as|but|in|instead|please|then|too|with)(?: |$))`,
  ],
  [
    "premiere",
    holds`premiere(?= (?:pro|projects?|timelines?|sequences?)(?: |$))|(?:for|from|in|into|open|to|use|using|with) premiere(?! (?:night|party)(?: |$))`,
  ],
  ["iMovie", holds`i ?movie`],
  ["After Effects", holds`after effects`],
  ["CapCut", holds`cap ?cut`],
  ["Avid", holds`avid(?: media composer)?`],
];

/** Null for words that name none. Not every editor that can be named is one that edits go to. */
export function editorNamed(words: string): string | null {
  const plain = plainWords(words);
  return NAMED.find(([, said]) => said.test(plain))?.[0] ?? null;
}

/** The editor that the words name, else the one in front, else Final Cut Pro. */
export function jobEditor(
  frontApp: string | null | undefined,
  words: string,
  editors: readonly EditorId[] = JOB_EDITORS,
): { editor: EditorId; unsupported?: NotDone } {
  const named = editorNamed(words) ?? editorOfBundle(frontApp);
  const editor = editors.find((known) => known === named);
  if (editor || !named) return { editor: editor ?? "finalcut" };
  const label = isEditor(named) ? EDITOR_LABELS[named] : named;
  const article = /^[aeiou]/i.test(label) ? "an" : "a";
  return {
    editor: "finalcut",
    unsupported: {
      kind: "editor",
      ask: `${article} ${label} project`,
      why: `edits go to ${EDITOR_LABELS.finalcut} for now`,
    },
  };
}

function isEditor(name: string): name is EditorId {
  return Object.hasOwn(EDITOR_LABELS, name);
}
