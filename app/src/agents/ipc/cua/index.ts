/**
 * NAME     cua: the requests through which a page has the agent act in other apps
 * PURPOSE  Every one of them passes the same gates before it reads the screen, calls a model or sends input.
 * SCOPE    registerCuaIpc, called once by the agent's wire
 */
import {
  type ChannelRegistry,
  type SenderCheck,
  UNTRUSTED_FRAME,
} from "#main/app/channel-registry.ts";
import type { ExecSessions } from "#main/agents/cua/exec-session/index.ts";
import { type BackgroundRunDeps, execStart } from "./plans/background-run.ts";
import { registerSessionIpc } from "./plans/session-channels.ts";
import { computerEnable, type ComputerEnableDeps } from "./screen-control/computer-enable.ts";
import { computerRun, type ComputerRunDeps } from "./screen-control/computer-run.ts";

export interface CuaIpcDeps {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  sessions: ExecSessions;
  backgroundRun: BackgroundRunDeps;
  computerRun: ComputerRunDeps;
  computerEnable: ComputerEnableDeps;
}

export function registerCuaIpc(deps: CuaIpcDeps): void {
  const { channels, fromTrustedAppFrame } = deps;
  registerSessionIpc(deps);
  channels.handle(
    "cua:exec-start",
    fromTrustedAppFrame,
    (_event, task, consent) => execStart(task, consent, deps.backgroundRun),
    UNTRUSTED_FRAME,
  );
  channels.handle(
    "cua:computer-run",
    fromTrustedAppFrame,
    (_event, task, consent, options) => computerRun(task, consent, options, deps.computerRun),
    UNTRUSTED_FRAME,
  );
  channels.handle(
    "cua:computer-enable",
    fromTrustedAppFrame,
    () => computerEnable(deps.computerEnable),
    UNTRUSTED_FRAME,
  );
}
