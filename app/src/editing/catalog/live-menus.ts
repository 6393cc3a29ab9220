/**
 * NAME     live-menus: the menu items of the editor in front, as a read of the screen shows them
 */
import type { AxMenuEntry } from "#main/screen/ax/reader/types.ts";
import { menuShortcutKeys } from "./record/key-chords.ts";
import { plain } from "./record/plain-text.ts";

export interface MenuScene {
  /** The bundle id of the app in front. */
  app: string;
  menus: readonly Pick<AxMenuEntry, "path" | "shortcut" | "enabled">[];
}
export interface MenuItem {
  /** Menu, submenus, item. */
  path: string[];
  /** As the menu writes it. */
  shortcut: string;
  keys: string | null;
  enabled: boolean;
}

export function menuItems({ menus }: MenuScene, max: number): MenuItem[] {
  return menus
    .filter(({ path }) => path)
    .slice(0, max)
    .map(({ path, shortcut, enabled }) => ({
      path: path.split(" > ").map((title) => plain(title, 120)),
      shortcut: plain(shortcut, 24),
      keys: menuShortcutKeys(shortcut),
      enabled: enabled !== false,
    }));
}

/** For comparison: "Import…" and "import" are the same title. */
export function foldTitle(title: unknown): string {
  return typeof title === "string" ? bareTitle(title).normalize("NFKC").toLowerCase() : "";
}

/** The same for all titles on the way to an item. */
export function foldPath(path: readonly unknown[]): string {
  return path.map(foldTitle).join("\0");
}

export function bareTitle(title: string): string {
  return title.replace(/\s*(?:…|\.{3})$/, "").trim();
}
