/**
 * NAME     surroundings: what stands around a control and says what it is for
 * PURPOSE  "Cancel" under "Your appointment" ends it. Beside a form's fields, it closes the form.
 * SCOPE    Exports surroundingsOf, for planned clicks and for screen control.
 */
import { toText } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { POSTS_LABEL_RE } from "./common-sense/lists.ts";
import { TEXT_ROLES } from "./element-roles.ts";
import { isInside } from "./rects.ts";
import { fold } from "./step-effect/fold.ts";
import { isSearchField } from "./step-effect/message-fields.ts";

export interface Surroundings {
  /** The texts near the control, nearest first. */
  texts: readonly string[];
  /** The headings near it or above it, and the page's title. */
  headings: readonly string[];
  /** The other buttons near it. */
  beside: readonly string[];
  /** The names of the fields to fill in near it. */
  fields: readonly string[];
  /** In one of them people write to others. */
  isChat: boolean;
  /** There, something is written. */
  isWritten: boolean;
}

interface Shown {
  role?: unknown;
  label?: unknown;
  value?: unknown;
  bounds?: Box | null | undefined;
}

interface Placed {
  one: Shown;
  bounds: Box;
  away: number;
}

/** A section of a page is about as high. */
const SECTION_PT = 400;
const BESIDE_PT = 64;
/** A table can have hundreds of cells. */
const NEAR_MOST = 60;
/** A longer text explains something. */
const TEXT_MAX = 200;
const PRESSED: ReadonlySet<unknown> = new Set(["AXButton", "AXLink", "AXMenuItem"]);
const TOLD: ReadonlySet<unknown> = new Set([
  ...PRESSED,
  ...TEXT_ROLES,
  "AXStaticText",
  "AXHeading",
]);

export function surroundingsOf(
  targets: readonly Shown[],
  control: Box,
  title?: unknown,
): Surroundings {
  const found: Placed[] = [];
  let above: Placed | undefined;
  for (const one of targets) {
    const { bounds, role } = one;
    if (!bounds || !TOLD.has(role)) continue;
    const away = distance(bounds, control);
    if (away <= SECTION_PT) found.push({ one, bounds, away });
    else if (role === "AXHeading" && bounds.y < control.y && away < (above?.away ?? Infinity))
      above = { one, bounds, away };
  }
  const near = found.toSorted((a, b) => a.away - b.away).slice(0, NEAR_MOST);
  const buttons = near.filter(({ one }) => PRESSED.has(one.role));
  // A button's own text says what that button does.
  const texts = near.filter(
    ({ one, bounds }) =>
      (one.role === "AXStaticText" || one.role === "AXHeading") &&
      !buttons.some((button) => isInside(bounds, button.bounds)),
  );
  const headings = texts.filter(({ one }) => one.role === "AXHeading");
  // A browser's address field is no part of the page.
  const page = targets.find(
    ({ role, bounds }) => role === "AXWebArea" && bounds && isInside(control, bounds),
  )?.bounds;
  const fields = near.filter(
    ({ one, bounds }) =>
      TEXT_ROLES.has(toText(one.role)) && !isSearchField(one) && (!page || isInside(bounds, page)),
  );
  const posts = fields.filter(({ one }) =>
    [POSTS_LABEL_RE, MESSAGE_RE].some((re) => re.test(fold(one.label))),
  );
  return {
    texts: shortTexts(texts.filter(({ one }) => one.role !== "AXHeading").map(textOf)),
    headings: shortTexts([
      ...(headings.length === 0 && above ? [above] : headings).map(textOf),
      toText(title),
    ]),
    beside: buttons
      .filter(({ away, bounds }) => away <= BESIDE_PT && !isInside(control, bounds))
      .map(({ one }) => fold(one.label)),
    fields: fields.map(({ one }) => fold(one.label)),
    isChat: posts.length > 0,
    isWritten: posts.some(({ one }) => toText(one.value).trim() !== ""),
  };
}

const MESSAGE_RE =
  /(?<!\p{L})(?:nachricht|mensaje|messaggio|mensagem|bericht|meddelande|besked|melding|viesti|wiadomość|zpráva|správa|сообщение|повідомлення|mesaj|संदेश|मैसेज)(?![\p{L}\p{M}])|メッセージ|消息|訊息|메시지/u;
const FILE_RE = /\.[a-z]\w{1,4}$/iu;
/** Folding can make a text much longer: "ﷺ" is a whole sentence. */
const shortTexts = (texts: readonly string[]): string[] =>
  texts
    .filter((text) => text.length <= TEXT_MAX && !FILE_RE.test(text))
    .map(fold)
    .filter((text) => text !== "" && text.length <= TEXT_MAX);

const textOf = ({ one }: Placed): string => toText(one.label) || toText(one.value);

const distance = (a: Box, b: Box): number =>
  Math.max(a.y - (b.y + b.h), b.y - (a.y + a.h), a.x - (b.x + b.w), b.x - (a.x + a.w), 0);
