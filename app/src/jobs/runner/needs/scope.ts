/**
 * NAME     scope: refuses a need that reaches beyond the job's own files
 * PURPOSE  The engine is outside this computer. It may only have read what the job was given.
 */
import { dirname, isAbsolute } from "node:path";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { JobRecord } from "../types.ts";

const READS_A_SOURCE: ReadonlySet<string> = new Set(["refine", "frames", "faces", "skin", "grade"]);
const MAX_PROJECT = 200;

/** Throws with the reason. */
export function laneNeedInScope(record: JobRecord, need: UnknownRecord): void {
  const { kind, file, project, out_dir, mode } = need;
  const { sources, outDir, written } = record;
  const isText = typeof file === "string";
  if (kind === "import" && !written.some(({ path }) => path === file)) {
    throw new Error("the engine asked to import a file this job did not write");
  }
  if (kind === "operate" && (!outDir || out_dir !== outDir)) {
    throw new Error("the engine asked to export outside the folder you chose");
  }
  if (kind === "qc" && !(isText && isAbsolute(file) && dirname(file) === outDir)) {
    throw new Error("the engine asked to check a file outside the folder you chose");
  }
  // The user's own LUT is named by its id, not by a file.
  const readsFile = READS_A_SOURCE.has(String(kind)) && !(kind === "grade" && mode === "lut");
  if (readsFile && !(isText && sources.includes(file))) {
    throw new Error("the engine asked to read a file this job was not given");
  }
  const isNamed = typeof project === "string" && project !== "" && project.length <= MAX_PROJECT;
  if (kind === "timeline" && !(outDir && isNamed)) {
    throw new Error("the engine asked to read back a timeline this job cannot");
  }
}

export function needId({ id, kind }: UnknownRecord, pattern: RegExp): string {
  if (typeof id === "string" && pattern.test(id)) return id;
  throw new Error(`the engine asked for ${String(kind)} without naming the need`);
}

export const recordOf = (value: unknown): UnknownRecord => (isRecord(value) ? value : {});
