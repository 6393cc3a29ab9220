/**
 * NAME     sound: how loud and how clean the voice is, muted words and sound effects
 */
import { valueAt } from "#page/lib/common/records.ts";
import type { Option, Row, Section, Spec, StudioContext } from "./contract.ts";
import {
  choices,
  computerOf,
  editorOf,
  hasField,
  heldFor,
  holding,
  isCaptionsOnly,
  isOn,
  labelOf,
  listAt,
  textAt,
} from "./helpers.ts";

/** Where a movie is published decides how loud it should be. */
export const LOUDNESS_TARGETS = [
  ["youtube", "YouTube"],
  ["instagram", "Instagram"],
  ["social", "Social"],
  ["podcast", "Podcast"],
  ["streaming", "Streaming"],
  ["broadcast", "Broadcast"],
  ["broadcast-us", "US broadcast"],
] as const;
/**
 * Null leaves the loudness to the automatic choice, while "off" is a choice of its own that keeps
 * the recording's level. The named targets sit between them in the order of LOUDNESS_TARGETS.
 */
export const LEVELS: readonly Option[] = choices([
  [null, "Automatic"],
  ...LOUDNESS_TARGETS,
  ["off", "None, as recorded"],
]);
/** Names that keep their capitals. */
const PROPER_LEVELS = new Set(["youtube", "instagram", "broadcast-us"]);
/**
 * Where the stepper stands while no number is set. It is only shown: `levelOf` still gives null or
 * the name until a number is stored.
 */
const USUAL_LUFS = -14;

/**
 * Three states: null lets the program decide, while false is a firm no. Treating null as false
 * would lose that difference.
 */
const AUTOMATIC = choices([
  [null, "Automatic"],
  [true, "On"],
  [false, "Off"],
]);
const BLEEPS = choices([
  ["bleep", "Bleep"],
  ["mute", "Mute"],
]);
const EFFECTS = choices([
  ["off", "Off"],
  ["punch-ins", "On punch-ins"],
  ["titles", "On titles"],
  ["both", "Both"],
]);
/**
 * "off" has no entry on purpose: `whyNoEffects` finds nothing needed for it and leaves it open in
 * every editor.
 */
const SOUNDS_NEEDED: ReadonlyMap<unknown, readonly ("whoosh" | "hit")[]> = new Map([
  ["punch-ins", ["whoosh"]],
  ["titles", ["hit"]],
  ["both", ["whoosh", "hit"]],
]);

/**
 * `satisfies` checks the object as a Section yet keeps LEVELS in its type, which a plain Section
 * annotation would hide from importers.
 */
export const sound = {
  id: "sound",
  title: "Sound",
  role: "sound engineer",
  line: "Your sound engineer makes the voice clear and even",
  icon: "sound",
  summary,
  phrase,
  rows,
  LEVELS,
} satisfies Section & { LEVELS: readonly Option[] };

const takesIsolation = ({ caps }: StudioContext): boolean => caps?.voiceIsolation === true;

/** A name, a number of LUFS, or null for automatic. */
function levelOf(spec: Spec): string | number | null {
  // A value of another type, or a missing one, counts as automatic.
  const level = valueAt(spec, "sound.level");
  return typeof level === "string" || typeof level === "number" ? level : null;
}

function summary(spec: Spec): string {
  const level = levelOf(spec);
  const isolated = isOn(spec, "sound.isolate") ? ", voice isolated" : "";
  if (level === "off") return `Loudness as recorded${isolated}`;
  // A number is shown as it is, so -16 gives "-16 LUFS loudness". A name without a label falls
  // back to the name itself.
  const named = typeof level === "number" ? `${level} LUFS` : (labelOf(LEVELS, level) ?? level);
  return `${named} loudness${isolated}`;
}

function phrase(spec: Spec, ctx: StudioContext): string {
  const isFinalCut = editorOf(spec, ctx) === "finalcut";
  // Isolation is promised only before the edit is made. In Final Cut it also needs the voice
  // isolation capability; other editors do it after the import, so the switch alone is enough
  // there.
  const isIsolated =
    !ctx.made && isOn(spec, "sound.isolate") && (!isFinalCut || takesIsolation(ctx));
  const words = loudnessPhrase(spec, ctx, isIsolated);
  // `loudnessPhrase` may have worked the isolation in already, and this keeps it from being said
  // twice. With "youtube" the result is "YouTube loudness with the voice isolated"; with "off"
  // there are no loudness words, so only "the voice isolated" is left.
  if (!isIsolated || words.startsWith("an isolated")) return words;
  return words ? `${words} with the voice isolated` : "the voice isolated";
}

function loudnessPhrase(spec: Spec, { made }: StudioContext, isIsolated: boolean): string {
  const level = levelOf(spec);
  if (typeof level === "number") return `${level} LUFS loudness`;
  if (typeof level === "string") {
    if (level === "off") return "";
    const label = labelOf(LEVELS, level) ?? level;
    // Labels are lowered to fit mid-sentence, except the proper names: "podcast loudness", but "US
    // broadcast loudness".
    return `${PROPER_LEVELS.has(level) ? label : label.toLowerCase()} loudness`;
  }
  // From here on the level is automatic. A captions-only job then says nothing about the voice,
  // though a level the user chose was already named above.
  if (isCaptionsOnly(spec)) return "";
  if (made) return "the voice at a steady level";
  return isIsolated ? "an isolated voice at a steady level" : "a clean voice at a steady level";
}

function rows(spec: Spec, ctx: StudioContext): Row[] {
  const level = levelOf(spec);
  const isFinalCut = editorOf(spec, ctx) === "finalcut";
  // Takes a function, so a row is built only when the spec has its field, and spreads to nothing
  // otherwise.
  const whenCarried = (path: string, row: () => Row): Row[] =>
    hasField(spec, path) ? [row()] : [];
  const muted = listAt(spec, "sound.muteWords");
  // Shared by the word list and the bleep choice, so both are held for the same reason.
  const mutesNothing = heldFor(!isFinalCut && "only a Final Cut edit mutes words for now");
  return [
    {
      id: "level",
      label: "Loudness for",
      kind: "menu",
      path: "sound.level",
      value: level,
      options:
        typeof level === "number"
          ? [...LEVELS, { value: level, label: `Your own: ${level} LUFS` }]
          : LEVELS,
      note: levelNote(level),
    },
    {
      id: "lufs",
      label: "Or a loudness of your own",
      kind: "stepper",
      path: "sound.level",
      value: typeof level === "number" ? level : USUAL_LUFS,
      min: -36,
      max: -6,
      step: 1,
      unit: "LUFS",
    },
    isolateRow(spec, ctx, isFinalCut),
    ...whenCarried("sound.clean", () => ({
      id: "clean",
      label: "Clean up noise and hum",
      kind: "segmented",
      path: "sound.clean",
      value: valueAt(spec, "sound.clean"),
      options: AUTOMATIC,
      held: heldFor(!isFinalCut && "only a Final Cut edit uses its own noise and hum removal"),
      note: isFinalCut ? "Automatic: on when a separate recording is the voice" : undefined,
    })),
    ...whenCarried("sound.ride", () => ({
      id: "ride",
      label: "Even out each phrase",
      kind: "segmented",
      path: "sound.ride",
      value: valueAt(spec, "sound.ride"),
      options: AUTOMATIC,
      note: "Automatic: on with a separate mic or a loudness",
    })),
    ...whenCarried("sound.muteWords", () => ({
      id: "muteWords",
      label: "Mute these words",
      kind: "tags",
      path: "sound.muteWords",
      value: muted,
      max: 50,
      chars: 40,
      placeholder: "One word, or word* for its forms",
      held: mutesNothing,
      note: isFinalCut ? "Silenced where you say them, with no click" : undefined,
    })),
    ...(muted.length > 0
      ? whenCarried("sound.bleepMode", () => ({
          id: "bleepMode",
          label: "Over those words",
          kind: "segmented",
          path: "sound.bleepMode",
          value: textAt(spec, "sound.bleepMode") === "mute" ? "mute" : "bleep",
          options: BLEEPS,
          held: mutesNothing,
        }))
      : []),
    ...whenCarried("sound.effects", () => ({
      id: "effects",
      label: "Sound effects",
      kind: "segmented",
      path: "sound.effects",
      value: textAt(spec, "sound.effects") ?? "off",
      options: holding(EFFECTS, (effects) => whyNoEffects(effects, ctx, isFinalCut)),
      note: `From ${ctx.editorOnly ? "this PC’s" : "your Mac’s"} own sounds`,
    })),
  ];
}

/**
 * Null and "off" both concern the recorded level, but only null may change it, when a separate
 * recording is the voice. Names and numbers share the last line.
 */
function levelNote(level: unknown): string {
  if (level === null)
    return "As recorded, or social loudness when a separate recording is the voice";
  return level === "off"
    ? "Left as recorded, even with a separate recording"
    : "Brought to that loudness, or as near as its peaks allow";
}

function isolateRow(spec: Spec, ctx: StudioContext, isFinalCut: boolean): Row {
  // Only Final Cut can hold this switch. For another editor it stays open, because the isolation
  // happens there after the import.
  const isHeld = isFinalCut && !takesIsolation(ctx);
  const note = isFinalCut
    ? "Final Cut’s Voice Isolation goes in where your voice needs it"
    : "Your editor does it after the import";
  return {
    id: "isolate",
    label: "Isolate the voice",
    kind: "switch",
    path: "sound.isolate",
    value: isOn(spec, "sound.isolate"),
    held: heldFor(isHeld && "your sound engineer cleans up background noise and hum instead"),
    note: isHeld ? undefined : note,
  };
}

/**
 * Gives the reason one effects choice is held, or a falsy value when it is free. The editor is
 * tested before the sounds, so nobody is told about missing sounds where effects can't be placed
 * anyway.
 */
function whyNoEffects(
  effects: unknown,
  ctx: StudioContext,
  isFinalCut: boolean,
): string | null | false {
  const needed = SOUNDS_NEEDED.get(effects);
  if (!needed) return null;
  if (!isFinalCut) return "only a Final Cut edit places sound effects";
  const found = ctx.caps?.soundEffects;
  if (!found) return "your sound engineer can’t place sound effects yet";
  // One missing kind is enough to hold the choice. With a whoosh but no hit, "punch-ins" stays
  // open while "titles" and "both" are held.
  return needed.some((kind) => !found[kind]) && `none found on ${computerOf(ctx)}`;
}
