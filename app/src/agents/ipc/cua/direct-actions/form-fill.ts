/**
 * NAME     form-fill: fills the fields that the user has named
 * PURPOSE  The user has seen every field and value before. A secret field is never filled.
 * SCOPE    formFill, for `cua:form-fill`. It calls no model.
 */
import type { ExecSessionSnapshot } from "#main/agents/cua/exec-session/index.ts";
import {
  buildFormFillPlan,
  type FormFillPlan,
  parseFormFill,
  resolveFormFields,
} from "#main/agents/cua/plans/form-fill.ts";
import { createRunMeter } from "#main/agents/cua/run-meter.ts";
import { stepsNeedYou, surfaceNeedsYou } from "../front-surface.ts";
import { type CuaRefusal, refuse } from "../gates.ts";
import { startPlanSession } from "../plan-session.ts";
import type { PlanRunDeps } from "../plans/plan-run.ts";
import { isSelfInFront } from "../plans/plan-task.ts";
import { readyConfirm } from "../ready-confirm.ts";

type Filling = Pick<FormFillPlan, "filled" | "refused">;

export async function formFill(
  utterance: unknown,
  consent: unknown,
  deps: PlanRunDeps,
): Promise<({ ok: true; session: ExecSessionSnapshot } & Filling) | CuaRefusal> {
  const { cua } = deps.settings();
  if (!cua.enabled) return refuse("cua-disabled");
  if (!cua.formFill) return refuse("formfill-disabled");
  if (consent !== true) return refuse("no-consent");
  if (typeof utterance !== "string" || !utterance.trim()) return refuse("bad-utterance");
  if (deps.sessions.inputBusy()) return refuse("agent-busy");
  const parsed = parseFormFill(utterance);
  if (!parsed.ok) return refuse(parsed.reason);

  const front = await deps.readFront().catch(() => null);
  const read = front?.granted ? front : null;
  if (isSelfInFront(read, deps)) return refuse("self-frontmost");
  const resolved = resolveFormFields(parsed.assignments, read?.targets ?? []);
  const { steps, filled, refused } = buildFormFillPlan(resolved);
  if (steps.length === 0) return refuse("no-fields-grounded", { refused });
  const refusal =
    stepsNeedYou(steps, read, utterance) ?? (await surfaceNeedsYou(read, utterance, deps));
  if (refusal) return { ...refusal, refused };
  deps.cuaSyncEnv();
  const session = startPlanSession(
    {
      steps,
      title: `Fill: ${utterance.trim()}`,
      app: read?.app ?? "",
      pid: read?.pid,
      policy: deps.policy(),
      maxSteps: steps.length, // a form can have many fields
      meter: createRunMeter(null, { kind: "run" }), // nothing is charged
      confirmStep: (step, question) => readyConfirm(step, question, deps),
    },
    deps,
  );
  return session ? { ok: true, session: session.toJSON(), filled, refused } : refuse("agent-busy");
}
