/**
 * NAME     merge: merges one settings record over another
 * PURPOSE  A patch or an old file can set single fields of a family without affecting the rest.
 * SCOPE    mergeSettings, used by the file reader and the store.
 * NOTES    Merges one level deep only: a patch with `video.story` replaces the whole story.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

export const DEEP_MERGE_KEYS = [
  "models",
  "keybindings",
  "account",
  "cua",
  "video",
  "tts",
  "stt",
  "talk",
  "voice",
  "capture",
  "reliability",
];

export function mergeSettings(base: object, over: object): UnknownRecord {
  const merged: UnknownRecord = { ...base, ...over };
  const below = new Map<string, unknown>(Object.entries(base));
  for (const key of DEEP_MERGE_KEYS) {
    const [old, young] = [below.get(key), merged[key]];
    if (isRecord(old) && isRecord(young)) merged[key] = { ...old, ...young };
  }
  return merged;
}
