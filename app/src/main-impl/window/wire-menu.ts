/**
 * NAME     wire-menu: the menu bar, and the buttons that lead to an update or to the account
 * PURPOSE  what stands on a card or in the menu does the same thing everywhere
 * SCOPE    "refusal-sign-in", "refusal-update" and "update-install" of every card
 */
import { createAppMenu } from "./app-menu.ts";
import type { Root } from "../root.ts";
import { _installUpdateNow, _runRequiredUpdate } from "../updater/updates.ts";
import type {} from "../overlay/cards.ts";
import type {} from "./window-surface.ts";
import type {} from "../updater/wire.ts";

export function onReady(root: Root): void {
  const { services } = root;
  const menu = createAppMenu(root);
  services.updateStateChanged = () => menu._installAppMenu();
  menu._installAppMenu();
  services.cards?.onCardAnswer(["refusal-sign-in"], () =>
    services.windowSurface?.present("account"),
  );
  services.cards?.onCardAnswer(["refusal-update"], () => void _runRequiredUpdate(root));
  services.cards?.onCardAnswer(["update-install"], () => _installUpdateNow(root, { tell: true }));
}
