/**
 * NAME     rows: the controls of a section page, each with one short line and the rest behind its ⓘ
 */
import { isRecord } from "#page/lib/common/records.ts";
import { capitalised } from "#page/lib/common/wording.ts";
import type { Option, Row, RowKind } from "../sections/contract.ts";
import type { ViewOption, ViewRow } from "./types.ts";
import { isSame, isText } from "./values.ts";

/** Why nothing on a made edit's cards can be set. */
export const MADE = "ask Moxel to change a made edit";

/** In characters: what fits on one line of the inspector. */
const LINE_MAX = 52;
const WORD_LIST_MAX = 20;

const KINDS: ReadonlySet<RowKind> = new Set<RowKind>([
  "segmented",
  "switch",
  "menu",
  "text",
  "choose",
  "stepper",
  "tags",
  "range",
  "slider",
]);
/** The main process's file panels, with what a screen reader calls their buttons. */
const PICK_NAMES: ReadonlyMap<string, string> = new Map([
  ["music", "Choose a song"],
  ["cameras", "Choose the other camera angles"],
  ["reference", "Choose a video to match"],
  ["broll", "Choose folders of B-roll clips"],
]);
const RETRIES = ["look", "hand", "round-trip"];

/** Some reasons begin with "held" themselves. */
export const heldWhy = (why: string): string => why.replace(/^held /i, "");

const isLong = (line: string): boolean => Array.from(line).length > LINE_MAX;

/** Returns null for a row that can't be drawn. `shared` lists the reasons that the card says once. */
export function rowOf(sectionId: string, row: Row, shared: readonly string[] = []): ViewRow | null {
  if (!KINDS.has(row.kind) || ![row.path, row.id, row.label].every(isText)) return null;
  const asks = row.kind === "choose" ? actionOf(row) : {};
  if (!asks) return null;

  const key = `${sectionId}.${row.id}`;
  const held = row.held ? { why: heldWhy(row.held.why) } : null;
  const options = (row.options ?? [])
    .filter(({ label }) => isText(label))
    .map((option, at) => optionOf(option, `${key}.${at}`, row));
  const { item, values, retry } = row;
  const numbers = { min: row.min, max: row.max, step: row.step, chars: row.chars };
  const texts = { unit: row.unit, placeholder: row.placeholder, clear: row.clear };
  return {
    key,
    id: row.id,
    label: row.label,
    kind: row.kind,
    path: row.path,
    value: valueOf(row),
    held,
    disabled: held !== null,
    options,
    ...only(numbers, (value) => typeof value === "number"),
    ...only(texts, isText),
    ...(item && { item: { ...item, list: [...item.list], base: { ...item.base } } }),
    ...(row.kind === "switch" && values && { values }),
    ...(retry?.length && { retry }),
    ...asks,
    ...linesOf(row, held?.why ?? null, heldOptionsLine(options), shared),
    heldBy: held && shared.includes(held.why) ? `card-held-${sectionId}` : null,
  };
}

function only<T extends object>(fields: T, isGiven: (value: unknown) => boolean) {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => isGiven(value)));
}

/** What the row asks the main process for. Null when it is nothing that the main process knows. */
function actionOf({
  pick,
  chosen = null,
  action,
  path,
  value,
  label: of,
}: Row): Pick<ViewRow, "pick" | "chosen" | "action"> | null {
  if (pick) {
    const name = PICK_NAMES.get(pick);
    if (!name) return null;
    return { pick, chosen, action: { label: "Choose…", name: chosen ? `${name} again` : name } };
  }
  if (!path.startsWith("kit.")) return null;
  const label = isText(action) ? action : "Choose…";
  // A screen reader hears several of these on one card.
  const name = of.startsWith(label) ? of : `${of}: ${label}`;
  return { chosen: isText(value) ? value : null, action: { label, name } };
}

function valueOf({ kind, value }: Row): unknown {
  if (kind === "tags") return Array.isArray(value) ? value.filter(isText) : [];
  if (kind !== "range") return value ?? null;
  const { fromS, toS } = isRecord(value) ? value : {};
  return typeof fromS === "number" && typeof toS === "number" ? { fromS, toS } : null;
}

function optionOf({ value, label, held }: Option, key: string, row: Row): ViewOption {
  return {
    key,
    value: value ?? null,
    label,
    selected: isSame(value, row.value),
    held: held ? { why: heldWhy(held.why) } : null,
    disabled: Boolean(held || row.held),
  };
}

type Lines = Pick<ViewRow, "note" | "heldLine" | "reason" | "more" | "description">;

function linesOf(
  row: Row,
  why: string | null,
  heldLine: string | null,
  shared: readonly string[],
): Lines {
  const note = isText(row.note) ? row.note : null;
  if (why !== null) {
    const isShared = shared.includes(why);
    const reason = isShared || isLong(`Held: ${why}`) ? null : why;
    const behind = !isShared && reason === null ? `Held: ${why}` : null;
    const more = joinSaid([behind, note, row.more]);
    return { note: null, heldLine: null, reason, more, description: why };
  }
  const line = [note, heldLine].filter(isText).join(". ") || null;
  if (isText(row.more)) {
    const isBehind = note !== null && isLong(note);
    const shown = isBehind ? null : note;
    const more = joinSaid([isBehind ? note : null, row.more, heldLine]);
    return { note: shown, heldLine: null, reason: null, more, description: shown };
  }
  if (line && isLong(line)) {
    return { note: null, heldLine: null, reason: null, more: line, description: null };
  }
  return { note, heldLine, reason: null, more: null, description: line };
}

function joinSaid(texts: readonly (string | null | undefined)[]): string | null {
  const said = texts.filter(isText).map((text) => capitalised(text.trim().replace(/\.$/, "")));
  return said.join(". ") || null;
}

/** "A, B: not in this editor. C: needs a signed-in account" */
export function heldOptionsLine(options: readonly ViewOption[]): string | null {
  const byWhy = new Map<string, string[]>();
  for (const { label, held } of options) {
    if (held) byWhy.set(held.why, [...(byWhy.get(held.why) ?? []), label]);
  }
  return [...byWhy].map(([why, labels]) => `${labels.join(", ")}: ${why}`).join(". ") || null;
}

/** The keys of a row's Tab stops, in order. */
export function stopsOf(row: ViewRow): string[] {
  const { key, more, retry, held } = row;
  const canRetry = !held && retry?.some((what) => RETRIES.includes(what));
  return [
    ...(more ? [`${key}.more`] : []),
    ...controlStops(row),
    ...(canRetry ? [`${key}.retry`] : []),
  ];
}

function controlStops({ key, kind, value, max, clear }: ViewRow): string[] {
  if (kind === "stepper") return [`${key}.down`, `${key}.up`];
  if (kind === "range") {
    return [`${key}.from`, `${key}.to`, ...(clear && value ? [`${key}.clear`] : [])];
  }
  if (kind !== "tags") return [key];
  const words = Array.isArray(value) ? value : [];
  const isFull = words.length >= (max ?? WORD_LIST_MAX);
  return [...words.map((_, at) => `${key}.remove.${at}`), ...(isFull ? [] : [key])];
}
