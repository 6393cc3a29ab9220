/**
 * NAME     copying: tells what the task copied from what the user did
 * PURPOSE  Only the task's own copy may be pasted. A copy that finds nothing selected leaves the user's clipboard as it was.
 * SCOPE    watchCopy
 */
import { isCopyItem } from "#main/agents/gates/step-effect/index.ts";
import { gateSpec } from "../../key-parser.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import { actsOnFocus, type StepReads } from "../rating/step-reads.ts";
import { pause, readOr, type Run } from "../run-state.ts";

/** An app may copy a moment after the key. */
const COPY_WAIT_MS = 1000;
const POLL_MS = 100;

/** Call before the step, and the function that it resolves to after the step has worked. */
export async function watchCopy(
  run: Run,
  action: MappedAction,
  { axHit }: StepReads,
): Promise<() => Promise<void>> {
  const { caps, clock, verbs } = run.options;
  const copies = actsOnFocus(action)
    ? /^cmd\+[cx]$/u.test(gateSpec(action.keys) ?? "")
    : isCopyItem(axHit?.label, axHit?.role);
  if (!copies || !caps.includes("pasteboard-count")) return async () => {};
  const before = await readCount();
  return async () => {
    run.record.copyCount = null;
    if (before === null) return;
    const until = clock.monotonic() + COPY_WAIT_MS;
    for (;;) {
      const count = await readCount();
      if (count !== null && count !== before) {
        run.record.copyCount = count;
        return;
      }
      if (clock.monotonic() >= until || !(await pause(run, POLL_MS))) return;
    }
  };

  async function readCount(): Promise<number | null> {
    const read = await readOr(run, () => verbs.pasteboardCount());
    return read?.ok ? read.count : null;
  }
}
