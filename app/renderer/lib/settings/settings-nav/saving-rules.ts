/**
 * NAME     saving-rules: what each Settings field saves, and how a refusal is worded
 * PURPOSE  A field sends only its own keys. The store drops an invalid value silently, so a refusal shows as a difference.
 * SCOPE    Pure, for the instant saving of the Settings window.
 */
import type { StoredSettings } from "#bridge/types/settings.ts";
import { ACCOUNT_FIELD_LABELS, ACCOUNT_FIELD_REASONS, SETTING_LABELS } from "./setting-labels.ts";

type Fields = Readonly<Record<string, unknown>>;
type SettingKey = keyof StoredSettings;

/** Maps a field's id to the key it owns. These fields save while the user types. */
const TYPED_FIELDS = new Map<string, SettingKey>([
  ["resume", "resume"],
  ["memory-profile", "memoryProfile"],
  ["memory-volatile", "memoryVolatile"],
  ["speaker-names", "speakerNames"],
  ["vocabulary", "vocabulary"],
  ["pf-first", "account"],
  ["pf-last", "account"],
  ["pf-role", "account"],
  ["pf-company", "account"],
  ["pf-display", "userName"],
]);
/** These fields save when they change. */
const CHOSEN_FIELDS = new Map<string, SettingKey>([
  ["transcript-correction", "transcriptCorrection"],
  ["smart-model", "models"],
  ["provider", "provider"],
  ["cleanup-level", "dictationCleanupLevel"],
  ["dictation-style", "dictationStyle"],
  ["tts-provider", "tts"],
  ["tts-rate", "tts"],
  ["moxel-language", "moxelLanguage"],
  ["stt-language", "sttLanguage"],
]);

/** The store merges these records, so only the fields that were sent can be compared. */
const MERGED_KEYS = new Set(["account", "cua", "models", "talk", "tts", "video", "voice"]);

export function patchKeysFor(ids: Iterable<string>): SettingKey[] {
  return [
    ...new Set([...ids].flatMap((id) => TYPED_FIELDS.get(id) ?? CHOSEN_FIELDS.get(id) ?? [])),
  ];
}

export function savesOnInput(id: string): boolean {
  return TYPED_FIELDS.has(id);
}

export function pickPatch<Patch extends object>(
  patch: Patch,
  keys: readonly string[],
): Partial<Patch> {
  const picked: Partial<Patch> = {};
  for (const key in patch) if (keys.includes(key)) picked[key] = patch[key];
  return picked;
}

/** Returns the keys of `sent` that did not come back as sent. Without an answer that is all of them. */
export function unsavedKeys(sent: object, got: unknown): string[] {
  if (!isFields(got)) return Object.keys(sent);
  return Object.entries(sent)
    .filter(([key, value]: [string, unknown]) => {
      if (!MERGED_KEYS.has(key) || !isFields(value)) return !isSame(value, got[key]);
      const stored = isFields(got[key]) ? got[key] : {};
      return Object.entries(value).some(([field, text]) => !isSame(text, stored[field]));
    })
    .map(([key]) => key);
}

/** `patch` is the patch as sent; it lets a refused profile name the fields that changed. */
export function rejectionText(keys: readonly string[], patch: { account?: unknown } = {}): string {
  const refused = [...new Set(keys)].filter(Boolean);
  if (refused.length === 0) return "";
  const sentFields =
    refused.includes("account") && isFields(patch.account) ? Object.keys(patch.account) : [];
  const fields = sentFields.filter((field) => ACCOUNT_FIELD_LABELS.has(field));
  const labels = refused.flatMap((key) =>
    key === "account" && fields.length > 0
      ? fields.flatMap((field) => ACCOUNT_FIELD_LABELS.get(field) ?? [])
      : (SETTING_LABELS.get(key) ?? []),
  );
  const unnamed = refused.filter((key) => !SETTING_LABELS.has(key)).length;
  if (labels.length === 0)
    return unnamed > 1 ? "Some settings weren’t saved." : "That setting wasn’t saved.";
  if (unnamed > 0) labels.push(unnamed === 1 ? "one other setting" : `${unnamed} other settings`);

  const subject = new Intl.ListFormat("en-GB").format(new Set(labels));
  if (labels.length > 1) return `${subject} weren’t saved.`;
  const reason = ACCOUNT_FIELD_REASONS.get(fields[0] ?? "");
  return reason ? `${subject} wasn’t saved: ${reason}` : `${subject} wasn’t saved.`;
}

interface Notice {
  message?: string;
  rejected?: readonly string[];
}

export function rejectedFromNotice(notice: Notice | null | undefined): string[] {
  return [...(notice?.rejected ?? [])];
}

/** Names refused settings by their rows. A notice that names no row keeps its own words, which may give the reason. */
export function noticeText(notice: Notice | null | undefined): string {
  const keys = rejectedFromNotice(notice);
  if (keys.some((key) => SETTING_LABELS.has(key))) return rejectionText(keys);
  return notice?.message || rejectionText(keys);
}

function isSame(a: unknown, b: unknown): boolean {
  if (a === b || (isBlank(a) && isBlank(b))) return true;
  if (!isNested(a) || !isNested(b) || Array.isArray(a) !== Array.isArray(b)) return false;
  const filled = (value: Fields) => Object.keys(value).filter((key) => !isBlank(value[key]));
  return filled(a).length === filled(b).length && filled(a).every((key) => isSame(a[key], b[key]));
}

/** An emptied list or record counts as blank, because the store may drop it. */
function isBlank(value: unknown): boolean {
  if (isNested(value)) return Object.values(value).every(isBlank);
  return value === undefined || value === null || value === "";
}

function isNested(value: unknown): value is Fields {
  return typeof value === "object" && value !== null;
}

function isFields(value: unknown): value is Fields {
  return isNested(value) && !Array.isArray(value);
}
