/**
 * NAME     needs-you: refuses the steps that only the user may take, whatever was approved
 * PURPOSE  Covers payments, secrets and system surfaces. A refusal here is final.
 * SCOPE    Used by the planner's channels, the policy, the input verbs and the routing of typed tasks.
 */
export { askNeedsYou, askSecret } from "./ask.ts";
export { endedNeedingYou } from "./ended.ts";
export {
  actingNeedsYou,
  actionNeedsYou,
  activatesFocus,
  planNeedsYou,
  stepNeedsYou,
  systemKeySurface,
} from "./steps.ts";
export type { PlanStep, PlanVerdict, StepContext } from "./steps.ts";
export { isSecure, typingNeedsYou } from "./typing.ts";
export type { ElementRecord } from "./typing.ts";
export type { NeedsYouDetail, NeedsYouVerdict, NeedsYouWhy, SystemKeySurface } from "./verdict.ts";
export { placedReadings } from "./planned-target.ts";
