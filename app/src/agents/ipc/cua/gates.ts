/**
 * NAME     gates: what every request of the agent passes before it reads the screen or calls a model
 * PURPOSE  A page's request acts only with Agent Mode on, with the user's consent, and while nothing else drives the input.
 * SCOPE    gateTask, refuse, runRefused, isChromiumBrowser, leavesBrowser
 * NOTES    The sender is checked by the channel registry, and the input helper's arm by each verb.
 */
import type { OpenPermit } from "#main/agents/gates/open-target/index.ts";
import { isBrowser } from "#main/agents/gates/platform-browsers.ts";
import { userMessage } from "#main/services/gateway/errors.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { TASK_MAX_LENGTH } from "#main/shared/task-length.ts";

export interface CuaRefusal {
  readonly ok: false;
  readonly reason: string;
  /** What else the page needs to know of the refusal. */
  readonly [detail: string]: unknown;
}

export const refuse = (reason: string, detail: object = {}): CuaRefusal => ({
  ok: false,
  reason,
  ...detail,
});

/** The gateway did not open the metered run. */
export const runRefused = (error: unknown): CuaRefusal =>
  refuse("allowance", { message: userMessage(error) });

export interface GateDeps {
  settings: () => Pick<Settings, "cua">;
  sessions: { inputBusy: () => boolean };
}

/** Returns the trimmed task, or the first refusal. `needs`: the feature's own switch, and how its absence is called. */
export function gateTask(
  { task, consent }: { task: unknown; consent: unknown },
  needs: readonly [key: keyof Settings["cua"], reason: string],
  { settings, sessions }: GateDeps,
): { task: string } | CuaRefusal {
  const { cua } = settings();
  const [key, off] = needs;
  if (!cua.enabled) return refuse("cua-disabled");
  if (cua[key] !== true) return refuse(off);
  if (consent !== true) return refuse("no-consent");
  if (typeof task !== "string" || !task.trim()) return refuse("bad-task");
  if (task.trim().length > TASK_MAX_LENGTH) return refuse("task-too-long");
  return sessions.inputBusy() ? refuse("agent-busy") : { task: task.trim() };
}

const OTHER_ENGINE_RE = /safari|firefox|mozilla|\bzen\b|orion|kagi|duckduckgo|iexplore/iu;

/** Whether the task works in another app than such a browser, which it has to open first. */
export const leavesBrowser = (permit: OpenPermit | null): boolean =>
  permit?.needsOpen === true && !isChromiumBrowser(permit.app);

/** Accessibility cannot act in the pages of these browsers. `app`: a name or an id. */
export const isChromiumBrowser = (app: string): boolean =>
  isBrowser(app) && !OTHER_ENGINE_RE.test(app);
