/**
 * NAME     sections: reads a catalog section by section
 * PURPOSE  A section that can't be read costs only itself, and leaves its name and the reason in the catalog.
 */
import { errorMessage } from "#main/shared/errors.ts";
import { plain } from "./plain-text.ts";
import type { EditorCatalog } from "./types.ts";

export function sectionReader(problems: EditorCatalog["problems"]) {
  return async <Read>(what: string, read: () => Promise<Read>, instead: Read): Promise<Read> => {
    try {
      return await read();
    } catch (error) {
      problems.push({ what, why: plain(errorMessage(error), 200) || "unreadable" });
      return instead;
    }
  };
}
