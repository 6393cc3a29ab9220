/**
 * NAME     persona-folder: a folder of the user's notes that says how Moxel speaks
 * PURPOSE  It replaces the persona form until the form is saved again.
 * SCOPE    bindPersonaFolder, refreshPersonaStatus
 */
import type { PersonaSummary } from "#bridge/types/content-sources.ts";
import { createLog, noAnswerIn } from "#page/lib/common/log.ts";
import { byId } from "../elements.ts";
import { showStatus } from "../status.ts";
import { createFolderPicker } from "./folder-picker.ts";

const log = createLog("persona");
const noAnswer = noAnswerIn(log);
const UNREADABLE = "That folder couldn’t be read.";
const TRY_AGAIN = "Couldn’t do that with the persona. Try again.";

/** `changed` runs after another persona came into use. */
export function bindPersonaFolder(changed: () => Promise<void>): void {
  const { ov } = window;
  createFolderPicker({
    id: "persona",
    label: "Persona folder path",
    browse: ov.personaBrowse,
    adopt: adoptPersona,
    onFailure: () => showStatus("Couldn’t open that folder.", { kind: "error" }),
  });
  byId("persona-open").addEventListener("click", () => void openFolder());
  byId("persona-reload").addEventListener("click", () => void reload());
  byId("persona-clear").addEventListener("click", () => void clear());

  async function adoptPersona(folder: string): Promise<boolean> {
    const answer = await setPath(folder);
    if ("error" in answer) {
      showStatus(answer.error, { sticky: true, kind: "warning" });
      return false;
    }
    await changed();
    showStatus(
      answer.fileCount > 0 ? `Persona set. ${loaded(answer)} loaded.` : "Persona folder is empty.",
    );
    return true;
  }

  async function openFolder(): Promise<void> {
    const folder = await ov.personaOpen().catch(noAnswer);
    if (folder) return;
    showStatus("No persona folder is set. Press Choose Folder… to pick one.");
    await refreshPersonaStatus();
  }

  async function reload(): Promise<void> {
    const persona = await ov.personaReload().catch(noAnswer);
    await changed();
    if (!persona) return showStatus(TRY_AGAIN, { kind: "error" });
    if (persona.fileCount > 0) return showStatus(`Persona reloaded. ${loaded(persona)}.`);
    showStatus(persona.dir ? nothingRead(persona.dir) : "No persona folder set.");
  }

  async function clear(): Promise<void> {
    const answer = await setPath("");
    await changed();
    if ("error" in answer) return showStatus(TRY_AGAIN, { kind: "error" });
    showStatus("Persona cleared. Moxel speaks as himself.");
  }
}

/** Never rejects. Returns the folder in use, "" for none, and null if that could not be read. */
export async function refreshPersonaStatus(): Promise<string | null> {
  const persona = await window.ov.personaStatus().catch(noAnswer);
  if (!persona) return null;
  const { dir, fileCount, truncated } = persona;
  byId("persona-open").toggleAttribute("disabled", !dir);
  byId("persona-status").textContent = describe();
  return dir ?? "";

  function describe(): string {
    if (!dir) return "Not set.";
    if (fileCount === 0) return nothingRead(dir);
    const cut = truncated ? " It is long, so only its first part is used." : "";
    return `In use: ${files(fileCount)} from ${dir}. Moxel speaks as this persona.${cut}`;
  }
}

function setPath(folder: string): Promise<PersonaSummary | { error: string }> {
  return window.ov.personaSetPath(folder).catch((error: unknown) => {
    log.warn("not set:", error);
    return { error: UNREADABLE };
  });
}

function nothingRead(dir: string): string {
  return `No persona files could be read in ${dir}, so Moxel speaks as himself.`;
}

function loaded({ fileCount, bytes }: PersonaSummary): string {
  return `${files(fileCount)} (${Math.round(bytes / 102.4) / 10}KB)`;
}

function files(count: number): string {
  return `${count} ${count === 1 ? "file" : "files"}`;
}
