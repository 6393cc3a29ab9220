/**
 * NAME     common-sense: decides which steps need no confirmation, and what an approval covers
 * PURPOSE  Drafts and searches run unasked. Steps that reach other people or lose data ask once.
 * SCOPE    Used by both lanes of the agent and by the rewriting of a selection.
 * NOTES    It lowers a "confirm" verdict or raises a planned step, and never changes a refusal.
 */
export { askedOnce, stepGroup } from "./asked-once.ts";
export type { Approved, AskedOnceContext } from "./asked-once.ts";
export { deleteAsked } from "./delete-asked.ts";
export type { EffectGroup } from "./groups.ts";
export { isItem, partOf } from "./items.ts";
export { commonSense } from "./lower-confirm.ts";
export { consequenceGroups } from "./question-groups.ts";
export { listApp, returnIsRoutine } from "./routine-return.ts";
export type { ReturnPlace, StepPlace } from "./routine-return.ts";
export { stepAsks } from "./step-asks.ts";
export { thingCount } from "./thing-count.ts";
