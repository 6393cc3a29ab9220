/**
 * NAME     merge: one settings record laid over another
 * PURPOSE  a patch or an old file names single switches of a family and leaves the rest as they are
 * SCOPE    mergeSettings, by the files' reader and the store
 * NOTES    one level deep and no deeper: a patch that names `video.story` replaces the whole story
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
