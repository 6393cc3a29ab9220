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
  /** Another version of the same edit is in use. This one's words can't be changed. */
  older: "earlier" | "undone" | null;
  /** False for films and sorted clips. */
  hasWords: boolean;
  /** The editor that the edit can be opened in. */
  opensIn: string | null;
  hasMovie: boolean;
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
  const isDelivered = DELIVERED.includes(String(state));
  if (typeof runId !== "string" || !RUN_ID.test(runId) || !isDelivered) return [];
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
      older: run["undone"] === true ? "undone" : run["older"] === true ? "earlier" : null,
      hasWords: run["hasWords"] !== false,
      opensIn: oneLine(run["opensIn"], MAX_TEXT) || null,
      hasMovie: typeof made["movie"] === "string" || run["savedMovie"] === true,
      updatedAt: numberIn(updatedAt, 0, Infinity) ?? 0,
    },
  ];
}

export function renderEdits(
  doc: Document,
  rows: readonly EditRow[],
  openId: string | null,
): HTMLElement[] {
  return rows.map((edit) => {
    const { runId, project, gaps, hasMovie, older } = edit;
    const hint = [placeOf(edit), older && MARKS[older], gaps && "delivered with gaps"];
    const opener = ([label, attribute]: Opener) =>
      button(doc, label, { [attribute]: runId, "aria-label": `${label}: ${project}` });
    const state = (text: string) => make(doc, "span", { class: "set-state" }, text);
    const isOpen = runId === openId && !edit.inEditor;
    const main = openerOf(edit);
    const controls = [
      ...(hasMovie ? [opener(["Open the movie", "data-movie"])] : []),
      ...(isOpen ? [state("Open below")] : main ? [opener(main)] : []),
    ];
    if (controls.length === 0 && !older) controls.push(state("No words to change"));
    return row(doc, project, hint.filter(Boolean).join(" · "), ...controls);
  });
}

const MARKS = { earlier: "Earlier version", undone: "Undone" } as const;

function placeOf({ inEditor, library, older }: EditRow): string {
  if (inEditor) return "In the Edit Studio";
  if (library) return `In ${library}`;
  return older ? "" : "Saved as a file"; // a version of the Studio's may have no file
}

type Opener = [label: string, attribute: string];

/** What opens the edit itself, if anything does. */
function openerOf({ inEditor, hasWords, opensIn, older }: EditRow): Opener | null {
  if (inEditor) return ["Open in editor", "data-editor"];
  if (hasWords && !older) return ["Open", "data-open"];
  return opensIn ? [`Open in ${opensIn}`, "data-project"] : null;
}
