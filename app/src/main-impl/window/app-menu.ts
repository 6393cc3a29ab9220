/**
 * NAME     app-menu: the running app's menu bar
 * PURPOSE  its update item always says what a click will do
 * SCOPE    createAppMenu; every change of the updater calls `_installAppMenu`
 */
import { appMenuTemplate } from "#main/app/app-menu.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { _reopen } from "./reopen.ts";
import type { Root } from "../root.ts";
import { _installUpdateNow } from "../updater/updates.ts";

export function createAppMenu(root: Root): { _installAppMenu(): void } {
  const { shell, services, send } = root;
  let installed: string | null = null;
  return {
    _installAppMenu() {
      const state = services.updater?.state() ?? { status: "inert", version: null };
      const key = `${state.status}|${state.version ?? ""}`;
      if (key === installed) return;
      const template = appMenuTemplate({
        appName: shell.app.getName(),
        onClose: () => send("settings:close"),
        onSettings: () => _reopen(root, { menu: true }),
        update: {
          state,
          onCheck: () => void services.updater?.check(true),
          onInstall: () => _installUpdateNow(root, { tell: true }),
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
