/**
 * NAME     common-sense: which steps need no question, and what a question's yes covers
 * PURPOSE  a run interrupts as seldom as it safely can: drafts and searches run, what reaches others or is lost asks once
 * SCOPE    the agent's two lanes, and the rewriting of a selection
 * NOTES    it lowers a question or raises a planned step, and never touches a refusal
 */
export { askedOnce, stepGroup } from "./asked-once.ts";
export type { Approved, AskedOnceContext } from "./asked-once.ts";
export { deleteAsked } from "./delete-asked.ts";
export type { EffectGroup } from "./groups.ts";
export { isItem, partOf } from "./items.ts";
export { commonSense } from "./lower-confirm.ts";
export { consequenceGroups } from "./question-groups.ts";
export { returnIsRoutine } from "./routine-return.ts";
export type { ReturnPlace, StepPlace } from "./routine-return.ts";
export { stepAsks } from "./step-asks.ts";
export type { PlannedStepContext } from "./step-asks.ts";
export { thingCount } from "./thing-count.ts";
