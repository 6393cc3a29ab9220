/**
 * NAME     wire: sets up the menu bar
 * PURPOSE  Its update item follows the updater's state.
 * SCOPE    The `menu` feature. It offers nothing to other features.
 */
import type { Core } from "../core/contract.ts";
import { createAppMenu } from "../window/app-menu.ts";
import type { Needs } from "../wires.ts";

export const needs = ["updater"] as const;

export function wire(core: Core, { updater }: Needs<typeof needs>): void {
  const menu = createAppMenu(core, updater);
  updater.onStateChanged(() => menu.installAppMenu());
  menu.installAppMenu();
}
