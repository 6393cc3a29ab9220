/**
 * NAME     readback: what the user's DaVinci Resolve timeline holds now
 * PURPOSE  The user exports the timeline by hand. The app presses nothing in Resolve and opens nothing there.
 */
import { findExports } from "#main/editing/readback/find-exports.ts";
import { SHARED_LINES } from "#main/editing/readback/lines.ts";
import { packedFrom } from "#main/editing/readback/packed-from.ts";
import {
  type ExportReader,
  openFolder,
  type ReadDeps,
  readByHand,
  type ReadOutcome,
  type ReadRequest,
  readResumed,
} from "#main/editing/readback/walkthrough.ts";
import { plain } from "#main/editing/catalog/record/index.ts";
import type { Clock } from "#main/shared/clock.ts";

/** Enough to know an FCPXML project by. */
const HEAD_BYTES = 64 * 1024;
const OPENING =
  /^\uFEFF?\s*(?:<\?xml[^>]*\?>\s*)?(?:<!DOCTYPE[^>]*>\s*)?<fcpxml(?<attributes>\s[^>]*)?>/;

const LINES = {
  ...SHARED_LINES,
  invalid: "That file isn't an FCPXML timeline, so I won't use it.",
  walkthrough: (folder: string) =>
    `To see your changes I need your timeline from DaVinci Resolve. Choose File, then Export, then Timeline, pick FCPXML 1.10, and save it in ${folder}.`,
};

/** The version that the head of a file declares. `isCut`: the file is longer than its head. */
export function fcpxmlShape(head: string, isCut: boolean): string | null {
  const attributes = OPENING.exec(head)?.groups?.["attributes"] ?? "";
  const version = /\sversion\s*=\s*["'](1\.\d{1,2})["']/.exec(attributes)?.[1];
  return version && (isCut || /<project[\s/>]/.test(head)) ? version : null;
}

function resolveReader(clock: Clock): ExportReader {
  return {
    flow: "resolve-export",
    lines: LINES,
    find: (entries) => findExports(entries).filter(({ bundle }) => !bundle),
    finish: (seen, route, { label }) =>
      packedFrom(seen, route, {
        editor: "resolve",
        label,
        at: clock.now(),
        lines: LINES,
        versionOf: (bytes) =>
          fcpxmlShape(
            Buffer.from(bytes.subarray(0, HEAD_BYTES)).toString("utf8"),
            bytes.length >= HEAD_BYTES,
          ),
      }),
  };
}

/** Never rejects. */
export function createResolveReadback(
  deps: ReadDeps,
): (request: ReadRequest) => Promise<ReadOutcome> {
  const { offerWalkthrough } = deps;
  const safe: ReadDeps = {
    ...deps,
    offerWalkthrough:
      offerWalkthrough && ((one) => offerWalkthrough(one).catch(() => ({ status: "failed" }))),
  };
  return async (request) => {
    const reader = resolveReader(deps.clock);
    const folder = await openFolder(request, LINES);
    if ("route" in folder) return folder;
    const since = deps.clock.now();
    const project = plain(request.project, 120) || "your timeline";
    return (
      (await readResumed(safe, reader, folder, request.since)) ??
      readByHand(safe, reader, folder, { project, library: null, since })
    );
  };
}
