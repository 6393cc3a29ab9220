/**
 * NAME     login-agent: detects whether macOS started this process as the app's login agent
 * PURPOSE  Such a start should not open a window, and the process ends when its agent is removed.
 * SCOPE    Exports startedByLoginAgent.
 */
import { PERSISTED } from "./persisted-constants.ts";

/** launchd passes each job its label in this variable. */
export function startedByLoginAgent(env: NodeJS.ProcessEnv = process.env): boolean {
  return env["XPC_SERVICE_NAME"] === PERSISTED.loginAgentLabel;
}
