/**
 * NAME     files: stores an account's projects on disk
 * PURPOSE  `projects.json` lists them, and each document's text is a file in its project's folder.
 * SCOPE    readStore, writeStore, textPath, for registry/index.ts
 * NOTES    The user's own documents are only read.
 */
import { renameSync } from "node:fs";
import { join } from "node:path";
import type { ProjectFile, ProjectRecord, Unreadable } from "#bridge/types/projects.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { createLog } from "#main/shared/log.ts";
import { isCount, isNumber, isRecord, parseRecord, toText } from "#main/shared/values.ts";

const log = createLog("projects");

export interface StoredProject extends Omit<
  ProjectRecord,
  "active" | "fileCount" | "indexedCount"
> {
  files: StoredFile[];
}

export interface StoredFile extends ProjectFile {
  /** Names the user's own file by its path and the time of its creation. Projects of older versions lack it. */
  origin?: string;
  /** When that file had last been changed as its text was read, in ms since 1970. */
  changedMs?: number;
}
export interface Store {
  projects: StoredProject[];
  activeId: string | null;
}

const REASONS: readonly Unreadable[] = ["no-tool", "empty", "failed", "unsupported", "locked"];
/** Ids become names of files and folders. */
const ID = /^[\w-]{1,64}$/;

/** Throws if the list cannot be read. A damaged one is moved aside, so that it is not overwritten. */
export function readStore(root: string, onDamaged: () => void): Store {
  const path = join(root, "projects.json");
  const text = readTextIfExists(path);
  if (text === null) return { projects: [], activeId: null };
  const saved = parseRecord(text);
  if (!saved || !Array.isArray(saved["projects"])) {
    log.warn("the list is damaged and was moved aside");
    renameSync(path, `${path}.damaged-${Date.now()}`);
    onDamaged();
    return { projects: [], activeId: null };
  }
  const projects = saved["projects"].flatMap(readProject);
  const activeId = projects.find(({ id }) => id === saved["activeId"])?.id ?? null;
  return { projects, activeId };
}

export function writeStore(root: string, store: Store): void {
  writeFileAtomicSync(join(root, "projects.json"), JSON.stringify(store, null, 2));
}

export function textPath(root: string, projectId: string, fileId: string): string {
  return join(root, projectId, `${fileId}.txt`);
}

function readProject(value: unknown): StoredProject[] {
  if (!isRecord(value) || !ID.test(toText(value["id"]))) return [];
  const icon = toText(value["icon"]);
  const files: unknown[] = Array.isArray(value["files"]) ? value["files"] : [];
  return [
    {
      id: toText(value["id"]),
      name: toText(value["name"]),
      ...(icon && { icon }),
      instructions: toText(value["instructions"]),
      searchGeneral: value["searchGeneral"] === true,
      files: files.flatMap(readFile),
    },
  ];
}

function readFile(value: unknown): StoredFile[] {
  if (!isRecord(value) || !ID.test(toText(value["id"]))) return [];
  const extract = isRecord(value["extract"]) ? value["extract"] : {};
  const reason = REASONS.find((known) => known === extract["reason"]) ?? "failed";
  const origin = toText(value["origin"]);
  return [
    {
      id: toText(value["id"]),
      ...(origin && { origin }),
      ...(isNumber(value["changedMs"]) && { changedMs: value["changedMs"] }),
      name: toText(value["name"]),
      bytes: isCount(value["bytes"]) ? value["bytes"] : 0,
      extract: extract["ok"] === true ? { ok: true } : { ok: false, reason },
    },
  ];
}
