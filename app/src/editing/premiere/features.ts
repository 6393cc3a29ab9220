/**
 * NAME     features: what a Premiere Pro edit can be asked for, and how Premiere takes it
 * PURPOSE  The tables only name candidates. The menus of the Premiere Pro in front decide what can run.
 * SCOPE    PARITY, OWN, the menu paths, askedOwn and namesOf. Pure.
 */
import type { VideoOptions } from "#main/jobs/video-options/types.ts";
import { anyOf, holds } from "#main/shared/patterns.ts";

export type MenuPath = readonly string[];
/** What a sequence that was read back shows once a feature ran. */
export type OwnEffect = "captions" | "cuts" | "audio-enhance" | "lumetri" | "reframe";

export type Parity =
  /** Carried in the project file once Premiere Pro has shown that its import keeps it. */
  | { route: "proof"; proof: "colour"; how: string }
  /** Steps inside Premiere Pro, after the import. */
  | { route: "recipe"; recipe: string; how: string }
  | { route: "out"; why: string };

const lut = (how: string): Parity => ({ route: "proof", proof: "colour", how });

/** By the option's name. */
export const PARITY = {
  grade: lut("a Lumetri Color effect with the LUT made on your Mac"),
  reference: lut("the video to match's colour as a Lumetri LUT"),
  lut: lut("your LUT in a Lumetri Color effect"),
  look: lut("the film look's LUT in a Lumetri Color effect"),
  cameraMatch: lut("each camera's match LUT in a Lumetri Color effect"),
  export: {
    route: "recipe",
    recipe: "premiere.export-media",
    how: "File > Export > Media, then the render checked",
  },
  isolate: {
    route: "recipe",
    recipe: "premiere.enhance-speech",
    how: "Premiere's own Enhance Speech",
  },
  retouch: { route: "out", why: "Premiere Pro has no skin smoothing of its own" },
} as const satisfies Record<string, Parity>;

export interface OwnFeature {
  name: string;
  /** `clips`: every clip in the Timeline is selected first. */
  selection: "clips" | "sequence";
  /** The command opens a dialog whose default button starts it. */
  confirm: boolean;
  effect: OwnEffect;
  menus: readonly MenuPath[];
  words: RegExp;
  what: string;
}

const PREMIERE = anyOf`premiere(?: pro)?'?s? (?:own )?`;
const SPEECH_TO_TEXT = anyOf`speech[ -]to[ -]text`;

/** Premiere Pro's own features, in the order in which they run. */
export const OWN: ReadonlyMap<string, OwnFeature> = new Map<string, OwnFeature>([
  [
    "premiere.speech-to-text",
    {
      name: "Speech to Text captions",
      selection: "sequence",
      confirm: true,
      effect: "captions",
      menus: [
        ["Sequence", "Transcribe Sequence…"],
        ["Sequence", "Create Captions…"],
        ["Graphics and Titles", "Create Captions…"],
      ],
      words: holds`${SPEECH_TO_TEXT}|${PREMIERE}(?:captions|subtitles|transcri[a-z]*)`,
      what: "Premiere's own Speech to Text transcribes the sequence and makes captions from it",
    },
  ],
  [
    "premiere.enhance-speech",
    {
      name: "Enhance Speech",
      selection: "clips",
      confirm: false,
      effect: "audio-enhance",
      menus: [
        ["Clip", "Enhance Speech"],
        ["Clip", "Audio Options", "Enhance Speech"],
        ["Clip", "Enhance Speech…"],
      ],
      words: holds`enhance (?:the )?speech|${PREMIERE}(?:voice|speech) (?:isolation|enhancement)`,
      what: "Premiere's own Enhance Speech cleans the voice",
    },
  ],
  [
    "premiere.auto-reframe",
    {
      name: "Auto Reframe",
      selection: "sequence",
      confirm: true,
      effect: "reframe",
      menus: [["Sequence", "Auto Reframe Sequence…"]],
      words: holds`auto[ -]?reframe`,
      what: "Premiere's own Auto Reframe makes a new sequence in another shape, following the action",
    },
  ],
  [
    "premiere.scene-edit-detection",
    {
      name: "Scene Edit Detection",
      selection: "clips",
      confirm: true,
      effect: "cuts",
      menus: [
        ["Clip", "Scene Edit Detection…"],
        ["Clip", "Scene Edit Detection"],
      ],
      words: holds`scene edit detection|detect (?:the )?(?:scene )?(?:edits|cuts|scenes)`,
      what: "Premiere's own Scene Edit Detection cuts the clip where its shots change",
    },
  ],
  [
    "premiere.auto-color",
    {
      name: "Auto Color",
      selection: "clips",
      confirm: false,
      effect: "lumetri",
      menus: [
        ["Clip", "Auto Color"],
        ["Clip", "Video Options", "Auto Color"],
      ],
      words: holds`auto[ -]colou?r`,
      what: "Premiere's own Auto Color balances each clip in a Lumetri Color effect",
    },
  ],
]);

export const EXPORT_MEDIA: readonly MenuPath[] = [
  ["File", "Export", "Media…"],
  ["File", "Export", "Media"],
];
export const EXPORT_XML: readonly MenuPath[] = [
  ["File", "Export", "Final Cut Pro XML…"],
  ["File", "Export", "Final Cut Pro XML"],
];
export const SELECT_ALL: readonly MenuPath[] = [["Edit", "Select All"]];

/** Before a feature that is named only to be refused. */
const REFUSED = new RegExp(
  String.raw`(?<![\w'])(?:no|not|don't|never|without|instead of|rather than|skip)` +
    "(?: (?:use|run|do|add|apply|want|need|the|any|my|premiere|premiere's|pro's|own))* $",
);

/** The features that the words ask for. A plain "captions" means the edit's own captions. */
export function askedOwn(text: unknown, options: { isolate?: unknown } = {}): string[] {
  const words = (typeof text === "string" ? text : "")
    .normalize("NFC")
    .toLowerCase()
    .replace(/[\u2018\u2019]/g, "'")
    .replace(/\s+/g, " ");
  const isAsked = (said: RegExp): boolean => {
    const at = words.search(said);
    return at >= 0 && !REFUSED.test(words.slice(0, at));
  };
  return [...OWN]
    .filter(
      ([id, { words: said }]) =>
        isAsked(said) || (id === "premiere.enhance-speech" && options.isolate === true),
    )
    .map(([id]) => id);
}

export function namesOf(ids: unknown): string[] {
  return (Array.isArray(ids) ? ids : []).flatMap((id) => OWN.get(id)?.name ?? []);
}

/** Whether an edit asks for colour, which Premiere Pro takes only once it was shown to keep a LUT. */
export function asksColour({ grade, look, lutName, reference }: Partial<VideoOptions>): boolean {
  const asked: Partial<Record<keyof typeof PARITY, unknown>> = {
    grade,
    look,
    lut: lutName,
    reference: reference === "colour",
  };
  return Object.entries(PARITY).some(
    ([option, { route }]) => route === "proof" && Boolean(Reflect.get(asked, option)),
  );
}
