/**
 * NAME     sections: the pages of the Edit Studio's inspector, one for each part of an edit
 * PURPOSE  The inspector, the sidebar and the sentence that describes the edit share their order.
 * SCOPE    EditStudioSections
 */
import { isRecord } from "#page/lib/common/records.ts";
import { brand } from "./brand.ts";
import { broll } from "./broll.ts";
import { captions } from "./captions.ts";
import { clips } from "./clips.ts";
import { colour } from "./colour.ts";
import type { Section, SectionId } from "./contract.ts";
import { cuts } from "./cuts.ts";
import { music } from "./music.ts";
import { skin } from "./skin.ts";
import { sound } from "./sound.ts";
import { titles } from "./titles.ts";
import { zoom } from "./zoom.ts";

export type * from "./contract.ts";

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

const PAGES = {
  cuts,
  captions,
  titles,
  zoom,
  sound,
  music,
  colour,
  skin,
  broll,
  clips,
  brand,
} satisfies Record<SectionId, Section>;

/** Returns the pages in order, without those that are missing or stand under another page's id. */
function list(from: Partial<Record<SectionId, Section>> = PAGES): Section[] {
  const pages = isRecord(from) ? from : PAGES;
  return ORDER.flatMap((id) => {
    const page = pages[id];
    return page?.id === id ? [page] : [];
  });
}

export const EditStudioSections = Object.freeze({ ...PAGES, ORDER, list });
