/**
 * NAME     patch: maps the text fields and selects to settings, in both directions
 * PURPOSE  A save carries only the edited fields, so a half-typed value cannot get another one refused.
 * SCOPE    FIELDS, patchFor
 */
import type { PublicSettings } from "#bridge/types/settings.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { field } from "../elements.ts";
import { pageState } from "../page-state.ts";

export type Patch = Record<string, unknown>;

const MAX_NAME = 200;
const PROFILE_FIELDS = [
  ["pf-first", "firstName"],
  ["pf-last", "lastName"],
  ["pf-role", "role"],
  ["pf-company", "company"],
] as const;

type Stored = (settings: PublicSettings) => string | undefined;

/** Maps a field's id to the stored value that it shows. */
export const FIELDS: ReadonlyMap<string, Stored> = new Map<string, Stored>([
  ...PROFILE_FIELDS.map(([id, name]): [string, Stored] => [id, ({ account }) => account[name]]),
  ["pf-display", (it) => it.userName],
  ["resume", (it) => it.resume],
  ["memory-profile", (it) => it.memoryProfile],
  ["memory-volatile", (it) => it.memoryVolatile],
  ["speaker-names", (it) => it.speakerNames],
  ["vocabulary", (it) => it.vocabulary],
  ["cleanup-level", (it) => it.dictationCleanupLevel],
  ["dictation-style", (it) => it.dictationStyle],
  ["tts-provider", ({ tts }) => tts.provider],
  ["tts-rate", ({ tts }) => String(tts.rate ?? 1)],
  ["moxel-language", (it) => it.moxelLanguage],
  ["stt-language", (it) => it.sttLanguage],
  ["provider", (it) => it.provider],
  ["smart-model", (it) => tiersOf(it.provider)["smart"] ?? defaultSmartModel(it.provider)],
]);

export function patchFor(ids: readonly string[]): Patch {
  return SettingsNav.pickPatch(buildSettingsPatch(ids), SettingsNav.patchKeysFor(ids));
}

/** The store merges `account`, `tts` and `models`, so they hold only what was edited. */
function buildSettingsPatch(ids: readonly string[]): Patch {
  return {
    account: accountFromFields(ids),
    userName: line("pf-display", MAX_NAME),
    resume: field("resume").value,
    memoryProfile: field("memory-profile").value,
    memoryVolatile: field("memory-volatile").value,
    speakerNames: line("speaker-names", 512),
    vocabulary: line("vocabulary", 2000),
    dictationCleanupLevel: field("cleanup-level").value || "medium",
    dictationStyle: field("dictation-style").value || "auto",
    tts: {
      ...(ids.includes("tts-provider") && { provider: field("tts-provider").value }),
      ...(ids.includes("tts-rate") && { rate: Number(field("tts-rate").value) }),
    },
    moxelLanguage: field("moxel-language").value || "auto",
    sttLanguage: field("stt-language").value || "auto",
    provider: field("provider").value,
    models: modelOverride(field("provider").value, field("smart-model").value),
  };
}

function accountFromFields(ids: readonly string[]): Patch {
  const edited = PROFILE_FIELDS.filter(([id]) => ids.includes(id));
  return Object.fromEntries(edited.map(([id, name]) => [name, line(id, MAX_NAME)]));
}

function line(id: string, max: number): string {
  return cutText(field(id).value.trim(), max);
}

/** The default model is not stored, so a later change of the default reaches this user. */
function modelOverride(provider: string, chosen: string): Patch {
  const tiers = { ...tiersOf(provider) };
  if (chosen && chosen !== defaultSmartModel(provider)) tiers["smart"] = chosen;
  else delete tiers["smart"];
  return { [provider]: tiers };
}

function tiersOf(provider: string): Record<string, string> {
  const tiers = pageState.settings?.models[provider];
  return typeof tiers === "object" ? tiers : {};
}

function defaultSmartModel(provider: string): string | undefined {
  return pageState.catalogue[provider]?.defaults.smart;
}
