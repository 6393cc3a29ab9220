/**
 * NAME     app-menu: the running app's menu bar
 * PURPOSE  its update item always says what a click will do
 * SCOPE    createAppMenu; every change of the updater calls `_installAppMenu`
 */
import { appMenuTemplate } from "#main/app/app-menu.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { _reopen } from "./reopen.ts";
import type { Core } from "../core/contract.ts";
import type { Updates } from "../updater/contract.ts";

export function createAppMenu(core: Core, updater: Updates): { _installAppMenu(): void } {
  const { shell, send } = core;
  let installed: string | null = null;
  return {
    _installAppMenu() {
      const state = updater.state();
      const key = `${state.status}|${state.version ?? ""}`;
      if (key === installed) return;
      const template = appMenuTemplate({
        appName: shell.app.getName(),
        onClose: () => send("settings:close"),
        onSettings: () => _reopen(core, { menu: true }),
        update: {
          state,
          onCheck: () => void updater.check(true),
          onInstall: () => updater.installNow(),
        },
        dev: !isRealPackaged(),
      });
      try {
        shell.Menu.setApplicationMenu(shell.Menu.buildFromTemplate(template));
        installed = key;
      } catch (error) {
        installed = null; // the next change tries again
        console.error("[menu] no menu bar:", error);
      }
    },
  };
}
