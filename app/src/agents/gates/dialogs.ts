/**
 * NAME     dialogs: finds the dialog at a point, and its text
 * PURPOSE  "OK" under "Delete 3 files?" deletes.
 * SCOPE    Exports dialogAt, for planned clicks and for screen control.
 * NOTES    macOS lists a sheet among the elements. Windows lists a dialog among the windows, as modal.
 */
import { toText } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { boxArea, containsBox, containsPoint } from "#page/lib/common/geometry.ts";
import type { Box, Point } from "#page/lib/common/geometry.ts";
import { TEXT_ROLES } from "./element-roles.ts";

interface DialogElement {
  role?: unknown;
  subrole?: unknown;
  label?: unknown;
  value?: unknown;
  win?: unknown;
  bounds?: Box | null | undefined;
}

export interface DialogScene {
  targets: readonly DialogElement[];
  windows?: readonly { index: number; modal?: unknown; bounds: Box | null }[];
}

export interface Dialog {
  bounds: Box;
  /** Its static texts, cut to a maximum length. */
  text: string;
}

const TEXT_MAX = 1000;
/** A page's dialog that only asks has no longer text. Others are whole forms and cards, in which people write. */
const QUESTION_MAX = 300;

const SUBROLES: ReadonlySet<unknown> = new Set([
  "AXDialog",
  "AXSystemDialog",
  "AXApplicationAlertDialog",
]);

/** Returns the smallest one. */
export function dialogAt(scene: DialogScene | null | undefined, point: Point): Dialog | null {
  const { targets = [], windows = [] } = scene ?? {};
  const holdsPoint = (bounds: Box | null | undefined): bounds is Box =>
    !!bounds && containsPoint(bounds, point);
  const sheets = targets.flatMap(({ role, subrole, bounds }): Dialog[] => {
    if (!holdsPoint(bounds)) return [];
    if (role === "AXSheet" || SUBROLES.has(subrole)) return [dialogOf(bounds, targets)];
    if (subrole !== "AXApplicationDialog") return [];
    const dialog = dialogOf(bounds, targets);
    return dialog.text.length <= QUESTION_MAX && !takesText(bounds, targets) ? [dialog] : [];
  });
  const modal = windows.flatMap(({ index, modal: isModal, bounds }): Dialog[] =>
    isModal === true && holdsPoint(bounds)
      ? [
          dialogOf(
            bounds,
            targets.filter(({ win }) => win === index),
          ),
        ]
      : [],
  );
  return [...sheets, ...modal].toSorted((a, b) => boxArea(a.bounds) - boxArea(b.bounds))[0] ?? null;
}

function dialogOf(bounds: Box, targets: readonly DialogElement[]): Dialog {
  const texts = targets
    .filter((one) => one.role === "AXStaticText" && isWithin(one, bounds))
    .map(({ label, value }) => toText(label) || toText(value));
  return { bounds, text: cutText(texts.filter(Boolean).join(" "), TEXT_MAX) };
}

const takesText = (bounds: Box, targets: readonly DialogElement[]): boolean =>
  targets.some((one) => TEXT_ROLES.has(toText(one.role)) && isWithin(one, bounds));

const isWithin = ({ bounds }: DialogElement, outer: Box): boolean =>
  !!bounds && containsBox(outer, bounds);
