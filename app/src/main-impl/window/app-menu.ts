/**
 * NAME     app-menu: installs the menu bar
 * PURPOSE  The update item always says what a click will do.
 * SCOPE    createAppMenu, for menu/wire.ts.
 */
import { appMenuTemplate } from "#main/app/app-menu.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { createLog } from "#main/shared/log.ts";
import { reopen } from "./reopen.ts";
import type { Core } from "../core/contract.ts";
import type { Updates } from "../updater/contract.ts";

const log = createLog("menu");

export function createAppMenu(core: Core, updater: Updates): { installAppMenu(): void } {
  const { shell, send } = core;
  let installed: string | null = null;
  return {
    installAppMenu() {
      const state = updater.state();
      const key = `${state.status}|${state.version ?? ""}`;
      if (key === installed) return;
      const template = appMenuTemplate({
        appName: shell.app.getName(),
        onClose: () => send("settings:close"),
        onSettings: () => reopen(core, { menu: true }),
        update: {
          state,
          onCheck: () => void updater.check(),
          onInstall: () => updater.installNow(),
        },
        dev: !isRealPackaged(),
      });
      try {
        shell.Menu.setApplicationMenu(shell.Menu.buildFromTemplate(template));
        installed = key;
      } catch (error) {
        installed = null; // the next change tries again
        log.error("installing the menu bar failed:", error);
      }
    },
  };
}
