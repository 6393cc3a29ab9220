/**
 * NAME     overlay-safe: replaces secrets with descriptions in what an overlay is about to show
 * PURPOSE  Moxel must never write a code or a key on the screen.
 * SCOPE    Exports overlaySafe, applied to every push to an overlay, including a resent card.
 * NOTES    A payload without secrets is returned as the same object.
 */
import type { Secrets } from "#main/moxel/question/secrets.ts";

const MAX_DEPTH = 6;
/** Longer texts are pictures and other blobs. */
const MAX_TEXT = 4_000;

/** The fields that hold visible text: captions, beats, cards and jobs with their rows, steps and labels. */
const OVERLAY_TEXT_KEYS = new Set([
  "caption",
  "detail",
  "groundLabel",
  "label",
  "labels",
  "lead",
  "message",
  "note",
  "sub",
  "text",
  "title",
]);

export function overlaySafe<T>(payload: T, secrets: Pick<Secrets, "hide">, depth?: number): T;
export function overlaySafe(payload: unknown, secrets: Pick<Secrets, "hide">, depth = 0): unknown {
  if (typeof payload !== "object" || payload === null || depth > MAX_DEPTH) return payload;
  const deeper = (value: unknown) => overlaySafe(value, secrets, depth + 1);
  const describe = (text: string): string =>
    text.length > MAX_TEXT || text.startsWith("data:") ? text : secrets.hide(text);

  if (Array.isArray(payload)) return mapChanged(payload, deeper);
  if (ArrayBuffer.isView(payload)) return payload;
  let copy: Record<string, unknown> | null = null;
  for (const [key, value] of Object.entries(payload)) {
    const isText = OVERLAY_TEXT_KEYS.has(key);
    const safe =
      typeof value === "string"
        ? isText
          ? describe(value)
          : value
        : isText && Array.isArray(value)
          ? mapChanged(value, (item) => (typeof item === "string" ? describe(item) : deeper(item)))
          : deeper(value);
    if (safe === value) continue;
    copy ??= { ...payload };
    copy[key] = safe;
  }
  return copy ?? payload;
}

/** Returns the same array if no item changed. */
function mapChanged(list: unknown[], change: (item: unknown) => unknown): unknown[] {
  let copy: unknown[] | null = null;
  list.forEach((item, at) => {
    const changed = change(item);
    if (changed === item) return;
    copy ??= [...list];
    copy[at] = changed;
  });
  return copy ?? list;
}
