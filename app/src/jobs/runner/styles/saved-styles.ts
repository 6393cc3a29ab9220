/**
 * NAME     saved-styles: the editing styles that the account has learned
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { LearnedStyle } from "#main/shared/video-wire.ts";
import { JOB_ID, type RecordStore } from "../../store/file-store.ts";
import { refused } from "../types.ts";

/**
 * Counted from the end of the sorted ids: with 60 saved, the first 10 are left out of the list.
 * They stay saved, and newestStyle and onRemoveStyle still reach them.
 */
const MAX_LISTED = 50;

export interface ListedStyle {
  id: string;
  name: unknown;
  aspect: string | null;
  zooms: UnknownRecord | null;
  captions: { style: unknown; words_per_caption: unknown } | null;
  cut: unknown;
  /** The kinds of what it was learned from. */
  samples: string[];
}

/** Ids begin with the time, so the newest comes last. */
export async function onStyles(
  styles: Pick<RecordStore, "list" | "load">,
): Promise<{ ok: true; styles: ListedStyle[] }> {
  const listed: ListedStyle[] = [];
  for (const id of (await styles.list()).slice(-MAX_LISTED)) {
    const style = await styles.load(id);
    if (style) listed.push(entryOf(id, style));
  }
  return { ok: true, styles: listed };
}

/** Skips a style that can't be opened. */
export async function newestStyle(
  styles: Pick<RecordStore, "list" | "load">,
): Promise<string | null> {
  // Stops at the first style that opens, so older ones are not read.
  for (const id of (await styles.list()).toReversed()) {
    if (await styles.load(id).catch(() => null)) return id;
  }
  return null;
}

export async function onRemoveStyle(
  styles: Pick<RecordStore, "load" | "remove">,
  given: unknown,
): Promise<{ ok: true } | ReturnType<typeof refused>> {
  const id = isRecord(given) ? given["id"] : given;
  // The pattern is tested before the load, because a file store throws on a bad id instead of
  // giving null. A style that loads as null is refused too, and is not removed.
  if (typeof id !== "string" || !JOB_ID.test(id) || !(await styles.load(id))) {
    return refused("no saved style with that id");
  }
  await styles.remove(id);
  return { ok: true };
}

/**
 * The saved fields are unchecked. Name and cut pass through as they are, the others become null
 * when they have the wrong kind, and bad samples drop out: evidence of [{ kind: "video" }, 3, {
 * kind: 5 }] gives ["video"].
 */
function entryOf(id: string, style: Partial<Record<keyof LearnedStyle, unknown>>): ListedStyle {
  const { name, aspect, zooms, captions, cut = null, evidence } = style;
  // The empty object is needed because taking fields out of null would throw.
  const { style: look, words_per_caption } = isRecord(captions) ? captions : {};
  return {
    id,
    name,
    aspect: typeof aspect === "string" ? aspect : null,
    zooms: isRecord(zooms) ? zooms : null,
    captions: isRecord(captions) ? { style: look, words_per_caption } : null,
    cut,
    samples: (Array.isArray(evidence) ? evidence : [])
      .map((sample: unknown) => (isRecord(sample) ? sample["kind"] : null))
      .filter((kind) => typeof kind === "string"),
  };
}
