/**
 * NAME     documents: the documents of the open project
 * PURPOSE  Files are dropped or picked. Each that could not be read says why.
 * SCOPE    bindDocuments, prjPaintFiles
 */
import type { AddedFiles, ProjectFile } from "#bridge/types/projects.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { onSinglePress } from "#page/lib/dom/single-press.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { byId } from "../elements.ts";
import { showStatus } from "../status.ts";
import { openProjectId } from "./editor.ts";

const log = createLog("projects");
const MIB = 1024 ** 2;

const PRJ_REASON = new Map([
  ["empty", "Not searchable: no text found inside"],
  ["failed", "Not searchable: the file could not be read"],
  ["unsupported", "Not searchable: this format is not supported"],
  ["locked", "Not searchable: the PDF is locked with a password"],
]);

let refreshList: () => Promise<void> = async () => {};

export function bindDocuments(refresh: () => Promise<void>): void {
  refreshList = refresh;
  const { ov } = window;
  const zone = byId("prj-drop");
  zone.ariaDescription = PlatformFace.say("projects.drop-label");
  zone.addEventListener("click", () => {
    ov.projectsPickFiles()
      .then((answer) => prjAddFiles(answer?.paths ?? []))
      .catch((error: unknown) => log.warn("nothing picked:", error));
  });
  const highlight = (on: boolean) => zone.classList.toggle("is-over", on);
  zone.addEventListener("dragover", (event) => {
    event.preventDefault();
    highlight(true);
  });
  zone.addEventListener("dragleave", () => highlight(false));
  zone.addEventListener("drop", (event) => {
    event.preventDefault();
    highlight(false);
    const paths = [...(event.dataTransfer?.files ?? [])]
      .map((file) => ov.pathForFile(file))
      .filter(Boolean);
    if (paths.length > 0) void prjAddFiles(paths);
    else showStatus("Those items could not be read as files.", { kind: "warning" });
  });
}

export async function prjPaintFiles(): Promise<void> {
  const id = openProjectId();
  if (!id) return;
  const answer = await window.ov.projectsFiles(id).catch((error: unknown) => {
    log.warn("documents not listed:", error);
    return null;
  });
  if (id !== openProjectId()) return;
  const files = answer?.files ?? [];
  byId("prj-files").replaceChildren(...files.map((file) => makeItem(id, file)));
  byId("prj-files").hidden = files.length === 0;
  byId("prj-count").textContent = countLine(files);
}

function makeItem(projectId: string, { id, name, bytes, extract }: ProjectFile): HTMLElement {
  const button = make(
    document,
    "button",
    { class: "ot-icon", "aria-label": `Remove ${name}`, "data-tip": "Remove" },
    "×",
  );
  onSinglePress(button, () => void remove());
  const why = extract.ok
    ? null
    : make(document, "small", { "data-tone": "warn" }, reasonOf(extract));
  const label = make(document, "div", {}, make(document, "b", {}, name), why);
  const size = make(document, "span", { class: "set-state" }, prjFmtBytes(bytes));
  return make(document, "li", {}, label, size, button);

  async function remove(): Promise<void> {
    byId("prj-drop").focus(); // the button is about to go
    await window.ov.projectsRemoveFile(projectId, id).catch((error: unknown) => {
      log.error("not removed:", error);
      showStatus("Couldn’t save the project. Try again.", { kind: "error" });
    });
    await Promise.all([prjPaintFiles(), refreshList()]);
  }
}

function reasonOf({ reason }: { reason: string }): string {
  if (reason === "no-tool") return PlatformFace.say("projects.no-reader");
  return PRJ_REASON.get(reason) ?? "Not searchable";
}

function countLine(files: readonly ProjectFile[]): string {
  const read = files.filter(({ extract }) => extract.ok).length;
  const total = files.length;
  if (total === 0) return "";
  if (read === total) return `${total} ${total === 1 ? "document" : "documents"} · all searchable`;
  return `${read} of ${total} searchable · ${total - read} could not be read`;
}

function prjFmtBytes(bytes: number): string {
  if (bytes === 0) return "0 KB";
  if (bytes < MIB) return `${Math.max(1, Math.round(bytes / 1024))} KB`;
  return `${(bytes / MIB).toFixed(bytes < 10 * MIB ? 1 : 0)} MB`;
}

async function prjAddFiles(paths: readonly string[]): Promise<void> {
  const id = openProjectId();
  if (!id || paths.length === 0) return;
  byId("prj-count").textContent = "Reading…";
  try {
    const answer = await window.ov.projectsAddFiles(id, [...paths]);
    if (answer) showStatus(addedLine(answer));
  } catch (error) {
    log.error("documents not added:", error);
    showStatus("Couldn’t add those files. Try again.", { kind: "error" });
  }
  await Promise.all([prjPaintFiles(), refreshList()]);
}

function addedLine({ added, skipped, folders, overLimit, refused }: AddedFiles): string {
  const held = [
    skipped > 0 && `Skipped ${skipped}: too large, or a credentials file.`,
    folders > 0 && `Left out ${folders}: add the documents in a folder, not the folder itself.`,
    overLimit > 0 && `Left out ${overLimit}: the project is full.`,
    refused > 0 && `Left out ${refused}: add files by picking or dropping them here.`,
  ].filter(Boolean);
  if (held.length > 0) return [`Added ${added}.`, ...held].join(" ");
  return `Added ${added} ${added === 1 ? "document" : "documents"}.`;
}
