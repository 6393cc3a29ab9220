/**
 * NAME     page-settable: which settings a page may change, and what a packaged build refuses
 * PURPOSE  a page that is taken over cannot name a program to run, a folder to read from or a key to send elsewhere
 * SCOPE    rendererSettable, refuseForBuild; for the settings channels and the native panel
 */
import type { StoredSettings } from "#bridge/types/settings.ts";
import type { UnknownRecord } from "#main/shared/values.ts";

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
  "nativeBar",
  "nativeDrawerShell",
  "nativeDrawerContent",
  "nativeDrawerButtons",
  "nativeComposeInput",
  "nativeSettings",
  "nativeMicCapture",
  "nativeOnly",
  "autoDownloadModels",
  "collectTraining",
] as const satisfies (keyof StoredSettings)[];

/** On-device speech exists in development runs alone. */
export const DEV_ONLY_SETTABLE = ["autoDownloadModels", "collectTraining"];

export function rendererSettable({ packaged }: { packaged: boolean }): ReadonlySet<string> {
  const all = new Set<string>(RENDERER_SETTABLE);
  if (packaged) for (const key of DEV_ONLY_SETTABLE) all.delete(key);
  return all;
}

/** Values that pass their check but have no place in what users install. */
export const PACKAGED_VALUE_RULES: ReadonlyMap<string, (value: unknown) => boolean> = new Map([
  ["provider", (value: unknown) => value === "managed"],
]);

/** Takes the refused keys out of the patch and names them. */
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
