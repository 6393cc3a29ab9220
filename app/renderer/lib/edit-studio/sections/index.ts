/**
 * NAME     sections: the pages of the Edit Studio's inspector, one for each part of an edit
 * PURPOSE  The inspector, the sidebar and the sentence that describes the edit share their order.
 * SCOPE    EditStudioSections
 */
import { isRecord } from "#page/lib/common/records.ts";
import type { Section, SectionId } from "./contract.ts";

const ORDER: readonly SectionId[] = Object.freeze([
  "cuts",
  "captions",
  "titles",
  "zoom",
  "sound",
  "music",
  "colour",
  "skin",
  "broll",
  "clips",
  "brand",
]);

const PAGES: Partial<Record<SectionId, Section>> = {};

/** Returns the pages in order, without those that are missing or stand under another page's id. */
function list(from: Partial<Record<SectionId, Section>> = PAGES): Section[] {
  const pages = isRecord(from) ? from : PAGES;
  return ORDER.flatMap((id) => {
    const page = pages[id];
    return page?.id === id ? [page] : [];
  });
}

export const EditStudioSections = Object.freeze({ ...PAGES, ORDER, list });
