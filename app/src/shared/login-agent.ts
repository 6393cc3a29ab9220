/**
 * NAME     login-agent: whether macOS started this process as the app's login agent
 * PURPOSE  such a start is nobody's wish to see a window, and such a process ends with its agent
 * SCOPE    startedByLoginAgent
 */
import { PERSISTED } from "./persisted-constants.ts";

/** The system hands each of its jobs its own label. */
export function startedByLoginAgent(env: NodeJS.ProcessEnv = process.env): boolean {
  return env["XPC_SERVICE_NAME"] === PERSISTED.loginAgentLabel;
}
