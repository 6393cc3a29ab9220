/**
 * NAME     premiere-walkthrough: takes a sequence that the user exported from Premiere Pro
 */
import type { Clock } from "#main/shared/clock.ts";
import { findSequenceExports } from "./find-exports.ts";
import { SHARED_LINES } from "./lines.ts";
import { packedFrom } from "./packed-from.ts";
import type { ExportReader } from "./walkthrough.ts";

/**
 * Supplies what the shared walkthrough needs to read a Premiere Pro sequence: the lines to say,
 * the search for `.xml` files, and a finish that hands over to `packedFrom`. No DTD is involved,
 * so the text itself must show the right root and a sequence.
 */
const PREMIERE_LINES = {
  ...SHARED_LINES,
  notPremiere: "That file isn't a sequence from Premiere Pro, so I won't use it.",
  walkthrough: (folder: string, project: string) =>
    `To see your changes I need "${project}" from Premiere Pro. Choose File, then Export, then Final Cut Pro XML, and save it in ${folder}.`,
};
export function premiereReader(clock: Clock): ExportReader {
  return {
    flow: "F",
    editor: "premiere",
    lines: PREMIERE_LINES,
    find: (entries) => findSequenceExports(entries),
    finish: (seen, route, { label }) =>
      packedFrom(seen, route, {
        label,
        editor: "premiere",
        at: clock.now(),
        lines: { ...PREMIERE_LINES, invalid: PREMIERE_LINES.notPremiere },
        // The root's name serves as the version, whatever version number the file itself carries.
        versionOf: (bytes) => (isSequenceExport(bytes) ? "xmeml" : null),
      }),
  };
}

/**
 * `<xmeml` must be the root, after at most a byte order mark, an XML declaration and a simple
 * doctype.
 */
function isSequenceExport(bytes: Uint8Array): boolean {
  const text = Buffer.from(bytes).toString("utf8");
  return (
    /^\ufeff?\s*(?:<\?xml[^>]*>\s*)?(?:<!DOCTYPE[^>]*>\s*)?<xmeml[\s>]/.test(text) &&
    /<sequence[\s/>]/.test(text)
  );
}
