/**
 * NAME     switch-app: moves a run to a second app that its task needs
 * PURPOSE  No input reaches an app that the model has not seen in front.
 * SCOPE    switchApp
 */
import type { TierVerdict } from "#main/agents/gates/cu-action-tier/index.ts";
import { text } from "../../screen-control/said.ts";
import { CU_LIMITS } from "../limits.ts";
import { errorResult, type ToolAnswer, type ToolCall } from "../results.ts";
import { audit, bringForward, noteOwnInput, readOr, type Run } from "../run-state.ts";
import type { AuditFields } from "../types.ts";

export async function switchApp(
  run: Run,
  call: ToolCall,
  { decision, label, rec }: { decision: TierVerdict; label: string; rec: AuditFields },
): Promise<ToolAnswer> {
  const { retarget, onStep } = run.options;
  const { app = "", bundle, pid } = decision.detail;
  const refuse = (result: string, line: string = text.DENIED["cross-app"]): ToolAnswer => {
    audit(run, { ...rec, decision: "refused", result });
    run.record.end(label, "refused");
    return errorResult(call, line);
  };
  if (run.switches >= CU_LIMITS.switches || !bundle || !Number.isInteger(pid))
    return refuse("cross-app");
  if (!(await bringForward(run, bundle))) return refuse("switch-not-front");
  const moved = await readOr(run, () => retarget({ app }));
  if (!moved?.ok) {
    const reason = moved?.reason ?? "switch-not-front";
    const answer = refuse(reason, text.RUN.openNotInFront);
    return reason === "needs-you" ? { end: { outcome: "aborted", reason } } : answer;
  }
  // Another window of the same name may have come forward.
  if (moved.target.pid !== pid) return refuse("switch-pid");

  const { target } = moved;
  run.target = {
    pid: target.pid,
    app: target.app || app,
    bundle: target.bundle ?? bundle,
    displayId: target.displayId ?? run.target.displayId,
  };
  run.switches++;
  noteOwnInput(run);
  onStep(run.stats.actions + run.stats.opens, "done", `Open ${run.target.app}`);
  audit(run, { ...rec, decision: "switched", result: "ok" });
  run.record.end(`Open ${run.target.app}`, "done");
  return errorResult(call, text.MAPPER.takeShot, { miss: false, lookFirst: true });
}
