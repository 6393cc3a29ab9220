/**
 * NAME     surroundings: what stands around a control and says what it is for
 * PURPOSE  "Cancel" under "Your appointment" ends it. Beside a form's fields, it closes the form.
 * SCOPE    Exports surroundingsOf, for planned clicks and for screen control.
 */
import { toText } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { TEXT_ROLES } from "./element-roles.ts";
import { isInside } from "./rects.ts";
import { isSearchField } from "./step-effect/message-fields.ts";
import { fold } from "./step-effect/fold.ts";

export interface Surroundings {
  /** The texts and headings near the control, nearest first, and the page's title. */
  texts: readonly string[];
  /** The other buttons near it. */
  beside: readonly string[];
  /** The names of the fields to fill in near it. */
  fields: readonly string[];
}

interface Shown {
  role?: unknown;
  label?: unknown;
  value?: unknown;
  bounds?: Box | null | undefined;
}

/** A section of a page is about as high. */
const SECTION_PT = 320;
const BESIDE_PT = 64;
/** A longer text explains something. */
const TEXT_MAX = 80;

export function surroundingsOf(
  targets: readonly Shown[],
  control: Box,
  title?: unknown,
): Surroundings {
  const texts: { text: string; away: number }[] = [];
  const beside: string[] = [];
  const fields: string[] = [];
  let heading = { text: "", away: Infinity };
  for (const { role, label, value, bounds } of targets) {
    if (!bounds) continue;
    const away = distance(bounds, control);
    if (role === "AXStaticText" || role === "AXHeading") {
      const isAbove = role === "AXHeading" && bounds.y <= control.y;
      if (away > SECTION_PT && !(isAbove && away < heading.away)) continue;
      const text = toText(label) || toText(value);
      if (text === "" || text.length > TEXT_MAX || isOwn(bounds, control)) continue;
      if (isAbove && away < heading.away) heading = { text, away };
      if (away <= SECTION_PT) texts.push({ text, away });
    } else if (TEXT_ROLES.has(toText(role))) {
      if (away <= SECTION_PT && !isSearchField({ role, label })) fields.push(toText(label));
    } else if (role === "AXButton" && away <= BESIDE_PT && !isOwn(bounds, control)) {
      beside.push(toText(label));
    }
  }
  const near = texts.toSorted((a, b) => a.away - b.away).map(({ text }) => text);
  return {
    texts: [...new Set([...near, heading.text, toText(title)])].filter(Boolean).map(fold),
    beside: beside.map(fold),
    fields: fields.map(fold),
  };
}

const distance = (a: Box, b: Box): number =>
  Math.max(a.y - (b.y + b.h), b.y - (a.y + a.h), a.x - (b.x + b.w), b.x - (a.x + a.w), 0);

/** The control itself, its own text, or the button whose text it is. */
const isOwn = (bounds: Box, control: Box): boolean =>
  isInside(bounds, control) || isInside(control, bounds);
