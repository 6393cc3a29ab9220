/**
 * NAME     from-options: turns the options of an edit into an edit spec
 * PURPOSE  A spoken edit can be opened and changed in the Edit Studio.
 * SCOPE    specFromOptions, and forAnotherRecording for presets and defaults
 * NOTES    An option that no field can hold refuses the whole spec. None is dropped quietly.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { isSpokenLanguage } from "#main/speech/languages.ts";
import { defaultSpec, FIELDS, putAt } from "./fields.ts";
import { orThrow } from "./layers.ts";
import { fromStudioOptions } from "./studio-options.ts";
import type { EditSpec } from "./types.ts";

/** The fields that hold seconds of one recording. */
export const RECORDING_PATHS: readonly string[] = ["outputs.clips.range", "texts", "shape.scenes"];

type Read = (value: unknown) => unknown;

/** Undefined leaves the field's default. */
const orDefault: Read = (value) => value ?? undefined;
const orNull: Read = (value) => value || null;
const textOrNull: Read = (value) => (typeof value === "string" ? value : null);
const wholeOr =
  (usual: number | null): Read =>
  (value) =>
    Number.isInteger(value) ? value : usual;
const isTrue: Read = (value) => value === true;
const copy: Read = (value) => (Array.isArray(value) ? [...value] : []);

/** Each option that fills one field, with the way it is read. */
export const FIELD_OF_OPTION: ReadonlyMap<string, readonly [path: string, read: Read]> = new Map([
  ["language", ["language", (value) => (isSpokenLanguage(value) ? value : null)]],
  ["aspect", ["shape.aspect", orDefault]],
  ["captionsOnly", ["cut.scope", (value) => (value === true ? "captions-only" : "edit")]],
  ["clarity", ["cut.clarity", orDefault]],
  ["captions", ["captions.look", orDefault]],
  ["captionTitle", ["captions.title", orNull]],
  ["packItem", ["captions.packItem", wholeOr(null)]],
  ["animate", ["captions.animate", orNull]],
  ["languages", ["captions.languages", copy]],
  ["burnLang", ["captions.burnLang", orNull]],
  ["captionScript", ["captions.script", orNull]],
  ["bilingual", ["captions.bilingual", textOrNull]],
  ["proofread", ["captions.proofread", isTrue]],
  ["keywords", ["captions.keywords", isTrue]],
  ["emoji", ["captions.emoji", isTrue]],
  ["captionFont", ["captions.font", textOrNull]],
  ["audience", ["captions.audience", orNull]],
  ["zooms", ["motion.zooms", orDefault]],
  ["level", ["sound.level", orNull]],
  ["isolate", ["sound.isolate", isTrue]],
  ["music", ["sound.music.on", isTrue]],
  ["musicLevel", ["sound.music.under", orNull]],
  ["musicFrom", ["sound.music.from", (value) => value || "loops"]],
  ["musicMood", ["sound.music.mood", orNull]],
  ["grade", ["colour.grade", orNull]],
  ["lutName", ["colour.lutName", textOrNull]],
  ["look", ["colour.look", orNull]],
  ["colourStrength", ["colour.strength", (value) => (value === 0.5 ? value : null)]],
  ["retouch", ["skin.retouch", orNull]],
  ["broll", ["broll.from", orNull]],
  ["cameras", ["cameras", isTrue]],
  ["style", ["style.mine", (value) => value === "mine"]],
  ["reference", ["style.reference", orNull]],
  ["chapters", ["outputs.chapters", isTrue]],
  ["write", ["outputs.write", isTrue]],
  ["clips", ["outputs.clips.count", wholeOr(0)]],
  ["clipsAspect", ["outputs.clips.aspect", orNull]],
  ["reel", ["outputs.clips.reel", isTrue]],
  ["native", ["native", copy]],
]);

export function specFromOptions(given: unknown, context: unknown): EditSpec {
  const options: UnknownRecord = isRecord(given) ? given : {};
  const spec = defaultSpec();
  const put = (path: string, value: unknown) => {
    if (value !== undefined) putAt(spec, path, value);
  };

  const editor = isRecord(context) ? context["editor"] : null;
  put(
    "editor",
    FIELDS.get("editor")?.values?.find((known) => known === editor),
  );
  for (const [option, [path, read]] of FIELD_OF_OPTION) put(path, read(options[option]));
  const parts = isRecord(options["cutParts"]) ? options["cutParts"] : {};
  for (const part of ["pauses", "fillers", "retakes"]) put(`cut.${part}`, parts[part] !== false);
  fromStudioOptions(options, put);

  const { said } = options;
  if (isRecord(said)) {
    for (const option of ["aspect", "captions", "zooms"]) {
      const [path] = FIELD_OF_OPTION.get(option) ?? [];
      if (path && said[option]) spec.fixed[path] = true;
    }
  }
  return orThrow(spec, "these options make no edit spec: ");
}

/** Puts the fields that hold seconds of the recording back at their defaults. */
export function forAnotherRecording(spec: EditSpec): EditSpec {
  const other = structuredClone(spec);
  for (const path of RECORDING_PATHS) {
    putAt(other, path, structuredClone(FIELDS.get(path)?.def));
    delete other.fixed[path];
  }
  return other;
}
