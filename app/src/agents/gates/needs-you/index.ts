/**
 * NAME     needs-you: the steps that belong to the user alone, whatever was approved
 * PURPOSE  money, secrets and the system's own surfaces: a refusal here is final
 * SCOPE    the planner's channels, the policy, the wrapped input verbs, and the routing of a typed task
 */
export { askNeedsYou, askSecret, namedSecretValue, placePinOnly } from "./ask.ts";
export { endedNeedingYou } from "./ended.ts";
export type { EndedRun } from "./ended.ts";
export {
  actingNeedsYou,
  actionNeedsYou,
  activatesFocus,
  planNeedsYou,
  stepNeedsYou,
  systemKeySurface,
} from "./steps.ts";
export type { PlanStep, PlanVerdict, StepContext } from "./steps.ts";
export { credentialLabel, isSecure, typingNeedsYou } from "./typing.ts";
export type { ElementRecord } from "./typing.ts";
export type { NeedsYouDetail, NeedsYouVerdict, NeedsYouWhy, SystemKeySurface } from "./verdict.ts";
