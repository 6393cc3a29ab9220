/**
 * NAME     page-settable: which settings a page may change, and which values a packaged build refuses
 * PURPOSE  A compromised page must not be able to name a program to run, a folder to read or a destination for a key.
 * SCOPE    rendererSettable and refuseForBuild, for the settings channels and the native panel.
 */
import type { StoredSettings } from "#bridge/types/settings.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { NATIVE_PANELS } from "#page/lib/common/native-panels.ts";

export const RENDERER_SETTABLE = [
  "provider",
  "models",
  "smart",
  "plainCode",
  "dataGate",
  "webSearch",
  "cua",
  "video",
  "tts",
  "voice",
  "talk",
  "markHold",
  "dictationHold",
  "sttLanguage",
  "moxelLanguage",
  "moxelLife",
  "moxelSkin",
  "moxelSize",
  "moxelLook",
  "nib",
  "greetOnOpen",
  "teamWelcome",
  "autoUpdate",
  "knowledgeDir",
  "account",
  "userName",
  "resume",
  "jobDescription",
  "memoryProfile",
  "memoryVolatile",
  "speakerNames",
  "vocabulary",
  "transcriptCorrection",
  "dictationCleanupLevel",
  "dictationStyle",
  "dictationInlineCommands",
  "dictationIntentCommands",
  "dictationScreenContext",
  "notetakerCallOffer",
  "notetakerConsentReminder",
  "notetakerChatNotice",
  "meetingCues",
  "meetingCueVision",
  "meetingCueVisionScreen",
  "fullNativeMode",
  ...NATIVE_PANELS,
  "nativeMicCapture",
  "nativeOnly",
  "autoDownloadModels",
  "collectTraining",
] as const satisfies (keyof StoredSettings)[];

/** On-device speech exists in development runs alone. */
const DEV_ONLY_SETTABLE = ["autoDownloadModels", "collectTraining"];

export function rendererSettable({ packaged }: { packaged: boolean }): ReadonlySet<string> {
  const all = new Set<string>(RENDERER_SETTABLE);
  if (packaged) for (const key of DEV_ONLY_SETTABLE) all.delete(key);
  return all;
}

/** Valid values that a packaged build still refuses. */
export const PACKAGED_VALUE_RULES: ReadonlyMap<string, (value: unknown) => boolean> = new Map([
  ["provider", (value: unknown) => value === "managed"],
]);

/** Removes the refused keys from the patch and returns their names. */
export function refuseForBuild(
  clean: UnknownRecord,
  { packaged }: { packaged: boolean },
): string[] {
  if (!packaged) return [];
  const refused = Object.keys(clean).filter(
    (key) => PACKAGED_VALUE_RULES.get(key)?.(clean[key]) === false,
  );
  for (const key of refused) delete clean[key];
  return refused;
}
