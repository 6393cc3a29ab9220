/**
 * NAME     compose-drop: reads what was dropped on a question box
 * PURPOSE  A file or a web address becomes context. Anything else, such as selected words, is no document.
 * SCOPE    ComposeDrop: parseDropEvent and labelFor
 */
import { attempt } from "../common/attempt.ts";

export interface DroppedDocument {
  kind: "file" | "url";
  /** The path or the address. */
  payload: string;
  name: string;
}

const ADDRESS_RE = /^https?:\/\/\S+$/i;

export const ComposeDrop = { parseDropEvent, labelFor };

/** `pathForFile`: returns "" for a file that is not on disk, such as one dragged out of a web page. */
function parseDropEvent(
  { dataTransfer }: Pick<DragEvent, "dataTransfer">,
  pathForFile: (file: File) => string,
): DroppedDocument[] {
  const files = [...(dataTransfer?.files ?? [])].flatMap((file): DroppedDocument[] => {
    const path = attempt(() => pathForFile(file));
    return path ? [{ kind: "file", payload: path, name: file.name || path }] : [];
  });
  if (files.length) return files;
  const lines = (dataTransfer?.getData("text/uri-list") ?? "").split(/\r?\n/);
  const listed = lines.map((line) => line.trim()).find((line) => line && !line.startsWith("#"));
  const plain = (dataTransfer?.getData("text/plain") ?? "").trim();
  const url = [listed ?? "", plain].find((text) => ADDRESS_RE.test(text));
  return url ? [{ kind: "url", payload: url, name: url }] : [];
}

function labelFor({ kind, payload, name }: DroppedDocument): string {
  if (kind === "file") return payload.split(/[/\\]/).at(-1) || name;
  if (!URL.canParse(payload)) return name;
  const { hostname, pathname } = new URL(payload);
  return hostname + (pathname === "/" ? "" : pathname);
}
