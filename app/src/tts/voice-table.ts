/**
 * NAME     voice-table: a vendor voice for each language, in development runs
 * PURPOSE  A developer with a vendor key hears the voices that the gateway picks for users.
 * SCOPE    parseVoiceTable, voiceFor, VOICE_ID
 */
import { isRecord } from "#main/shared/values.ts";
import { isSpokenLanguage } from "#main/speech/languages.ts";

export const VOICE_ID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
const KEY_SHOWN_CHARS = 20;

/** Language code to voice id. */
export type VoiceTable = ReadonlyMap<string, string>;

/** Takes JSON text or a parsed value. A bad entry is dropped and named in `problems`. */
export function parseVoiceTable(raw?: unknown): { table: VoiceTable; problems: string[] } {
  const table = new Map<string, string>();
  const isText = typeof raw === "string";
  if (raw === undefined || raw === null || (isText && !raw.trim())) return { table, problems: [] };
  let entries: unknown;
  try {
    entries = isText ? JSON.parse(raw) : raw;
  } catch {
    return { table, problems: ["not JSON"] };
  }
  if (!isRecord(entries)) return { table, problems: ["not an object"] };

  const problems: string[] = [];
  for (const [key, id] of Object.entries(entries)) {
    const shown = JSON.stringify(key).slice(0, KEY_SHOWN_CHARS);
    if (!isSpokenLanguage(key)) problems.push(`language ${shown}`);
    else if (typeof id !== "string" || !VOICE_ID.test(id)) problems.push(`voice for ${key}`);
    else table.set(key, id.toLowerCase());
  }
  return { table, problems };
}

export function voiceFor(
  lang: unknown,
  { table, baseVoiceId }: { table?: VoiceTable | null; baseVoiceId?: string | undefined } = {},
): { voiceId: string | null; language: string } {
  const language = isSpokenLanguage(lang) ? lang : "en";
  return { voiceId: table?.get(language) ?? (baseVoiceId || null), language };
}
