/**
 * NAME     computer-enable: offers to switch screen control on
 * PURPOSE  A task that needs it leads to one card instead of a dead end.
 * SCOPE    computerEnable, for `cua:computer-enable`
 */
import { offerCardText } from "#main/agents/cua/screen-control/computer-cards.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { type CuaRefusal, refuse } from "../gates.ts";
import { computerTarget, type TargetDeps } from "./computer-target.ts";

const ENABLE_MS = 60_000;

export interface ComputerEnableDeps {
  settings: () => Pick<Settings, "cua">;
  target: TargetDeps;
  askAgentCard: (
    text: string,
    timeoutMs: number,
    labels: { approve: string; deny: string },
  ) => Promise<boolean>;
  /** Saves the switch as the user's own change. */
  switchOn: () => void;
}

export async function computerEnable(
  deps: ComputerEnableDeps,
): Promise<{ ok: boolean; enabled: boolean } | CuaRefusal> {
  const { settings, askAgentCard, switchOn } = deps;
  const { enabled, computerUse, pointer } = settings().cua;
  if (!enabled) return refuse("cua-disabled");
  if (computerUse) return { ok: true, enabled: true };

  const target = await computerTarget({ pointer }, deps.target);
  const text = offerCardText({ app: "error" in target ? null : target.app });
  const labels = { approve: "Turn on", deny: "Not now" };
  if (!(await askAgentCard(text, ENABLE_MS, labels).catch(() => false)))
    return refuse("not-approved");
  switchOn();
  const isOn = settings().cua.computerUse;
  return { ok: isOn, enabled: isOn };
}
