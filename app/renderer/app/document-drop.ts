/**
 * NAME     document-drop: attaches dropped documents to the next question
 * PURPOSE  A file can be dropped anywhere on the Ask page. The question box shows each document as a chip until a
 *          question has been asked about it.
 * SCOPE    startDocumentDrop
 * NOTES    The main process keeps the documents. The chips show its list, which other windows add to as well.
 */
import type { AttachedFile } from "#bridge/channels/talk.ts";
import { ComposeDrop, type DroppedDocument } from "#page/lib/dom/compose-drop.ts";
import { make } from "#page/lib/dom/make.ts";
import { byId } from "./elements.ts";
import { showStatus } from "./status.ts";

/** Why a document could not be read, by the main process's short reasons. */
const DETAILS: readonly (readonly [RegExp, string])[] = [
  [/^blocked-host$/, "that address is not on the public internet"],
  [/^dns-failed$/, "that website can’t be found. Check its address and your connection"],
  [/^timeout$/, "the website did not answer"],
  [/^http-401$/, "the website asks for a sign-in"],
  [/^http-403$/, "the website doesn’t let me read that page"], // many refuse every program
  [/^http-/, "the website did not send that page"],
  [/^too-large$/, "that page is too long"],
  [/^secret-file$/, "that file may hold passwords or keys"],
  [/^pdf-.*no-tool$/, "this version can’t read PDFs. Save it as a Word or text file first"],
  [/^not-text$|no-tool$/, "I can’t read that kind of file"],
  [/locked$/, "it is protected by a password"],
  [/empty$/, "there is no text in it"],
  [/^EISDIR/, "that is a folder. Ask me about it by its name"],
];
const UNREAD = "it could not be read";
/** Most documents are read before this. */
const SHOW_READING_MS = 400;

export function startDocumentDrop(): void {
  const page = byId("page-ask");
  const box = byId("ask-box");
  const mark = (isOver: boolean) => box.classList.toggle("is-drop-over", isOver);
  /** A file may land anywhere on the page. A link dragged within an answer is no document for the next question. */
  const isForQuestion = ({ target, dataTransfer }: DragEvent): boolean =>
    (target instanceof Node && box.contains(target)) || !!dataTransfer?.types.includes("Files");
  page.addEventListener("dragover", (event) => {
    if (!isForQuestion(event)) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = "copy";
    mark(true);
  });
  page.addEventListener("dragleave", () => mark(false));
  page.addEventListener("drop", (event) => {
    if (!isForQuestion(event)) return;
    mark(false);
    event.preventDefault();
    event.stopPropagation();
    const dropped = ComposeDrop.parseDropEvent(event, (file) => window.ov.pathForFile(file));
    for (const one of dropped) void attach(one);
  });
  window.ov.on("attached:changed", ({ files }) => showChips(files));
  window.ov.attachedList().then(showChips, () => {}); // the next change shows them all
}

async function attach(dropped: DroppedDocument): Promise<void> {
  const { kind, payload } = dropped;
  const endReading = showReading(ComposeDrop.labelFor(dropped));
  let answer: { ok?: boolean; reason?: string; detail?: string };
  try {
    answer = Object(await window.moxel.ingestDrop({ kind, payload }));
  } catch {
    answer = { reason: "threw" };
  }
  endReading();
  const { ok, reason = "ingest-failed", detail = "" } = answer;
  if (ok) return;
  const told = reason === "threw" ? explain(detail) : reason;
  showStatus(`Drop rejected: ${told}`, { kind: "warning" });
}

/** A question that is sent meanwhile waits for the document. */
function showReading(label: string): () => void {
  let end = (): void => {};
  const timer = window.setTimeout(() => {
    showStatus(`Reading ${label}…`, { sticky: true });
    end = () => showStatus("");
  }, SHOW_READING_MS);
  return () => {
    window.clearTimeout(timer);
    end();
  };
}

function explain(detail: string): string {
  return DETAILS.find(([pattern]) => pattern.test(detail))?.[1] ?? UNREAD;
}

function showChips(files: readonly AttachedFile[]): void {
  byId("drop-chips").replaceChildren(...files.map(chipOf));
  byId("drop-chips").hidden = files.length === 0;
}

function chipOf({ id, kind, payload }: AttachedFile): HTMLElement {
  const label = ComposeDrop.labelFor({ kind, payload, name: payload });
  const remove = make(
    document,
    "button",
    { type: "button", class: "drop-chip-remove", "aria-label": `Remove ${label}` },
    "×",
  );
  remove.addEventListener("click", () => window.ov.attachedRemove(id));
  return make(
    document,
    "span",
    { class: "ot-chip drop-chip", "data-kind": kind, "data-tip": payload },
    make(document, "span", { class: "drop-chip-label" }, label),
    remove,
  );
}
