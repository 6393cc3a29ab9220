/**
 * NAME     rewrite-delivery: holds a rewrite for the typing request, and watches it being typed
 * PURPOSE  The text is handed out once, for the user's own words. If it is not typed, it is read out.
 * SCOPE    createRewriteDeliveries
 * NOTES    The text never leaves the main process: the overlay only asks for it to be typed.
 */
import {
  REWRITE_TAPE_TITLE,
  rewriteRows,
  typeChunks,
  type TypePayload,
} from "#main/agents/cua/plans/payload-checks.ts";
import { helperDeadline } from "#main/platform/io.ts";
import type { Clock } from "#main/shared/clock.ts";
import { RUN_IT_APPROVAL_MS } from "../tasks/run-approvals.ts";

/** How long the overlay may take to ask, the request to check the field, and a part to be typed. */
export const TAKE_WAIT_MS = 10_000;
const START_WAIT_MS = 25_000;
const RUN_WAIT_MS = 30_000;
const ENDED_KEPT = 8;

type Ending =
  | "done"
  | "failed"
  | "vetoed"
  | "timeout"
  | "not-taken"
  | "refused"
  | "replaced"
  | "cleared";

interface Delivery {
  payload: TypePayload;
  /** Says the text on the turn that asked for it, unless that turn is over. */
  readOut: () => void;
  taken: boolean;
  sessionId: string | null;
  cancelTimer: () => void;
}

export interface RewriteDeliveries {
  /** Replaces the previous note, and every delivery whose run has not begun. */
  readonly begin: (payload: TypePayload, readOut: () => void) => void;
  /** Other words get false and leave the note. */
  readonly takeTypeApproval: (ask: { task: string }) => boolean;
  /** Spends the text, whatever the words. */
  readonly takeTypePayload: (ask: { task: string }) => TypePayload | null;
  /** False once the text has been withdrawn, replaced or read out. */
  readonly isWanted: (payload: TypePayload) => boolean;
  /** The typing request took this text and then refused to type it. */
  readonly refused: (payload: TypePayload) => void;
  /** Call with every push of the progress tape. */
  readonly onTape: (
    meta: { title: string; sessionId?: string; status?: string },
    steps: readonly { label: string }[],
  ) => void;
  /** Drops everything without a word. Returns true if a text was still waiting for its run. */
  readonly clear: () => boolean;
}

export function createRewriteDeliveries(deps: {
  clock: Pick<Clock, "now" | "after">;
  noteOutcome: (why: "typed" | "stopped" | "not-delivered") => void;
}): RewriteDeliveries {
  const { clock } = deps;
  const deliveries = new Set<Delivery>();
  const endedRuns: string[] = [];
  let note: { task: string; at: number } | null = null;
  let held: { delivery: Delivery; at: number } | null = null;
  const isOld = ({ at }: { at: number }): boolean =>
    clock.now() - at > helperDeadline(RUN_IT_APPROVAL_MS);

  function arm(delivery: Delivery, ms: number, ending: Ending): void {
    delivery.cancelTimer();
    delivery.cancelTimer = clock.after(helperDeadline(ms), () => settle(delivery, ending));
  }

  function settle(delivery: Delivery, how: Ending): void {
    if (!deliveries.delete(delivery)) return;
    delivery.cancelTimer();
    // A text that has been read out must not be typed by a late request as well.
    if (held?.delivery === delivery) note = held = null;
    if (delivery.sessionId && endedRuns.push(delivery.sessionId) > ENDED_KEPT) endedRuns.shift();
    if (how === "cleared") return;
    if (how === "done") return deps.noteOutcome("typed");
    deps.noteOutcome(how === "vetoed" ? "stopped" : "not-delivered");
    if (how !== "vetoed" && how !== "replaced") delivery.readOut();
  }

  function deliveryOf(sessionId: string | undefined, steps: readonly { label: string }[]) {
    const all = [...deliveries];
    const running = all.find((delivery) => delivery.sessionId === sessionId);
    if (running || (sessionId && endedRuns.includes(sessionId))) return running;
    const newest = all.at(-1);
    if (!newest?.taken || newest.sessionId) return undefined;
    const rows = rewriteRows(typeChunks(newest.payload.text).length);
    const isOwn =
      rows.length === steps.length && rows.every((label, at) => label === steps[at]?.label);
    return isOwn ? newest : undefined;
  }

  return {
    begin(payload, readOut) {
      for (const older of deliveries) if (!older.sessionId) settle(older, "replaced");
      const delivery = { payload, readOut, taken: false, sessionId: null, cancelTimer() {} };
      deliveries.add(delivery);
      note = { task: payload.task, at: clock.now() };
      held = { delivery, at: note.at };
      arm(delivery, TAKE_WAIT_MS, "not-taken");
    },
    takeTypeApproval({ task }) {
      if (note && isOld(note)) note = held = null;
      if (note?.task !== task.trim()) return false;
      note = null;
      return true;
    },
    takeTypePayload({ task }) {
      const kept = held;
      held = null;
      if (!kept || isOld(kept) || kept.delivery.payload.task !== task.trim()) return null;
      kept.delivery.taken = true;
      arm(kept.delivery, START_WAIT_MS, "refused");
      return kept.delivery.payload;
    },
    isWanted: (payload) => [...deliveries].some((delivery) => delivery.payload === payload),
    refused(payload) {
      for (const delivery of deliveries)
        if (delivery.payload === payload) settle(delivery, "refused");
    },
    onTape({ title, sessionId, status }, steps) {
      const delivery = title === REWRITE_TAPE_TITLE ? deliveryOf(sessionId, steps) : undefined;
      if (!delivery) return;
      if (!sessionId) return arm(delivery, START_WAIT_MS, "refused");
      delivery.sessionId = sessionId;
      if (status === "done" || status === "failed" || status === "vetoed") settle(delivery, status);
      else arm(delivery, RUN_WAIT_MS, "timeout");
    },
    clear() {
      const wasWaiting = [...deliveries].some(({ sessionId }) => !sessionId);
      for (const delivery of deliveries) settle(delivery, "cleared");
      note = held = null;
      return wasWaiting;
    },
  };
}
