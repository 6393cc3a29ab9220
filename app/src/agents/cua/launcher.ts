/**
 * NAME     launcher: opens an app, a web address or a harmless settings pane for a run
 * PURPOSE  The request comes from a model. Only its exact shape gets through, and never a shell.
 * SCOPE    createLauncher, made once by the agent's wire; openTarget, pure
 */
import { SETTINGS_PANES } from "#main/agents/gates/open-target/index.ts";
import { OPEN_NOT_INSTALLED } from "#main/platform/contract.ts";
import type { OpenTarget } from "#main/platform/types.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("launcher");

/** A letter or digit first, so that a name is never read as an option. */
const APP_RE = /^[\p{L}\p{N}][\p{L}\p{N} .&'+-]{0,63}$/u;
const ADDRESS_MAX = 2048;

export interface OpenRequest {
  app?: string | undefined;
  url?: string | undefined;
  pane?: string | undefined;
}

/** Returns null for a request that may not be opened. */
export function openTarget({ app: named = "", url, pane }: OpenRequest): OpenTarget | null {
  const app = named.trim();
  if (app && !APP_RE.test(app)) return null;
  if (url) {
    const address = webAddress(url, ["https:", "http:"]);
    return address === null ? null : { url: address, ...(app && { app }) };
  }
  if (pane) {
    const known = SETTINGS_PANES.find((one) => one === pane);
    return known ? { pane: known } : null;
  }
  return app ? { app } : null;
}

/** Returns the normalised address, or null if it carries credentials, is too long or has another scheme. */
export function webAddress(text: string, schemes: readonly string[]): string | null {
  if (text.length > ADDRESS_MAX || !URL.canParse(text)) return null;
  const { protocol, username, password, href } = new URL(text);
  const isPlain = schemes.includes(protocol) && !username && !password;
  return isPlain && href.length <= ADDRESS_MAX ? href : null;
}

export type OpenResult =
  | { ok: true }
  | { ok: false; reason: "cua-disabled" | "bad-open" | "not-installed" | "open-failed" };

export interface Launcher {
  readonly open: (request: OpenRequest) => Promise<OpenResult>;
}

export function createLauncher(deps: {
  isArmed: () => boolean;
  /** The platform's opener. */
  open: (target: OpenTarget) => Promise<{ ok: boolean; detail?: unknown }>;
}): Launcher {
  return {
    async open(request) {
      if (!deps.isArmed()) return { ok: false, reason: "cua-disabled" };
      const target = openTarget(request);
      if (!target) return { ok: false, reason: "bad-open" };
      const opened = await deps.open(target).catch((error: unknown) => {
        log.warn("the system could not open it:", error);
        return null;
      });
      if (opened?.ok) return { ok: true };
      const isMissing = opened?.detail === OPEN_NOT_INSTALLED;
      return { ok: false, reason: isMissing ? "not-installed" : "open-failed" };
    },
  };
}
