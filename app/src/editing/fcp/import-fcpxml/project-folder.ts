/**
 * NAME     project-folder: waits for the folder that Final Cut Pro makes for a project in its library
 * PURPOSE  Shows that an import arrived where Final Cut itself may not be asked.
 * NOTES    A package holds one folder per event, and an event one per project. A library that is
 *          only known by name is looked for in the user's Movies folder.
 */
import { readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { errorCode } from "#main/shared/errors.ts";
import {
  type FinalCutInventory,
  libraryNameOf,
  POLL_MS,
  type ProjectPlace,
} from "../inventory/index.ts";

export type FolderMissing = "absent" | "predates-import" | "no-library" | "unreadable";
export type ProjectFolder = { polls: number } & (
  | { found: true; store: boolean }
  | { found: false; why: FolderMissing }
);
type Look = { found: true; store: boolean } | { found: false; why: FolderMissing };

/** Some disks keep times in whole seconds. */
const TIME_STEP_MS = 1000;

export async function waitForProjectFolder(
  wanted: ProjectPlace & { since: number; timeoutMs: number; intervalMs?: number | undefined },
  { clock, home = homedir() }: { clock: Clock; home?: string },
): Promise<ProjectFolder> {
  const { timeoutMs, intervalMs = POLL_MS } = wanted;
  const start = clock.monotonic();
  for (let polls = 1; ; polls += 1) {
    const look = await lookForFolder(wanted, home);
    const left = timeoutMs - (clock.monotonic() - start);
    if (look.found || left <= 0) return { ...look, polls };
    await sleep(clock, Math.min(intervalMs, left));
  }
}

async function lookForFolder(
  { library, event, project, since }: ProjectPlace & { since: number },
  home: string,
): Promise<Look> {
  try {
    const movies = join(home, "Movies");
    const named = `${libraryNameOf(library)}.fcpbundle`;
    const bundle = library.startsWith("/") ? library : await folderNamed(movies, named);
    if (!bundle) return { found: false, why: "no-library" };
    const eventFolder = await folderNamed(bundle, event);
    const folder = eventFolder && (await folderNamed(eventFolder, project));
    if (!folder) return { found: false, why: "absent" };
    const { birthtimeMs } = await stat(folder);
    if (birthtimeMs < since - TIME_STEP_MS) return { found: false, why: "predates-import" };
    const names = await readdir(folder);
    return { found: true, store: names.some((name) => name.startsWith("CurrentVersion.")) };
  } catch (error) {
    return { found: false, why: errorCode(error) === "ENOENT" ? "absent" : "unreadable" };
  }
}

/** What a library holds while Final Cut can't be asked: the projects of one event, by name alone. */
export async function packageInventory(
  library: string,
  event: string,
): Promise<FinalCutInventory | null> {
  try {
    const folder = await folderNamed(library, event);
    const entries = folder ? await readdir(folder, { withFileTypes: true }) : [];
    const unread = { id: "", frameDuration: null, duration: null, start: null, tcFormat: "" };
    const projects = entries
      .filter((entry) => entry.isDirectory())
      .map(({ name }) => ({ name: name.normalize("NFC").replaceAll(":", "/"), ...unread }));
    const events = [{ name: event, projects }];
    const held = { name: libraryNameOf(library), path: library, events };
    return { ok: true, truncated: false, libraries: [held] };
  } catch {
    return null;
  }
}

/** A slash in a name is a colon on disk. */
async function folderNamed(parent: string, name: string): Promise<string | null> {
  const wanted = name.normalize("NFC").replaceAll("/", ":");
  const entries = await readdir(parent, { withFileTypes: true });
  const found = entries.find(
    (entry) => entry.isDirectory() && entry.name.normalize("NFC") === wanted,
  );
  return found ? join(parent, found.name) : null;
}
