/**
 * NAME     start-at-login: the user's own Run entry, which starts the app when they sign in to Windows
 * PURPOSE  Needs no administrator and leaves nothing running; Task Manager can switch it off.
 * SCOPE    createStartAtLogin
 * NOTES    Settings' "Open at login" has an entry under the shell's own name: neither undoes the
 *          other.
 */
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { PERSISTED } from "#main/shared/persisted-constants.ts";
import type { PlatformIo } from "../io.ts";
import type { AppsArea } from "../types.ts";

export function createStartAtLogin({ shell }: Pick<PlatformIo, "shell">): AppsArea["startAtLogin"] {
  const willStart = () => shell().app?.getLoginItemSettings().executableWillLaunchAtLogin === true;
  return async (op) => {
    try {
      if (op === "get")
        return shell().app ? { ok: true, on: willStart() } : { ok: false, reason: "failed" };
      if (typeof op?.on !== "boolean") return { ok: false, reason: "failed", detail: "bad-op" };
      const { app } = shell();
      // The entry of a development run would start its bare runtime.
      if (!app || !isRealPackaged()) return { ok: false, reason: "unsupported" };
      app.setLoginItemSettings({ openAtLogin: op.on, name: PERSISTED.loginAgentLabel });
      if (!op.on || willStart()) return { ok: true };
    } catch {
      // treated as an entry that was not written
    }
    return { ok: false, reason: "failed", ...(op === "get" ? {} : { detail: "install-failed" }) };
  };
}
