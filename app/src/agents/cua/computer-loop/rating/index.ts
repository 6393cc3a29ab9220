/**
 * NAME     rating: decides whether an action of the model runs, asks, or is refused
 * PURPOSE  Every gate has its say before any input is sent, and the stricter one wins.
 * SCOPE    rateAction
 */
import { commonSense } from "#main/agents/gates/common-sense/index.ts";
import {
  axParentsOf,
  cuActionTier,
  type DenyWhy,
  enclosingControl,
  fromTask,
  type TierVerdict,
} from "#main/agents/gates/cu-action-tier/index.ts";
import { dialogAt } from "#main/agents/gates/dialogs.ts";
import { TEXT_ROLES } from "#main/agents/gates/element-roles.ts";
import { jobDecision } from "#main/agents/gates/job-permits.ts";
import { activatesFocus } from "#main/agents/gates/needs-you/index.ts";
import {
  contentSecret,
  isFormButton,
  webBareConfirm,
} from "#main/agents/gates/step-effect/index.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { gateSpec } from "../../key-parser.ts";
import { isBrowserTarget, type Run } from "../run-state.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import type { Written } from "../../task-record/index.ts";
import type { AuditFields } from "../types.ts";
import { coverByEarlierYes } from "./earlier-yes.ts";
import { sentTexts, wroteIntoPage } from "./sent-texts.ts";
import { pointsOf, type StepReads } from "./step-reads.ts";
import { spotOf, tierContext, totalBeside } from "./tier-context.ts";

/** What the user's policy refuses has a reason of its own. */
export type RatedVerdict = TierVerdict | { tier: "deny"; why: "policy"; detail: object };

export interface Rated {
  decision: RatedVerdict;
  /** The action's record for the audit log, to which its result is added. */
  rec: AuditFields;
  /** The dialog that it is about to act in. */
  dialog: Box | null;
  /** The field on which a drag or a release ends. */
  dropField: Box | null;
  /** What the task has written that the step sends or runs. Null if it sends nothing. */
  sends: readonly Written[] | null;
}

export function rateAction(run: Run, action: MappedAction, reads: StepReads): Rated {
  const { options, target } = run;
  const { at } = pointsOf(action);
  const ownRects = attempt(() => options.ownRects(target.displayId)) ?? [];
  const tier = withoutSecretParts(cuActionTier(tierContext(run, action, reads, ownRects)), {
    action,
    reads,
    task: options.task,
  });
  const dialog = (at && dialogAt(reads.front, at)?.bounds) ?? null;

  let decision = byPolicy(run, action, tier);
  let sends: Rated["sends"] = null;
  if (decision.why !== "policy") {
    const place = { app: target.app, bundle: target.bundle, url: reads.scene?.url };
    const focused = reads.focused && { ...reads.focused, bounds: reads.typedAt };
    decision = commonSense(decision, { ...place, focused });
    decision = formSend(run, action, { reads, decision, isInDialog: dialog !== null });
    sends = sentTexts(run, decision, { action, reads });
    decision = coverByEarlierYes(run, decision, { action, reads, dialog });
    decision = jobDecision(decision, options.segment?.job.permits);
  }
  const { tier: rated, why } = decision;
  const typed = action.member === "type" ? (action.text ?? "") : null;
  return {
    decision,
    dialog,
    dropField: dropFieldOf(run, action, reads),
    sends,
    rec: {
      member: action.member,
      verb: action.steps[0]?.verb,
      point_img: action.point?.img,
      point_dip: action.point?.dip,
      keys: action.keys,
      ...(typed !== null && {
        text_chars: Array.from(typed).length,
        text_from_task: fromTask(typed, options.task),
      }),
      tier: rated,
      why,
      read: reads.readWas,
      read_now: reads.readNow,
    },
  };
}

/** A card number that is typed in parts, or key by key, shows only together with what the field holds already. */
function withoutSecretParts(
  decision: TierVerdict,
  { action, reads, task }: { action: MappedAction; reads: StepReads; task: string },
): TierVerdict {
  const { value = "", label, help } = reads.focused ?? {};
  const typed = action.member === "type" ? action.text : charOf(action);
  if (decision.tier === "deny" || !typed || !value) return decision;
  const context = [label, help, task];
  const whole = contentSecret(value + typed, context);
  return whole.secret && !contentSecret(value, context).secret
    ? { tier: "deny", why: whole.why, detail: decision.detail }
    : decision;
}

const charOf = ({ member, keys }: MappedAction): string | undefined =>
  member === "key" ? /^(?:shift\+)?([a-z0-9])$/u.exec(gateSpec(keys) ?? "")?.[1] : undefined;

/** The user's policy can only make a decision stricter. */
function byPolicy(run: Run, action: MappedAction, decision: TierVerdict): RatedVerdict {
  if (decision.tier === "deny") return decision;
  const { detail } = decision;
  for (const step of action.steps) {
    try {
      const answer = run.options.judgeStep(step);
      if (answer?.decision !== "deny") continue;
      if (answer.rule !== "needs-you") return { tier: "deny", why: "policy", detail };
      const why = USER_WHYS.find((one) => one === answer.why) ?? "money";
      return { tier: "deny", why, detail };
    } catch {
      return { tier: "deny", why: "policy", detail };
    }
  }
  return decision;
}

/** Refusals that leave the step to the user, and end the run. */
export const USER_WHYS = [
  "money",
  "credential-field",
  "secure-field",
  "secure-input",
  "secret-text",
  "one-time-code",
  "system-surface",
] as const satisfies readonly DenyWhy[];

/** On a web page "Confirm" submits the page, and "Register" does once the task has written into it. */
function formSend(
  run: Run,
  action: MappedAction,
  { reads, decision, isInDialog }: { reads: StepReads; decision: TierVerdict; isInDialog: boolean },
): TierVerdict {
  if (decision.tier !== "covered" || isInDialog) return decision;
  const { member, keys } = action;
  const isClick = member === "left_click" || member === "double_click";
  const presses = member === "key" && activatesFocus(keys) && !gateSpec(keys)?.includes("+");
  const clicked = enclosingControl(axParentsOf(reads.front?.targets, reads.axHit)) ?? reads.axHit;
  const control = isClick ? clicked : presses ? reads.focused : null;
  if (!control) return decision;
  const { app, bundle } = run.target;
  const { role = "", label = "" } = control;
  const isConfirm = webBareConfirm({
    label,
    role,
    app,
    bundle,
    money: reads.moneySign !== "",
    moneyWeak: reads.moneySign === "weak",
    total: totalBeside(reads, spotOf(action, reads)),
    dialogText: "",
  });
  const isForm =
    isBrowserTarget(run.target) &&
    isFormButton(label) &&
    !TEXT_ROLES.has(role) &&
    wroteIntoPage(run, reads);
  if (!isConfirm && !isForm) return decision;
  const how = isClick ? { verb: "click" } : { verb: "press", ...(keys && { keys }) };
  const detail = { app, effect: "out", word: "submit", from: "label", label, ...how } as const;
  return { tier: "confirm", why: "effect", detail };
}

function dropFieldOf(run: Run, { member }: MappedAction, reads: StepReads): Box | null {
  const { axHit, axTo, axPress } = reads;
  const isRelease = member === "left_mouse_up" && run.pressAt !== null;
  const [from, to] = isRelease ? [axPress, axHit] : [axHit, axTo];
  if (!to?.bounds || !TEXT_ROLES.has(to.role)) return null;
  const isSame =
    from?.role === to.role && JSON.stringify(from.bounds) === JSON.stringify(to.bounds);
  return isSame ? null : to.bounds;
}
