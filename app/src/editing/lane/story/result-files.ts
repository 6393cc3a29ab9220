/**
 * NAME     result-files: finds a film's own project among the files that its job wrote
 * NOTES    The folder keeps the files of every version. Nothing outside it is ever taken.
 */
import { basename, extname, isAbsolute, relative, sep } from "node:path";
import type { EditRun } from "../run/run-record.ts";

const MAX_CAPTIONS = 6;

export function isInside({ outDir }: EditRun, file: string): boolean {
  if (!outDir || !isAbsolute(file)) return false;
  const path = relative(outDir, file);
  return path !== "" && path !== ".." && !path.startsWith(`..${sep}`) && !isAbsolute(path);
}

/** The project files in the folder, in the order in which they were written. */
export function projectsIn(run: EditRun, files: readonly string[]): string[] {
  const extension = run.editor === "premiere" ? ".xml" : ".fcpxml";
  return files.filter((file) => extname(file).toLowerCase() === extension && isInside(run, file));
}

/** The subtitles of the same film and version. */
export function captionsOf(run: EditRun, project: string, files: readonly string[]): string[] {
  const name = basename(project);
  const [stem = ""] = name.split(" (Ottervale");
  const [tag = "(Ottervale)"] = /\(Ottervale(?: r\d+)?\)/.exec(name) ?? [];
  return files
    .filter((file) => /\.srt$/i.test(file) && isInside(run, file))
    .filter((file) => basename(file).startsWith(stem) && basename(file).includes(tag))
    .toSorted()
    .slice(0, MAX_CAPTIONS);
}
