/**
 * NAME     presets: starting points for an edit
 * PURPOSE  A preset replaces every choice but those that the user set or named.
 * SCOPE    BUILT_IN, presetById, withPreset, withDefaults. Pure.
 */
import {
  applyLayers,
  defaultSpec,
  type EditSpec,
  FIELDS,
  keepFixed,
  layerOf,
  RECORDING_PATHS,
  validateSpec,
} from "#main/jobs/edit-spec/index.ts";
import { isRecord, isSameData, type UnknownRecord } from "#main/shared/values.ts";
import { valueAt } from "#page/lib/common/records.ts";

export interface Preset {
  id: string;
  name: string;
  /** Only the fields that the preset picks. */
  layer: object;
}

export interface SavedPreset {
  id: string;
  name: string;
  spec: EditSpec;
}

export const BUILT_IN: readonly Preset[] = [
  {
    id: "talking-head-youtube",
    name: "Talking head for YouTube",
    layer: {
      shape: { aspect: "16:9" },
      cut: { clarity: "light" },
      captions: { look: "clean" },
      motion: { zooms: "punch" },
      sound: { level: "youtube" },
      outputs: { chapters: true },
    },
  },
  {
    id: "shorts-reels",
    name: "Shorts and Reels",
    layer: {
      shape: { aspect: "9:16" },
      cut: { clarity: "medium" },
      captions: { look: "bold-highlight" },
      motion: { zooms: "punch" },
      sound: { level: "social" },
    },
  },
  {
    id: "podcast",
    name: "Podcast",
    layer: {
      shape: { aspect: "16:9" },
      captions: { look: "podcast" },
      sound: { level: "podcast" },
      outputs: { chapters: true, write: true },
    },
  },
  {
    id: "tutorial",
    name: "Tutorial",
    layer: {
      cut: { clarity: "light" },
      captions: { look: "clean" },
      motion: { zooms: "ease" },
      outputs: { chapters: true },
    },
  },
  {
    id: "in-my-style",
    name: "In my style",
    layer: { style: { mine: true, reference: null } },
  },
  {
    id: "match-a-video",
    name: "Match a video",
    layer: { style: { mine: false, reference: "style" } },
  },
];

/** A built-in preset wins over a saved one. */
export function presetById(id: string, saved: readonly SavedPreset[]): Preset | null {
  const found = saved.find((preset) => preset.id === id);
  return (
    BUILT_IN.find((preset) => preset.id === id) ??
    (found ? { id, name: found.name, layer: found.spec } : null)
  );
}

/** Throws for an unknown preset, and for one that makes no valid spec. */
export function withPreset(
  current: unknown,
  id: string,
  saved: readonly SavedPreset[] = [],
): EditSpec {
  const preset = presetById(id, saved);
  if (!preset) throw new Error(`no preset ${id}`);
  const checked = validateSpec(current);
  if (!checked.ok) throw new Error(`not an edit spec: ${checked.errors.join("; ")}`);
  const { spec } = checked;
  const { editor, language } = spec;
  const { fixed: _fixed, v: _version, ...layer } = withoutRecording(preset.layer);
  const isBuiltIn = BUILT_IN.includes(preset);
  return applyLayers(layer, { editor, language, preset: isBuiltIn ? id : null }, keepFixed(spec));
}

/** Lays what a request asked for over the brand kit, and both over the choices that the user saved as the default. */
export function withDefaults(asked: EditSpec, kit: object, saved: EditSpec | null): EditSpec {
  const { fixed: _fixed, v: _version, ...layer } = withoutRecording(saved ?? {});
  const usual = defaultSpec();
  const wanted = [...FIELDS.keys()]
    .map((path) => [path, valueAt(asked, path)] as const)
    .filter(([path, value]) => !isSameData(value, valueAt(usual, path)));
  const { editor, language, preset } = asked;
  return applyLayers(layer, kit, layerOf(wanted), { editor, language, preset }, keepFixed(asked));
}

/** Leaves out the seconds of the recording that the preset was made on. */
function withoutRecording(layer: object): UnknownRecord {
  const copy: UnknownRecord = structuredClone({ ...layer });
  for (const path of RECORDING_PATHS) {
    const keys = path.split(".");
    const last = keys.pop() ?? "";
    let family: unknown = copy;
    for (const key of keys) family = isRecord(family) ? family[key] : null;
    if (isRecord(family)) delete family[last];
  }
  return copy;
}
