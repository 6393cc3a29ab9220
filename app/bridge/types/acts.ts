/**
 * NAME     acts: what the main process tells an overlay about a run's actions
 * PURPOSE  The page shows each action before the real input lands.
 * SCOPE    Types only. Positions are native pixels of the receiving overlay's display.
 */

/** The next action. The overlay answers its token with exactly one `overlay:action-ack`. */
export interface ActionBefore {
  phase: "before";
  token: number;
  /** Absent for typing, a key or a scroll. */
  x?: number;
  y?: number;
  /** The small named element under the point. */
  bounds?: { x: number; y: number; w: number; h: number };
}

export type ActionMessage =
  | ActionBefore
  /** "park" moves Moxel off the target before a screenshot. */
  | { phase: "after" | "park" }
  | { phase: "end"; ok?: boolean };
