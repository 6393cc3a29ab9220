/**
 * NAME     own-timeline: tells an edit's own timeline from another project's
 * PURPOSE  The user may export the wrong project. Its clips and names stay on this computer, and never change the edit.
 * NOTES    A copy of the edit's project, or one with a new name, still plays the edit's recording.
 */
import { basename } from "node:path";
import { decodeReferences } from "#main/shared/xml-references.ts";
import type { EditRun } from "../run/run-record.ts";

export const OTHER_TIMELINE =
  "That export is of another project, so I won't use it. Open your edit's own project and ask me again.";

/** `text`: the export. A film has no single recording to know it by. */
export function isOtherTimeline(
  { file, mode }: Pick<EditRun, "file" | "mode">,
  project: string,
  text: string,
): boolean {
  if (!file || mode) return false;
  const said = decodeReferences(text, "")
    .replace(/(?:%[\da-f]{2})+/gi, decodeUrl)
    .normalize("NFC");
  return [project, basename(file)].every((name) => !said.includes(name.normalize("NFC")));
}

function decodeUrl(escaped: string): string {
  try {
    return decodeURIComponent(escaped);
  } catch {
    return escaped;
  }
}
