/**
 * NAME     project-file: picks an edit's own project among the files that its job wrote
 * NOTES    The folder keeps the files of every version.
 */
import { readFile } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { SCRATCH_EVENT } from "#main/editing/fcp/proof/check-projects.ts";
import type { EditRun } from "../run/run-record.ts";
import { projectFacts } from "./project-facts.ts";

const MAIN_PROJECT = {
  finalcut: /\.fcpxml$/i,
  resolve: /\.fcpxml$/i,
  premiere: /\.xml$/i,
} as const;

/** The edit's own version first, then the shortest name: clips ride along with longer ones. */
export function mainProject(run: EditRun, files: readonly string[]): string | null {
  const { editor = "finalcut", outDir } = run;
  const projects = files.filter(
    (file) => dirname(file) === outDir && MAIN_PROJECT[editor].test(file),
  );
  const tag = versionTag(run);
  const own = tag ? projects.filter((file) => isTagged(file, tag)) : [];
  const [shortest] = (own.length > 0 ? own : projects).toSorted(
    (a, b) => basename(a).length - basename(b).length,
  );
  return shortest ?? null;
}

/** The project beside the edit in which the effects of a skin touch-up are tried. */
export async function checkProject(
  run: EditRun,
  files: readonly string[],
  main: string,
): Promise<string | null> {
  const tag = versionTag(run);
  const others = files.filter(
    (file) =>
      file !== main &&
      dirname(file) === run.outDir &&
      MAIN_PROJECT.finalcut.test(file) &&
      (!tag || isTagged(file, tag)),
  );
  for (const file of others) {
    const text = await readFile(file, "utf8").catch(() => "");
    if (projectFacts(text)?.event === SCRATCH_EVENT) return file;
  }
  return null;
}

/** "(Ottervale r2)" */
export function versionTag({ revision }: EditRun): string | null {
  return Number.isInteger(revision) ? `(Ottervale r${revision})` : null;
}

/** Where the tag begins. The recording can be the movie of an earlier edit, with a tag in its own name. */
export const tagStart = (name: string): number => name.lastIndexOf("(Ottervale");

function isTagged(file: string, tag: string): boolean {
  const name = basename(file);
  return name.startsWith(tag, tagStart(name));
}
