/**
 * NAME     hand-over: has screen control finish a task that a planned run could not
 * PURPOSE  The overlay starts it like any approved task, and the main process checks it again.
 * SCOPE    handOverToScreen
 */
import type { VoiceTaskMessage } from "#bridge/types/say.ts";
import type { RunPlace } from "#main/moxel/routing/tasks/run-approvals.ts";
import { isCount, isNumber, toText } from "#main/shared/values.ts";

export interface HandOver {
  task: string;
  /** The answer that the task belongs to screen control. */
  need: Readonly<Record<string, unknown>>;
  /** The talk turn that asked. */
  turnId: string | null;
}

interface Deps {
  /** The user's consent to the task also covers its second run. */
  renewApproval: (run: RunPlace) => void;
  tellOverlays: (message: VoiceTaskMessage) => void;
}

export function handOverToScreen(given: HandOver, { renewApproval, tellOverlays }: Deps): void {
  const message = messageOf(given);
  if (!message) return;
  const { pid, displayId = null } = message.handover ?? {};
  if (pid) renewApproval({ task: message.task, pid, displayId });
  tellOverlays(message);
}

/** Returns null if the answer is another one. */
function messageOf({ task, need, turnId }: HandOver): VoiceTaskMessage | null {
  const words = task.trim();
  if (!words || need["reason"] !== "needs-computer-use") return null;
  const { pid, displayId, unavailable } = need;
  return {
    task: words,
    approved: true,
    handover: {
      available: need["available"] === true,
      ...(typeof unavailable === "string" && { unavailable }),
      computerUse: need["computerUse"] === true,
      app: toText(need["app"]),
      pid: isCount(pid) ? pid : null,
      displayId: isNumber(displayId) ? displayId : null,
    },
    ...(turnId && { turnId }),
  };
}
