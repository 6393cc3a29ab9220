/**
 * NAME     knowledge-folder: the folder whose documents every question is answered from
 * PURPOSE  The row says what was read and what was left out, and changes the folder.
 * SCOPE    bindKnowledgeFolder, refreshKnowledge
 */
import type { KnowledgeStatus } from "#bridge/types/content-sources.ts";
import { createLog } from "#page/lib/common/log.ts";
import { KnowledgeView } from "#page/lib/settings/knowledge-view.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { whileBusy } from "../controls/busy.ts";
import { byId } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { clearNotice, showStatus } from "../status.ts";
import { createFolderPicker, type FolderPicker } from "./folder-picker.ts";

const log = createLog("knowledge");
const INDEXING = "Indexing…";
/**
 * Ties the sticky refusal to the clearNotice call in adoptFolder, so the reason stays in view
 * until the next folder is tried.
 */
const REFUSED_NOTICE = "knowledge-folder";

let picker: FolderPicker | null = null;
/** Incremented by every choice. A large folder can take minutes to index, and the user chooses another meanwhile. */
let choices = 0;

export function bindKnowledgeFolder(): void {
  const { ov } = window;
  picker = createFolderPicker({
    id: "kb",
    label: "Folder path",
    browse: ov.knowledgeBrowse,
    adopt: adoptFolder,
    onFailure: () => showStatus("Couldn’t open that folder.", { kind: "error" }),
  });
  byId("kb-reload").addEventListener("click", () => void reload());
  byId("kb-default").addEventListener("click", () => void useDefaultFolder());
  byId("kb-open").addEventListener("click", () => {
    ov.knowledgeOpen().catch((error: unknown) => {
      log.warn("not opened:", error);
      showStatus("Couldn’t open that folder.", { kind: "error" });
    });
  });
  // The push with active false comes here too, and the re-read then puts the folder's label back
  // in place of the indexing text.
  ov.on("knowledge:indexing", ({ active }) => {
    if (active) byId("kb-status").textContent = INDEXING;
    else void refreshKnowledge();
  });
}

/** Never rejects. A status that cannot be read leaves the row as it was. */
export async function refreshKnowledge(): Promise<void> {
  try {
    const status = await window.ov.knowledgeStatus();
    const { text, tooltip } = SettingsNav.folderLabel(status?.dir);
    // A count of zero, or no status at all, shows the folder's label alone. With 2 of 3 files read
    // in Work, the line is "Work: 2 of 3 files read".
    byId("kb-status").textContent = status?.fileCount
      ? `${text}: ${KnowledgeView.corpusNotice(status)}`
      : text;
    byId("kb-status").dataset["tip"] = tooltip;
    // An empty knowledgeDir stands for the default folder, so the button is offered only while a
    // folder of the user's own is set.
    byId("kb-default").hidden = !pageState.settings?.knowledgeDir;
    paintKnowledgeLeftOut(status);
  } catch (error) {
    log.warn("no status:", error);
  }
}

function paintKnowledgeLeftOut(status: KnowledgeStatus | null): void {
  // Without a status, left is null, which hides the row and also empties the text and tooltip of
  // an earlier folder.
  const left = status && KnowledgeView.leftOut(status);
  byId("kb-left-out-row").hidden = !left;
  byId("kb-left-out").textContent = left?.text ?? "";
  byId("kb-left-out").dataset["tip"] = left?.title ?? "";
}

/**
 * Resolves to true only when the folder is now in use, which is the picker's cue to close. A
 * refusal or an overtaken choice leaves the picker as it is.
 */
async function adoptFolder(target: string): Promise<boolean> {
  const mine = ++choices;
  clearNotice(REFUSED_NOTICE);
  showStatus("Indexing knowledge…");
  const answer = await window.ov.knowledgeSetPath(target).catch((error: unknown) => {
    log.warn("not set:", error);
    return { error: "That folder couldn’t be read." };
  });
  // If this call took 1 and a later choice raised the count to 2, the late answer stops here,
  // before it can change the settings or show a message.
  if (mine !== choices) return false;
  if ("error" in answer) {
    showStatus(answer.error, { sticky: true, kind: "warning", key: REFUSED_NOTICE });
    return false;
  }
  // Set before the refresh, which reads it to decide whether the default button is shown.
  if (pageState.settings) pageState.settings.knowledgeDir = answer.dir ?? "";
  await refreshKnowledge();
  if (answer.fileCount > 0) {
    const detail = KnowledgeView.describeCorpus(answer);
    showStatus(`Folder set. ${KnowledgeView.corpusNotice(answer)}.`, { detail });
  } else {
    showStatus("That folder has no readable documents yet.");
  }
  // A folder without readable documents counts as adopted too, so the picker closes.
  return true;
}

async function useDefaultFolder(): Promise<void> {
  await whileBusy(byId("kb-default"), INDEXING, async () => {
    const answer = await window.ov.settingsSet({ knowledgeDir: "" }).catch((error: unknown) => {
      log.warn("not reset:", error);
      return null;
    });
    if (!answer || answer._writeError || answer._rejected?.includes("knowledgeDir")) {
      return showStatus("Couldn’t switch to the default folder.", { sticky: true, kind: "error" });
    }
    // Raised only after the reset was stored. A failed reset thus leaves a folder that is still
    // being indexed free to report its own result.
    choices += 1;
    if (pageState.settings) pageState.settings.knowledgeDir = "";
    picker?.close();
    showStatus("Using the default folder.");
  });
  await refreshKnowledge();
  // The refresh may just have hidden the button that was pressed, and a hidden button can't hold
  // the keyboard focus.
  if (byId("kb-default").hidden) byId("kb-browse").focus();
}

async function reload(): Promise<void> {
  await whileBusy(byId("kb-reload"), "", async () => {
    byId("kb-status").textContent = INDEXING;
    const status = await window.ov.knowledgeReload().catch((error: unknown) => {
      log.warn("not reloaded:", error);
      return null;
    });
    // Runs before the failure is reported as well, because the row still says that it is indexing.
    await refreshKnowledge();
    if (!status) return showStatus("Couldn’t reload the knowledge folder.", { kind: "error" });
    if (status.fileCount === 0) return showStatus("Knowledge folder is empty.");
    const detail = KnowledgeView.describeCorpus(status);
    showStatus(`Reloaded. ${KnowledgeView.corpusNotice(status)}.`, { detail });
  });
}
