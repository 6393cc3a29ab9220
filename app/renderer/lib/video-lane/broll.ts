/**
 * NAME     broll: offers cutaways from the user's own footage, one by one
 * PURPOSE  Nothing starts selected: without a tap, no cutaway is placed.
 * SCOPE    BrollView, for the Video edits page. It calls no bridge.
 */
import { isRecord, type UnknownRecord } from "../common/records.ts";
import { make } from "../dom/make.ts";
import { type Crop, cropTile, THUMB_W, thumbnail } from "./crop.ts";
import { INSERT_ID, MAX_PROPOSALS, RUN_ID, SET_HASH } from "./edit-rules.ts";
import { isLocalPicture, listOf, numberIn, oneLine } from "./text.ts";

const MAX_SIDE = 8192;

export interface Cutaway {
  id: string;
  /** The words that it goes over. */
  word: string;
  clip: string;
  at: string;
  length: string;
  seen: string;
  why: string;
  sound: string;
  thumb: Crop | null;
}
export interface CutawaySet {
  runId: string;
  hash: string;
  name: string;
  rows: Cutaway[];
}
export interface BrollModel {
  readonly view: CutawaySet;
  readonly on: Set<string>;
  /** The answer is on its way. */
  busy: boolean;
}

function readView(given: unknown): CutawaySet | null {
  const { ok, runId, hash, name, rows } = isRecord(given) ? given : {};
  const isNamed =
    typeof runId === "string" &&
    RUN_ID.test(runId) &&
    typeof hash === "string" &&
    SET_HASH.test(hash);
  if (ok !== true || !isNamed) return null;
  const read = listOf(rows)
    .slice(0, MAX_PROPOSALS)
    .flatMap((row) => (isRecord(row) ? readRow(row) : []));
  return read.length > 0
    ? { runId, hash, name: oneLine(name, 60) || "your edit", rows: read }
    : null;
}

function readRow(row: UnknownRecord): Cutaway[] {
  const { id } = row;
  if (typeof id !== "string" || !INSERT_ID.test(id)) return [];
  return [
    {
      id,
      word: oneLine(row["word"], 40),
      clip: oneLine(row["clip"], 40),
      at: oneLine(row["at"], 12),
      length: oneLine(row["length"], 12),
      seen: oneLine(row["seen"], 80),
      why: oneLine(row["why"], 120),
      sound: oneLine(row["sound"], 40),
      thumb: readThumb(row["thumb"]),
    },
  ];
}

function readThumb(thumb: unknown): Crop | null {
  const { src, crop, sheet } = isRecord(thumb) ? thumb : {};
  if (!isLocalPicture(src) || !isRecord(crop) || !isRecord(sheet)) return null;
  const sides = [crop["width"], crop["height"], sheet["width"], sheet["height"]];
  const [width, height, sheetWidth, sheetHeight] = sides.map((it) => numberIn(it, 1, MAX_SIDE));
  const [left, top] = [crop["left"], crop["top"]].map((it) => numberIn(it, 0, MAX_SIDE));
  if (!width || !height || !sheetWidth || !sheetHeight) return null;
  if (typeof left !== "number" || typeof top !== "number") return null;
  const whole = { width: sheetWidth, height: sheetHeight };
  return cropTile(src, whole, { left, top, width, height }, THUMB_W);
}

function modelOf(view: CutawaySet | null): BrollModel | null {
  return view && { view, on: new Set(), busy: false };
}

/** Returns false for a cutaway that isn't shown. */
function toggle({ view, on }: BrollModel, id: string): boolean {
  if (!view.rows.some((row) => row.id === id)) return false;
  if (!on.delete(id)) on.add(id);
  return true;
}

/** With `none`, no cutaway is accepted, whatever is turned on. */
function answerOf({ view, on }: BrollModel, none = false) {
  const { runId, hash, rows } = view;
  const accept = none ? [] : rows.map(({ id }) => id).filter((id) => on.has(id));
  return { runId, hash, accept };
}

function render(doc: Document, model: BrollModel | null): HTMLElement[] {
  if (!model) return [];
  const { view, on, busy } = model;
  const { rows, name } = view;
  const count = rows.length === 1 ? "One cutaway" : `${rows.length} cutaways`;
  const lead = `${count} from your own footage for “${name}”. Only the ones you turn on are placed.`;
  const use = on.size === 0 ? "selected" : on.size === 1 ? "this one" : `these ${on.size}`;
  const button = (act: string, text: string, kind: string, disabled: boolean) =>
    make(
      doc,
      "button",
      { class: `ot-btn ${kind}`, type: "button", "data-act": act, disabled },
      text,
    );
  return [
    make(doc, "p", { class: "vl-lead" }, lead),
    make(doc, "ol", { class: "br-rows" }, ...rows.map((row) => rowOf(doc, row, on.has(row.id)))),
    make(
      doc,
      "div",
      { class: "vl-acts" },
      button("none", "No B-roll", "", busy),
      button("use", `Use ${use}`, "is-primary", busy || on.size === 0),
    ),
  ];
}

function rowOf(doc: Document, row: Cutaway, isOn: boolean): HTMLElement {
  const { id, word, at, clip, length, sound, seen, why } = row;
  const said = `“${word}”`;
  const title = make(doc, "b", {}, said, make(doc, "span", { class: "br-at" }, ` at ${at}`));
  const source = make(doc, "small", {}, `${clip} · ${length} · ${sound}`);
  const reason = make(doc, "small", {}, why ? `${seen} · ${why}` : seen);
  const text = isOn ? "Using" : "Use";
  const use = {
    class: "ot-btn",
    type: "button",
    "data-act": "toggle",
    "data-id": id,
    "aria-pressed": String(isOn),
    "aria-label": `${text} ${id}, ${said}`,
  };
  return make(
    doc,
    "li",
    {
      class: isOn ? "br-row is-on" : "br-row",
      "aria-label": `${id}: ${said} at ${at}, ${clip}, ${length}`,
    },
    thumbnail(doc, row.thumb),
    make(doc, "div", { class: "br-facts" }, title, source, reason),
    make(doc, "button", use, text),
  );
}

export const BrollView = Object.freeze({ readView, modelOf, toggle, answerOf, render, THUMB_W });
