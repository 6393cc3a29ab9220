/**
 * NAME     features: which of its own features an installed Final Cut Pro offers
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { CatalogCommand, EditorCatalog } from "../record/types.ts";

/** "yes": a plan may use Final Cut's own features, each behind its own consent. */
export const OWNER_RULING: "yes" | "no" | "pending" = "yes";
const CAPTIONS_FROM = "11.0";
const ISOLATION = "adjust-voiceIsolation";

const COMMANDS = {
  generate_captions: "CreateCaptions",
  edit_detection: "SceneDetectBlade",
  auto_mask: "AddSemanticMaskEffect",
  magnetic_mask: "AddObjectMaskEffect",
  enhance_light_and_color: "AddEnhanceLightAndColorEffect",
  match_color: "ToggleMatchColor",
  enhance_audio: "EnhanceAudio",
  smart_conform: "AutoReframe",
  beat_detection: "DetectBeats",
} as const;

/** Without a `version`, captions are judged by the command and the processor alone. */
export function featuresOf(
  commands: readonly Pick<CatalogCommand, "id">[],
  fcpxml: Pick<NonNullable<EditorCatalog["fcpxml"]>, "versions" | "dtds">,
  arch: string,
  version?: string | null,
): UnknownRecord {
  const ids = new Set(commands.map(({ id }) => id));
  const features: UnknownRecord = Object.fromEntries(
    Object.entries(COMMANDS).map(([feature, command]) => [
      feature,
      { available: ids.has(command), command },
    ]),
  );
  const isNewEnough = version === undefined || versionAtLeast(version, CAPTIONS_FROM);
  features["generate_captions"] = {
    available: ids.has(COMMANDS.generate_captions) && arch === "arm64" && isNewEnough,
    command: COMMANDS.generate_captions,
    requires: ["apple-silicon", `final-cut-${CAPTIONS_FROM}`],
    langs: ["en-US"],
  };
  const isolation = fcpxml.versions.find((one) => {
    const dtd = fcpxml.dtds[one];
    return isRecord(dtd) && Array.isArray(dtd["elements"]) && dtd["elements"].includes(ISOLATION);
  });
  features["voice_isolation"] = { available: isolation !== undefined, fcpxml: isolation ?? null };
  features["owner_ruling"] = OWNER_RULING;
  return features;
}

/** 12.3 is at least 12 and 12.2.9, and is not at least 12.3.1. */
export function versionAtLeast(version: string | null | undefined, min: string): boolean {
  const own = (version ?? "").split(".").map((part) => (/^\d+$/.test(part) ? Number(part) : null));
  if (typeof own[0] !== "number") return false;
  const parts = min.split(".").map(Number);
  const at = parts.findIndex((part, index) => (own[index] ?? 0) !== part);
  return at < 0 || (own[at] ?? 0) > (parts[at] ?? 0);
}
