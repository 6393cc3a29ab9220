/**
 * NAME     planned-target: finds the effect that a planned click takes from what stands around its target
 * PURPOSE  A plan names only a label, and "Format" is harmless except under "All items will be permanently deleted".
 * SCOPE    Exports placedReadings, used to refuse a plan and to confirm its steps.
 * NOTES    Sees only what is in the read that it is given.
 */
import { boxCenter } from "#page/lib/common/geometry.ts";
import { dialogAt } from "../dialogs.ts";
import { isInside } from "../rects.ts";
import { fold } from "../step-effect/fold.ts";
import { targetEffect } from "../step-effect/index.ts";
import type { TargetReading, TargetRecord } from "../step-effect/index.ts";
import { surroundingsOf } from "../surroundings.ts";
import type { ElementRecord } from "./typing.ts";

/** Reads every element with this label, because the click may resolve to any of them. */
export function placedReadings(
  label: unknown,
  targets: readonly ElementRecord[],
  { bundle, url }: Pick<TargetRecord, "bundle" | "url"> = {},
): TargetReading[] {
  const wanted = fold(label);
  return targets.flatMap(({ label: name, role, bounds }) => {
    if (!bounds || fold(name) !== wanted) return [];
    const dialog = dialogAt({ targets }, boxCenter(bounds));
    const reached = dialog
      ? targets.filter((one) => one.bounds && isInside(one.bounds, dialog.bounds))
      : targets;
    const around = surroundingsOf(reached, bounds);
    return [targetEffect({ bundle, url, label, role, dialogText: dialog?.text, around })];
  });
}
