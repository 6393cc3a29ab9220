/**
 * NAME     voice-tools: what this Mac has to clean a voice with, in the order in which it would play
 * PURPOSE  The video engine names only tools that are installed. Their settings stay in the user's projects.
 * SCOPE    voiceToolsFor a Final Cut catalog. Nothing is loaded, and no function throws.
 * NOTES    The engine holds an equal copy of `ROLE_PATTERNS`.
 */
import type { Dirent } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "#main/shared/values.ts";
import { plain } from "./record/plain-text.ts";
import type { AudioUnit, EditorCatalog } from "./record/types.ts";

/** Inside Final Cut: one folder for each of its audio effects. */
export const BUILTIN_DIR =
  "Contents/Frameworks/Flexo.framework/Versions/A/Resources/EDELPresets/Plug-In Settings";
/** The version in which the engine writes Voice Isolation. */
export const ISOLATION_FCPXML = "1.11";
/**
 * Applied after sorting, so which names are kept doesn't depend on the order in which the folder
 * was read.
 */
const MAX_BUILTINS = 200;
const MAX_NAME = 160;
const MAX_TOOL_NAMES = 32;

/** In the order in which they play. A role's best tool comes first. */
export const ROLE_PATTERNS = [
  ["declick", [/\bmouth de-?click\b/i]],
  ["deplosive", [/\bde-?plosive\b/i]],
  ["dehum", [/\bde-?hum\b/i]],
  ["isolate", [/\bdialogue isolate\b/i]],
  ["denoise", [/\bvoice de-?noise\b/i, /\bspectral de-?noise\b/i, /^denoiser$/i]],
  ["dereverb", [/\bde-?reverb\b/i]],
  ["gate", [/^noise gate$/i, /^expander$/i]],
  ["eq", [/^channel eq$/i, /^linear phase eq$/i]],
  ["compress", [/^compressor$/i]],
  ["deess", [/^de-?esser 2$/i, /^de-?esser$/i, /\bde-?ess$/i]],
  ["limit", [/^limiter$/i, /^adaptive limiter$/i]],
] as const satisfies readonly (readonly [role: string, patterns: readonly RegExp[]])[];
export type VoiceRole = (typeof ROLE_PATTERNS)[number][0];

/**
 * `au` is set only for a unit whose source is "audio-unit"; a built-in has none.
 */
export interface VoiceUnit {
  role: VoiceRole;
  name: string;
  source: "builtin" | "audio-unit";
  verified: "static";
  au?: Pick<AudioUnit, "type" | "subtype" | "mfr">;
}
export interface VoiceTools {
  /** The FCPXML version that carries Voice Isolation. */
  isolation: string | null;
  installed: string[];
}
type Builtins = { ok: boolean; effects: { name: string }[]; reason?: string };

/**
 * Goes by folder names alone and opens no preset. A failure comes back as `ok: false` with a
 * reason and an empty list, so callers can use `effects` without a check.
 */
export async function readBuiltinAudioEffects(appPath: string): Promise<Builtins> {
  // Refused before the disk is touched: "/Applications/Final Cut Pro" lacks the ending, and a
  // relative path would depend on the working folder.
  if (!appPath.startsWith("/") || !appPath.endsWith(".app"))
    return { ok: false, effects: [], reason: "no Final Cut app path" };
  let entries: Dirent[];
  try {
    entries = await readdir(join(appPath, BUILTIN_DIR), { withFileTypes: true });
  } catch {
    const reason = "this Final Cut keeps no built-in audio effect presets where expected";
    return { ok: false, effects: [], reason };
  }
  const names = entries
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith("."))
    .map(({ name }) => plain(name, MAX_NAME))
    .filter(Boolean);
  const sorted = [...new Set(names)].toSorted((a, b) => a.localeCompare(b));
  return { ok: true, effects: sorted.slice(0, MAX_BUILTINS).map((name) => ({ name })) };
}

export function roleOfUnit(name: string): VoiceRole | null {
  return placeOf(name)?.role ?? null;
}

/**
 * `order` is the role's place in the chain and `preference` the pattern's place within the role,
 * lower being better. "DeEsser 2" gives order 9 and preference 0, "DeEsser" order 9 and preference
 * 1. The first role that fits wins, so a name gets one role at most.
 */
function placeOf(name: string): { role: VoiceRole; order: number; preference: number } | null {
  for (const [order, [role, patterns]] of ROLE_PATTERNS.entries()) {
    const preference = patterns.findIndex((pattern) => pattern.test(name));
    if (preference >= 0) return { role, order, preference };
  }
  return null;
}

export function voiceUnitsOf({
  audioUnits = [],
  builtins = [],
}: {
  audioUnits?: readonly AudioUnit[];
  builtins?: readonly { name: string }[];
}): VoiceUnit[] {
  const usable = audioUnits.filter(
    ({ type, fcp_effect: isEffect }) => isEffect && (type === "aufx" || type === "aumf"),
  );
  // Built-ins go in first. The sort below is stable, so where role, preference and name are equal
  // the built-in stays ahead of the audio unit.
  const named = [
    ...builtins.map(({ name }) => ({ name, source: "builtin" as const })),
    ...usable.map(({ name, type, subtype, mfr }) => ({
      name,
      source: "audio-unit" as const,
      au: { type, subtype, mfr },
    })),
  ];
  // The key holds the source as well, so a built-in and an audio unit of one name both stay, while
  // a repeat within one source is dropped.
  const taken = new Set<string>();
  return named
    .flatMap(({ name: given, ...unit }) => {
      // The cleaned name is used for the role, the key and the result alike, so names that differ
      // only in what `plain` removes count as one.
      const name = plain(given, MAX_NAME);
      const place = placeOf(name);
      const key = `${unit.source}:${name}`;
      if (!place || taken.has(key)) return [];
      taken.add(key);
      return [{ place, unit: { role: place.role, name, verified: "static" as const, ...unit } }];
    })
    .toSorted(
      (a, b) =>
        a.place.order - b.place.order ||
        a.place.preference - b.place.preference ||
        a.unit.name.localeCompare(b.unit.name),
    )
    .map(({ unit }) => unit);
}

export function voiceToolsOf(
  { features, plugins }: Pick<EditorCatalog, "features" | "plugins">,
  builtins: readonly { name: string }[] = [],
): VoiceTools {
  const isolation = isRecord(features?.["voice_isolation"]) ? features["voice_isolation"] : {};
  const version = isolation["fcpxml"];
  // Only a ruling of "no" blocks this; an absent one doesn't. The version must look like "1.11":
  // "2.0" and "1.111" are refused, and isolation is then null.
  const isCarried =
    isolation["available"] === true &&
    features?.["owner_ruling"] !== "no" &&
    typeof version === "string" &&
    /^1\.\d{1,2}$/.test(version);
  // A catalog loaded from disk is checked for its version, app, commands and templates but not for
  // its plugins, so a value that is no list counts as empty.
  const listed: unknown = plugins["audio_units"];
  const audioUnits = (Array.isArray(listed) ? listed : []) as AudioUnit[];
  // The names keep the playing order, so the cut to `MAX_TOOL_NAMES` takes from the end of the
  // chain.
  const names = voiceUnitsOf({ audioUnits, builtins }).map(({ name }) => name);
  return {
    isolation: isCarried ? version : null,
    installed: [...new Set(names)].slice(0, MAX_TOOL_NAMES),
  };
}

/**
 * Without an app path, or when the folder can't be read, the audio units of the catalog still make
 * up the list.
 */
export async function voiceToolsFor(catalog: EditorCatalog): Promise<VoiceTools> {
  const path = catalog.app?.path;
  const { effects } = path ? await readBuiltinAudioEffects(path) : { effects: [] };
  return voiceToolsOf(catalog, effects);
}

/**
 * Stricter than `voiceToolsOf`, which passes on any version of the right form: "1.12" is kept
 * there but gives false here. Anything that isn't a record gives false too.
 */
export function isolationCarried(tools: unknown): boolean {
  return isRecord(tools) && tools["isolation"] === ISOLATION_FCPXML;
}
