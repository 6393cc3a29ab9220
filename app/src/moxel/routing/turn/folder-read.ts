/**
 * NAME     folder-read: finds the folder in front, reads a folder, and makes it a turn's source
 * PURPOSE  A read shows its progress, can be cancelled, and says why when it fails.
 * SCOPE    frontFinderFolder, createFolderReader, folderWhichLine, folderData; for the folder step
 */
import { type FolderCandidate, parentName } from "#main/moxel/gates/turn-sources/index.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { WordPlatform } from "#page/lib/words/word-table.ts";
import { FOLDER_LINES, FOLDER_WHERE } from "../lines.ts";
import type { FolderRead, FolderSources, LoadedFolder, OsPlaces } from "../neighbours.ts";

const log = createLog("folder");

/**
 * All reads share this one card key, so a read has to check that it is still the current one
 * before it clears the card.
 */
const WORK_KEY = "folder-read";
const NAME_MAX_LENGTH = 1024;
const ASKED_MAX_LENGTH = 2048;
/**
 * Entries must be lower case, because isFileManager lowers the app's id before the lookup.
 */
const FILE_MANAGERS = new Set(["com.apple.finder", "explorer.exe", "microsoft.windows.explorer"]);

export const isFileManager = (app: string): boolean => FILE_MANAGERS.has(app.toLowerCase());

/**
 * Needs at least one candidate, since the last one is put into the sentence unchecked. Two folders
 * named Contracts in Documents give "Which one: Contracts in Acme, in Documents, or Contracts in
 * Old, in Documents?".
 */
export function folderWhichLine(candidates: readonly FolderCandidate[]): string {
  const named = candidates.map((folder) => {
    const { name, where } = folder;
    // Compares by identity so that a folder is not its own twin. The same name in another place is
    // no twin, because the place already tells them apart.
    const hasTwin = candidates.some(
      (it) => it !== folder && it.name === name && it.where === where,
    );
    const parent = hasTwin && parentName(folder);
    return `${name}${parent ? ` in ${parent},` : ""} ${FOLDER_WHERE[where]}`;
  });
  // Taking the last one off leaves the others in `named`, to be joined by commas before the "or".
  const last = named.pop();
  return `Which one: ${named.length ? `${named.join(", ")}, or ` : ""}${last}?`;
}

export interface FrontFolderDeps {
  /** A read made since `sinceAt`, or a fresh one without it. */
  readScene(
    sinceAt?: number,
  ): Promise<Pick<AxScene, "granted" | "app" | "windowTitle" | "docTitle">>;
  frontFolder(): Promise<{ ok: true; path: string } | { ok: false; reason: string }>;
}

/** The folder in the file manager's front window. Never a guess. */
export async function frontFinderFolder(
  deps: FrontFolderDeps,
  sinceAt?: number,
): Promise<FolderCandidate | { denied: true } | null> {
  const scene = await deps.readScene(sinceAt);
  // The app is checked first, so a window of another program that happens to bear a folder's name
  // is not taken for a folder.
  if (!scene.granted || !isFileManager(scene.app) || !scene.windowTitle) return null;
  if (/^file:\/\//i.test(scene.docTitle)) return pointedAt(attempt(() => pathOf(scene.docTitle)));
  const answer = await deps.frontFolder();
  if (answer.ok) return pointedAt(answer.path);
  return answer.reason === "not-permitted" ? { denied: true } : null;
}

function pathOf(address: string): string {
  const { host, pathname } = new URL(address);
  return host ? "" : decodeURIComponent(pathname).replace(/^\/(?=[a-z]:\/)/i, "");
}

/**
 * Trims trailing separators and takes the last part as the name: "C:\Users\Tax\" gives path
 * "C:\Users\Tax" and name "Tax". "/" is trimmed to "", fails the check for an absolute path and
 * gives null, as does the default for a missing path.
 */
function pointedAt(given = ""): FolderCandidate | null {
  const isDrive = /^[a-z]:[\\/]/i.test(given);
  // "C:\" is three characters long and keeps its separator, since on Windows a bare "C:" means the
  // current directory of that drive. Splitting it leaves an empty last part, so the whole path
  // serves as the name.
  const isDriveRoot = isDrive && given.length === 3;
  const path = isDriveRoot ? given : given.replace(isDrive ? /[\\/]+$/ : /\/+$/, "");
  if (!isDrive && !/^\/(?!\/)/.test(path)) return null; // also refuses a network share
  const name = path.split(isDrive ? /[\\/]/ : "/").at(-1) || path;
  // Only the shown name changes; the path keeps the real directory name, so it can still be read.
  return { path, name: name === "com~apple~CloudDocs" ? "iCloud Drive" : name, where: "pointed" };
}

export interface FolderReaderDeps {
  places: () => OsPlaces;
  showWork: (key: string, wish: { lead: string; sub?: string; progress: number | null }) => unknown;
  clearWork: (key: string) => unknown;
}

export interface FolderReader {
  /** Cancels the read before it. Resolves null when the reader failed. */
  readNamedFolder(folders: FolderSources, found: FolderCandidate): Promise<FolderRead | null>;
  cancel(): void;
}

/**
 * Holds one controller for the newest read. Starting another read aborts the one before, which
 * then finds that it is no longer `inFlight` and leaves the card alone.
 */
export function createFolderReader(deps: FolderReaderDeps): FolderReader {
  let inFlight: AbortController | null = null;
  return {
    cancel: () => inFlight?.abort(),
    async readNamedFolder(folders, { name, path, where }) {
      inFlight?.abort();
      const read = (inFlight = new AbortController());
      const { signal } = read;
      const lead = FOLDER_LINES.reading(name);
      attempt(() => deps.showWork(WORK_KEY, { lead, progress: null }));
      const onProgress = ({ done, total }: { done: number; total: number }): void => {
        // A total of 0 would make the fraction NaN, and an aborted read must not draw over the
        // card of the read that replaced it. With 1 of 4 done, progress is 0.25.
        if (!total || signal.aborted) return;
        const sub = `${done} of ${total}`;
        attempt(() => deps.showWork(WORK_KEY, { lead, sub, progress: done / total }));
      };
      const options = { signal, places: deps.places(), pointed: where === "pointed", onProgress };
      // A rejection becomes null, which readFailureLine words as a plain failure. After an abort a
      // rejection is expected, so it is not logged.
      const result = await folders.loadFolderSource(path, options).catch((error: unknown) => {
        if (!signal.aborted) log.warn("the read failed:", error);
        return null;
      });
      // A newer read has taken over the card.
      if (inFlight === read) {
        inFlight = null;
        attempt(() => deps.clearWork(WORK_KEY));
      }
      // The abort wins over the result, so a loader that ignores the signal and still succeeds is
      // reported as cancelled.
      return signal.aborted ? { ok: false, reason: "cancelled" } : result;
    },
  };
}

/** Null for a cancelled read, which says nothing. */
export function readFailureLine(
  read: Extract<FolderRead, { ok: false }> | null,
  name: string,
  platform: WordPlatform,
): string | null {
  if (!read) return FOLDER_LINES.failed(name);
  switch (read.reason) {
    case "cancelled":
      return null;
    case "not-local":
      // With `folder` set, the line is about the folder itself; otherwise it counts the files,
      // with 0 when no count came.
      return read.folder
        ? FOLDER_LINES.folderInCloud(name)
        : FOLDER_LINES.filesInCloud(name, read.notLocal ?? 0);
    case "denied":
      return FOLDER_LINES.denied(name, platform);
    case "empty":
      return FOLDER_LINES.empty(name);
    default:
      return FOLDER_LINES.failed(name);
  }
}

/** The folder as the gateway takes it. `asked`: the question that came before "Which one?". */
export function folderData(
  name: string,
  excerpts: UnknownRecord,
  source: LoadedFolder,
  asked = "",
): UnknownRecord {
  // The excerpts are untyped, so each field is checked before use. An empty record gives mode
  // "passages", empty lists and zero counts, not an error.
  const { mode, documents, read, skipped, unread, shortened, budgetKb } = excerpts;
  const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
  // NaN, infinities, negatives and non-numbers become 0; fractions pass unchanged.
  const countOf = (value: unknown): number =>
    typeof value === "number" && Number.isFinite(value) && value > 0 ? value : 0;
  return {
    name: cutText(name, NAME_MAX_LENGTH),
    mode: mode === "whole" || mode === "opening" ? mode : "passages",
    documents: listOf(documents)
      .filter(isRecord)
      .map((document) => ({ source: document["source"], content: document["content"] })),
    read: listOf(read),
    skipped: isRecord(skipped) ? skipped : {},
    unread: listOf(unread),
    shortened: countOf(shortened),
    budgetKb: countOf(budgetKb),
    locked: countOf(source.locked),
    notLocal: countOf(source.notLocal),
    asked: cutText(asked, ASKED_MAX_LENGTH),
  };
}
