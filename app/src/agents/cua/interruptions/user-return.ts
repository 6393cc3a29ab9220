/**
 * NAME     user-return: holds back what a run has to say until the user is back at the computer
 * PURPOSE  A lock or a closed lid ends a run, and nobody would see or hear that it did.
 * SCOPE    createUserReturn
 */
import { POWER_EVENTS } from "#main/overlay/rest-signal.ts";
import type { Power } from "#main/shell/contract.ts";

export interface UserReturn {
  /** Runs `task` at once, or as soon as the user is back. */
  whenHere: (task: () => void) => void;
  /**
   * Call when a run starts: the system doesn't report every return. Does nothing while the screen is locked, because a
   * run can start some time after its approval.
   */
  isHere: () => void;
}

export function createUserReturn(power: Pick<Power, "on" | "getSystemIdleState">): UserReturn {
  const absences = new Set<string>();
  let waiting: (() => void)[] = [];
  for (const [event, absence, hasLeft] of POWER_EVENTS)
    power.on(event, () => {
      if (hasLeft) absences.add(absence);
      else absences.delete(absence);
      if (absences.size > 0) return;
      const due = waiting;
      waiting = [];
      for (const task of due) task();
    });
  return {
    whenHere(task) {
      if (absences.size === 0) task();
      else waiting.push(task);
    },
    isHere() {
      if (power.getSystemIdleState(1) === "locked") return;
      absences.clear();
      waiting = [];
    },
  };
}
