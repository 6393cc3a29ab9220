/**
 * NAME     kill-switch: stops the agent's runs when the user switches it off
 * PURPOSE  From the moment that the setting is saved, the input helper refuses every action.
 * SCOPE    createKillSwitch. It only disarms and stops, and never starts anything.
 */
import { ARM_ENV } from "#main/agents/cua/input-helper/index.ts";
import type { ExecSessions } from "#main/agents/cua/exec-session/index.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("cua");

export interface KillSwitch {
  /** Arms the input helper exactly while Agent Mode is on. Call it right before a run starts. */
  readonly cuaSyncEnv: () => void;
  /** Call it after every saved change of the agent's settings. */
  readonly onAgentModeChanged: () => void;
}

interface Deps {
  settings: () => Pick<Settings, "cua">;
  sessions: Pick<ExecSessions, "vetoAll" | "vetoKind">;
  revokePlanApprovals: () => void;
  releaseHeld: () => Promise<boolean>;
  env?: Record<string, string | undefined>;
}

export function createKillSwitch(deps: Deps): KillSwitch {
  const { settings, sessions, env = process.env } = deps;

  function cuaSyncEnv(): void {
    if (settings().cua.enabled) env[ARM_ENV] = "1";
    else delete env[ARM_ENV];
  }

  function stopped(what: string, count = 0): void {
    if (count) log.debug(`${what} off — vetoed ${count} live session(s)`);
  }

  return {
    cuaSyncEnv,
    onAgentModeChanged() {
      cuaSyncEnv();
      const { enabled, computerUse } = settings().cua;
      if (!enabled) {
        stopped("agent mode", attempt(sessions.vetoAll));
        attempt(deps.revokePlanApprovals);
        deps.releaseHeld().catch((error: unknown) => log.warn("the button is still down:", error));
      }
      if (!computerUse) {
        stopped(
          "screen control",
          attempt(() => sessions.vetoKind("computer")),
        );
      }
    },
  };
}
