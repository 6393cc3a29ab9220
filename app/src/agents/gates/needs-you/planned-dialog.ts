/**
 * NAME     planned-dialog: finds the effect that a planned click takes from the dialog around its target
 * PURPOSE  A plan names only a label, and "Format" is harmless except under "All items will be permanently deleted".
 * SCOPE    Exports dialogReadings, used to refuse a plan and to confirm its steps.
 * NOTES    Sees only the dialogs in the read that it is given.
 */
import { boxCenter } from "#page/lib/common/geometry.ts";
import { dialogAt } from "../dialogs.ts";
import { fold } from "../step-effect/fold.ts";
import { targetEffect } from "../step-effect/index.ts";
import type { TargetReading } from "../step-effect/index.ts";
import type { ElementRecord } from "./typing.ts";

/** Reads every element with this label that is inside a dialog, because the click may resolve to any of them. */
export function dialogReadings(label: unknown, targets: readonly ElementRecord[]): TargetReading[] {
  const wanted = fold(label);
  return targets.flatMap(({ label: name, role, bounds }) => {
    if (!bounds || fold(name) !== wanted) return [];
    const dialogText = dialogAt({ targets }, boxCenter(bounds))?.text;
    return dialogText ? [targetEffect({ label, role, dialogText })] : [];
  });
}
