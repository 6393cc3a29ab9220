/**
 * NAME     walkthrough: guided walkthroughs
 * PURPOSE  "show me how" leads through a task one step at a time, while the user does the work.
 * SCOPE    the public names of this folder
 */
export { createSessionRegistry, type SessionRegistry } from "./registry.ts";
export {
  CompanionSession,
  firstAppOnly,
  MAX_STEPS,
  POLL_INTERVAL_MS,
  type SessionOptions,
} from "./session.ts";
export type * from "./types.ts";
