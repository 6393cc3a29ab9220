/**
 * NAME     projects: the list of the user's projects
 * PURPOSE  Opening a project only edits it. One button makes it the project in use.
 * SCOPE    startProjects, refreshProjects
 */
import type { ProjectRecord } from "#bridge/types/projects.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { onSolePress } from "#page/lib/dom/single-press.ts";
import { byId, field, glyph } from "../elements.ts";
import { showStatus } from "../status.ts";
import { bindDocuments, prjPaintFiles } from "./documents.ts";
import { bindEditor, openProjectId, paintUse, prjOpen } from "./editor.ts";

const log = createLog("projects");

let reading = 0;

export function startProjects(): void {
  bindEditor(refreshProjects);
  bindDocuments(refreshProjects);
  onSolePress(byId("prj-new"), () => void create());
}

/** Never rejects. A list that cannot be read counts as empty. */
export async function refreshProjects(): Promise<void> {
  const projects = await readProjects();
  if (!projects) return;
  const list = byId("prj-list");
  const focused = document.activeElement?.closest<HTMLElement>("#prj-list [data-id]");
  const rows = projects.map(makeRow);
  list.replaceChildren(...rows);
  list.hidden = rows.length === 0;
  byId("prj-none").hidden = rows.length > 0;
  rows
    .map((row) => row.querySelector("button"))
    .find((button) => focused && button?.dataset["id"] === focused.dataset["id"])
    ?.focus();
  paintUse(projects);
}

/** Null if a newer read has begun. */
async function readProjects(): Promise<ProjectRecord[] | null> {
  const mine = ++reading;
  const answer = await window.ov.projectsList().catch((error: unknown) => {
    log.warn("not listed:", error);
    return null;
  });
  return mine === reading ? (answer?.projects ?? []) : null;
}

function makeRow(project: ProjectRecord): HTMLElement {
  const { id, icon, name, active } = project;
  const button = make(
    document,
    "button",
    { class: "prj-row", "data-id": id, "aria-current": active && "true" },
    make(
      document,
      "span",
      { class: "prj-icon", "aria-hidden": "true" },
      icon ?? glyph("folder", 18),
    ),
    make(
      document,
      "span",
      {},
      make(document, "b", {}, name || "Untitled project"),
      make(document, "small", {}, documentsLine(project)),
    ),
    active ? make(document, "span", { class: "set-state", "data-tone": "ok" }, "In use") : null,
  );
  onSolePress(button, () => void open(id));
  return make(document, "li", { class: "ot-row" }, button);
}

/** Names what could not be read, so that the count never hides it. */
function documentsLine({ fileCount: total, indexedCount: read }: ProjectRecord): string {
  if (total === 0) return "No documents yet";
  if (read < total) return `${read} of ${total} documents indexed · ${total - read} not readable`;
  return `${total} ${total === 1 ? "document" : "documents"}`;
}

/** The list is read again first, since the open project may just have been saved. */
async function open(id: string): Promise<void> {
  await prjOpen(id, async () => {
    const answer = await window.ov.projectsList();
    return answer?.projects.find((project) => project.id === id) ?? null;
  });
  await prjPaintFiles();
  byId("prj-editor").scrollIntoView({ block: "nearest" });
}

async function create(): Promise<void> {
  try {
    const project = await window.ov.projectsCreate({ name: "New project" });
    if (!project) throw new Error("no answer");
    await refreshProjects();
    await open(project.id);
    const name = field("prj-name");
    name.focus();
    if (openProjectId() === project.id && name instanceof HTMLInputElement) name.select();
  } catch (error) {
    log.error("not created:", error);
    showStatus("Couldn’t create the project. Try again.", { kind: "error" });
  }
}
