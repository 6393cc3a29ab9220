/**
 * NAME     paint-record: what a session last put on the screen, and where
 * PURPOSE  The same step is not drawn again every few seconds, but follows its control when that
 *          moves.
 * SCOPE    createPaintRecord, for the session
 */
import { isSameData } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { CompanionObservation, StepScene } from "./types.ts";

export interface PaintRecord {
  /** Whether painting the scene would change the screen. */
  needsPaint(scene: StepScene, observation: CompanionObservation | null): boolean;
  recordPainted(scene: StepScene, observation: CompanionObservation | null): void;
  /** Whether the control that the scene was painted on is gone. */
  hasLost(scene: StepScene, observation: CompanionObservation | null): boolean;
  isPainted(): boolean;
  /** Records that nothing is painted. */
  clear(): void;
}

export function createPaintRecord(): PaintRecord {
  let painted: { key: string; bounds: Box | null } | null = null;
  return {
    needsPaint(scene, observation) {
      const now = { key: sceneKey(scene), bounds: resolveTargetBounds(scene, observation) };
      return !isSameData(painted, now);
    },
    recordPainted(scene, observation) {
      painted = { key: sceneKey(scene), bounds: resolveTargetBounds(scene, observation) };
    },
    hasLost: (scene, observation) => !!painted?.bounds && !resolveTargetBounds(scene, observation),
    isPainted: () => painted !== null,
    clear() {
      painted = null;
    },
  };
}

/** Two plans of one step differ in their target's random token only. */
function sceneKey({ title, beats }: StepScene): string {
  return JSON.stringify({ title, beats }, (key, value: unknown) =>
    key === "token" ? undefined : value,
  );
}

function resolveTargetBounds(
  { beats = [] }: StepScene,
  observation: CompanionObservation | null,
): Box | null {
  const label = beats.flatMap((beat) => ("token" in beat ? beat.label : [])).find(Boolean);
  if (!label) return null;
  const named = observation?.targets.find((target) => target.label === label && target.bounds);
  return named?.bounds ?? null;
}
