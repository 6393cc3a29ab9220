/**
 * NAME     take-recording: keeps the recording that a request's intake found
 */
import { basename, extname, isAbsolute } from "node:path";
import { cleanName } from "#main/editing/cards/index.ts";
import { libraryPath } from "#main/editing/intake/library.ts";
import type { Intake } from "#main/editing/intake/recording.ts";
import { libraryOf } from "#main/editing/locate/library.ts";
import type { Lane } from "../context.ts";
import { filmInFront } from "../revision/film-in-front.ts";
import type { EditRun } from "../run/run-record.ts";
import { record, step } from "../run/run-steps.ts";

export type Found = Extract<Intake, { ok: true }>;

export function takeRecording(lane: Lane, run: EditRun, found: Found, scene: unknown): void {
  const { file, source, companion } = found;
  const clip = cleanName(found.clip) || null;
  const own = libraryPath(found.library) ?? libraryPath(libraryOf(file)?.library);
  const into = own ? null : libraryPath(found.into);
  const library = own ?? into;
  Object.assign(run, {
    file,
    source,
    companion: companion && isAbsolute(companion.file) ? companion : null,
    clip,
    name: editName(clip ?? cleanName(basename(file, extname(file)))) || "your recording",
    library,
    into: into !== null,
    askedOver: filmInFront(scene) ?? undefined,
  });
  record(lane, run, { type: "fact", fact: "source", why: found.how });
  const place = library ? "recording" : "none";
  record(lane, run, { type: "fact", fact: "library", why: into ? "open-in-final-cut" : place });
  step(lane, run, { type: "located" });
}

/** Its files and its movie are called the same. A slash in a Finder name is a colon on the disk. */
export const editName = (name: string): string => name.replace(/[/\\:]/g, "-");
