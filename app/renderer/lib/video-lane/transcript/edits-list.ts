/**
 * NAME     edits-list: the delivered edits that the page offers to change
 */
import { isRecord } from "../../common/records.ts";
import { make } from "../../dom/make.ts";
import { RUN_ID } from "../edit-rules.ts";
import { listOf, numberIn, oneLine } from "../text.ts";
import { MAX_TEXT } from "./read-snapshot.ts";
import { button, row } from "./render.ts";

export interface EditRow {
  runId: string;
  project: string;
  revision: number | null;
  library: string | null;
  /** Something of the edit was left out. */
  gaps: boolean;
  /** The edit lives in the Edit Studio, and is changed there. */
  inEditor: boolean;
  /** False for films and sorted clips. */
  hasWords: boolean;
  updatedAt: number;
}

/** The states of an import after which the library has the edit. */
const IN_LIBRARY = ["verified", "unverified", "failed"];
const DELIVERED = ["delivered", "delivered-with-gaps"];

/** Newest first. */
export function editsOf(answer: unknown): EditRow[] {
  const runs = isRecord(answer) ? listOf(answer["runs"]) : [];
  return runs.flatMap(readRun).toSorted((a, b) => b.updatedAt - a.updatedAt);
}

function readRun(run: unknown): EditRow[] {
  if (!isRecord(run)) return [];
  const { runId, state, delivery, project, name, revision, library, inEditor, updatedAt } = run;
  const isShown = DELIVERED.includes(String(state)) && run["undone"] !== true;
  if (typeof runId !== "string" || !RUN_ID.test(runId) || !isShown) return [];
  const made = isRecord(delivery) ? delivery : {};
  const named = [made["project"], project, name].find(Boolean);
  const isInLibrary = IN_LIBRARY.includes(String(made["import"]));
  // A movie that comes late closes its gap. The state stays.
  const isWhole = made["import"] === "verified" && listOf(made["gaps"]).length === 0;
  return [
    {
      runId,
      project: oneLine(named ?? "Your edit", MAX_TEXT),
      revision: Number.isInteger(revision) ? numberIn(revision, 1, 9999) : null,
      library: (isInLibrary && oneLine(library, MAX_TEXT)) || null,
      gaps: state === "delivered-with-gaps" && !isWhole,
      inEditor: inEditor === true,
      hasWords: run["hasWords"] !== false,
      updatedAt: numberIn(updatedAt, 0, Infinity) ?? 0,
    },
  ];
}

export function renderEdits(
  doc: Document,
  rows: readonly EditRow[],
  openId: string | null,
): HTMLElement[] {
  return rows.map(({ runId, project, library, gaps, inEditor, hasWords }) => {
    const saved = library ? `In ${library}` : "Saved as a file";
    const where = inEditor ? "In the Edit Studio" : saved;
    const hint = gaps ? `${where} · delivered with gaps` : where;
    const isOpen = runId === openId && !inEditor;
    const state = isOpen ? "Open below" : inEditor || hasWords ? "" : "No words to change";
    const control = state
      ? make(doc, "span", { class: "set-state" }, state)
      : button(doc, inEditor ? "Open in editor" : "Open", {
          [inEditor ? "data-editor" : "data-open"]: runId,
          "aria-label": `${inEditor ? "Open in editor" : "Open"}: ${project}`,
        });
    return row(doc, project, hint, control);
  });
}
