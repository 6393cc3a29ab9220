/**
 * NAME     editor: edits one project
 * PURPOSE  Text is saved after a pause, and always before the editor shows something else.
 * SCOPE    bindEditor, prjOpen, prjCloseEditor, openProjectId, paintUse
 */
import type { ProjectRecord } from "#bridge/types/projects.ts";
import { createLog } from "#page/lib/common/log.ts";
import { onSinglePress } from "#page/lib/dom/single-press.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { onAccountChange } from "../account/account-change.ts";
import { onEscapeFrom } from "../controls/escape.ts";
import { byId, field } from "../elements.ts";
import { alsoFlush } from "../saving/index.ts";
import { showStatus } from "../status.ts";

const log = createLog("projects");
const SAVE_DELAY_MS = 450;
const SAVED_MS = 1_400;

let openId: string | null = null;
let openIsActive = false;
/** An edit has not been stored. The editor shows nothing else until it has, or is dropped. */
let isUnsent = false;
let saveTimer = 0;
let savedTimer = 0;
let refreshList: () => Promise<void> = async () => {};

export const openProjectId = (): string | null => openId;

export function bindEditor(refresh: () => Promise<void>): void {
  refreshList = refresh;
  for (const id of ["prj-name", "prj-instructions"])
    byId(id).addEventListener("input", prjSaveSoon);
  byId("prj-general").addEventListener("click", () => {
    setGeneral(!isGeneral());
    prjSaveSoon();
  });
  onSinglePress(byId("prj-use"), () => void prjToggleUse());
  byId("prj-done").addEventListener("click", () => void done());
  byId("prj-delete").addEventListener("click", prjAskDelete);
  byId("prj-keep").addEventListener("click", prjHideConfirm);
  // The question scrolls into view, and this button comes to stand under the pointer.
  onSinglePress(byId("prj-delete-now"), () => void prjDeleteConfirmed());
  onEscapeFrom("prj-confirm", prjHideConfirm);
  alsoFlush(saveNow, () => isUnsent);
  // The project belongs to the previous account.
  onAccountChange(() => {
    isUnsent = false;
    prjCloseEditor();
  });
}

/** `read` runs once the edits of the project shown before are stored. */
export async function prjOpen(
  id: string,
  read: () => Promise<ProjectRecord | null>,
): Promise<void> {
  await saveNow();
  if (isUnsent) return;
  const project = await read().catch((error: unknown) => {
    log.warn("not opened:", error);
    return null;
  });
  if (!project) return;
  openId = id;
  byId("prj-confirm").hidden = true;
  field("prj-name").value = project.name;
  field("prj-instructions").value = project.instructions;
  setGeneral(project.searchGeneral);
  byId("prj-saved").textContent = "";
  byId("prj-editor").hidden = false;
  paintUse([project]);
}

export function prjCloseEditor(): void {
  openId = null;
  byId("prj-confirm").hidden = true;
  byId("prj-editor").hidden = true;
}

/** The project in use can be released with the same button. */
export function paintUse(projects: readonly ProjectRecord[]): void {
  openIsActive = projects.some(({ id, active }) => id === openId && active);
  const button = byId("prj-use");
  button.textContent = openIsActive ? "Stop Using" : "Use This Project";
  button.ariaPressed = String(openIsActive);
  button.classList.toggle("is-primary", !openIsActive);
}

async function done(): Promise<void> {
  const id = openId;
  await saveNow();
  if (isUnsent) return;
  prjCloseEditor();
  document.querySelector<HTMLElement>(`#prj-list [data-id="${CSS.escape(id ?? "")}"]`)?.focus();
}

async function prjToggleUse(): Promise<void> {
  try {
    await saveNow();
    await window.ov.projectsActivate(openIsActive ? null : openId);
  } catch (error) {
    log.error("not changed:", error);
    showStatus("Couldn’t change the project in use. Try again.", { kind: "error" });
  }
  await refreshList();
}

function prjAskDelete(): void {
  const name = field("prj-name").value.trim() || "This project";
  byId("prj-confirm-text").textContent =
    `“${name}” and its documents are removed from Ottervale. ` +
    PlatformFace.say("projects.originals-kept");
  byId("prj-confirm").hidden = false;
  byId("prj-keep").focus(); // so that Return never deletes
}

function prjHideConfirm(): void {
  byId("prj-confirm").hidden = true;
  byId("prj-delete").focus();
}

async function prjDeleteConfirmed(): Promise<void> {
  const id = openId;
  if (!id) return;
  isUnsent = false;
  prjCloseEditor();
  try {
    await window.ov.projectsDelete(id);
  } catch (error) {
    log.error("not deleted:", error);
    showStatus("Couldn’t delete the project. Try again.", { kind: "error" });
  }
  await refreshList();
  byId("prj-new").focus();
}

function prjSaveSoon(): void {
  isUnsent = true;
  window.clearTimeout(saveTimer);
  saveTimer = window.setTimeout(() => void saveNow(), SAVE_DELAY_MS);
}

/** Sends the unsent edit, if there is one. Never rejects; an edit that was not stored is sent again next time. */
async function saveNow(): Promise<void> {
  window.clearTimeout(saveTimer);
  const id = openId;
  if (!isUnsent || !id) return;
  isUnsent = false;
  const patch = {
    name: field("prj-name").value.trim().slice(0, 80),
    instructions: field("prj-instructions").value,
    searchGeneral: isGeneral(),
  };
  try {
    if (await window.ov.projectsUpdate(id, patch)) flashSaved();
  } catch (error) {
    log.error("not saved:", error);
    isUnsent = id === openId;
    showStatus("Couldn’t save the project. Try again.", { kind: "error" });
  }
  await refreshList();
}

function flashSaved(): void {
  window.clearTimeout(savedTimer);
  byId("prj-saved").textContent = "Saved";
  savedTimer = window.setTimeout(() => (byId("prj-saved").textContent = ""), SAVED_MS);
}

const isGeneral = (): boolean => byId("prj-general").ariaChecked === "true";

function setGeneral(on: boolean): void {
  byId("prj-general").ariaChecked = String(on);
}
