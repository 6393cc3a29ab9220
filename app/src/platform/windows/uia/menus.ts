/**
 * NAME     menus: an app's menus by their path from the bar
 * PURPOSE  "File > Save as" is one command, also where Windows shows an open menu twice.
 * SCOPE    menusOf; pure
 */
import type { Box } from "#page/lib/common/geometry.ts";
import type { UiaElement } from "./elements.ts";

export const PATH_SEP = " > ";
const MENU_MAX = 1500;

export interface MenuEntry {
  token: string;
  path: string;
  shortcut: string;
  enabled: boolean;
  bounds: Box | null;
}

export function menusOf(elements: readonly UiaElement[]): MenuEntry[] {
  const menus = new Map<string, MenuEntry>();
  for (const element of elements) {
    if (menus.size === MENU_MAX) break;
    const path = isItem(element) ? pathOf(element) : null;
    if (!path || menus.has(path)) continue;
    const { shortcut, enabled, bounds } = element;
    menus.set(path, { token: `m${menus.size + 1}`, path, shortcut, enabled, bounds });
  }
  return [...menus.values()];
}

/** Null for what belongs to no menu of the app's own. */
function pathOf(item: UiaElement): string | null {
  const names: string[] = [];
  let isInMenu = false;
  for (let at: UiaElement | null = item; at; at = at.parent) {
    const name = at.name.trim();
    if (isItem(at)) {
      if (!name) return null;
      names.unshift(name);
    }
    if (at.role === "AXMenu") {
      isInMenu = true;
      // An open menu floats on its own, and then only its name tells which one it is.
      if (name && !(at.parent && isItem(at.parent))) names.unshift(name);
    }
    if (at.role === "AXMenuBar") {
      // Move, Size and Close of the window itself
      if (at.automationId === "SystemMenuBar" || name.toLowerCase() === "system menu bar")
        return null;
      isInMenu = true;
      break;
    }
  }
  return isInMenu ? names.join(PATH_SEP) : null;
}

function isItem({ role }: UiaElement): boolean {
  return role === "AXMenuItem" || role === "AXMenuBarItem";
}
