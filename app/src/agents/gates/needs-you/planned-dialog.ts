/**
 * NAME     planned-dialog: finds the effect that a planned click takes from the dialog around its target
 * PURPOSE  A plan names only a label, and "Format" is harmless except under "All items will be permanently deleted".
 * SCOPE    Exports dialogReadings, used to refuse a plan and to confirm its steps.
 * NOTES    Sees only the dialogs in the read that it is given.
 */
import { toText } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { boxArea, boxCenter, containsBox, containsPoint } from "#page/lib/common/geometry.ts";
import type { Point } from "#page/lib/common/geometry.ts";
import { fold } from "../step-effect/fold.ts";
import { targetEffect } from "../step-effect/index.ts";
import type { TargetReading } from "../step-effect/index.ts";
import type { ElementRecord } from "./typing.ts";

const DIALOG_SUBROLES: ReadonlySet<unknown> = new Set(["AXDialog", "AXSystemDialog"]);
const DIALOG_TEXT_MAX = 1000;

/** Reads every element with this label that is inside a dialog, because the click may resolve to any of them. */
export function dialogReadings(label: unknown, targets: readonly ElementRecord[]): TargetReading[] {
  const wanted = fold(label);
  return targets.flatMap(({ label: name, role, bounds }) => {
    if (!bounds || fold(name) !== wanted) return [];
    const dialogText = dialogTextAt(targets, boxCenter(bounds));
    return dialogText === "" ? [] : [targetEffect({ label, role, dialogText })];
  });
}

/** Returns the static texts of the smallest sheet or dialog that holds the point. */
function dialogTextAt(targets: readonly ElementRecord[], point: Point): string {
  const [dialog] = targets
    .filter(({ role, subrole }) => role === "AXSheet" || DIALOG_SUBROLES.has(subrole))
    .flatMap(({ bounds }) => (bounds && containsPoint(bounds, point) ? [bounds] : []))
    .toSorted((a, b) => boxArea(a) - boxArea(b));
  if (!dialog) return "";
  const texts = targets
    .filter(({ role, bounds }) => role === "AXStaticText" && bounds && containsBox(dialog, bounds))
    .map(({ label, value }) => toText(label) || toText(value));
  return cutText(texts.filter(Boolean).join(" "), DIALOG_TEXT_MAX);
}
