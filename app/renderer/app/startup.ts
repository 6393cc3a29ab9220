/**
 * NAME     startup: the first read of the settings, what this build offers, and global error handling
 * PURPOSE  The window is filled before it is first opened, and no failure goes unreported.
 * SCOPE    catchErrors, startUp
 * NOTES    The error's own message goes to the log; the user sees a plain sentence.
 */
import type { HostInfo } from "#bridge/types/host.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { byId } from "./elements.ts";
import { startFirstRun } from "./first-run/index.ts";
import { pageState } from "./page-state.ts";
import { readSettingsAgain, whenSettingsRead } from "./settings-pages/fill.ts";
import { needsKey } from "./settings-pages/provider.ts";
import { applyPackaged, applyVideoEditing } from "./settings-window/build-gates.ts";
import { showStatus } from "./status.ts";

const log = createLog("page");

export function catchErrors(): void {
  const fail = (what: unknown): void => {
    log.error("failed:", what);
    showStatus("Something went wrong. Try that again.", { sticky: true, kind: "error" });
  };
  window.addEventListener("error", ({ error, message }) => fail(error ?? message));
  window.addEventListener("unhandledrejection", ({ reason }) => fail(reason));
}

export async function startUp(): Promise<void> {
  applyHost({});
  await readSettingsAgain();
  whenSettingsRead(() => attempt(startFirstRun));
  const { settings } = pageState;
  if (settings && needsKey(settings.provider) && !settings.keysStatus[settings.provider]) {
    showStatus("This provider needs an API key. Add one under Developer.", { sticky: true });
  }
  applyHost(await window.ov.platformInfo());
}

function applyHost(host: Partial<HostInfo>): void {
  applyPackaged(host);
  applyVideoEditing(host);
  byId("platform-degraded").textContent = host.degraded ?? "";
  byId("platform-degraded").hidden = !host.degraded;
}
