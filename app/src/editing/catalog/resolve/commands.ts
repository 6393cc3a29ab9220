/**
 * NAME     commands: the menu commands of DaVinci Resolve that the app can press, with the keys its menus show now
 */
import { foldPath, foldTitle, type MenuItem, menuItems, type MenuScene } from "../live-menus.ts";
import { menuShortcutKeys } from "../record/key-chords.ts";
import { changedCatalog } from "../record/digest.ts";
import type { CatalogCommand, EditorCatalog } from "../record/types.ts";

const MAX_ITEMS = 4000;
const DAY = /^\d{4}-\d\d-\d\d$/;

const COMMANDS: readonly (readonly [id: string, ...menu: string[]])[] = [
  ["ImportTimeline", "File", "Import", "Timeline"],
  ["QuickExport", "File", "Quick Export"],
];

/** Without keys: those come from the live menus only. */
export function staticCommands(): CatalogCommand[] {
  return COMMANDS.map(([id, ...menu]) => unseen(id, menu));
}

const unseen = (id: string, menu: readonly string[] | null): CatalogCommand => ({
  id,
  menu: menu && [...menu],
  keys: null,
  enabled: null,
  verified: { how: "static" },
});

export function applyLiveMenus(
  catalog: EditorCatalog,
  scene: MenuScene | null,
  { at }: { at: string },
):
  | { ok: true; catalog: EditorCatalog }
  | { ok: false; why: "not-installed" | "not-in-front" | "no-day" | "no-menus" } {
  if (!catalog.installed) return { ok: false, why: "not-installed" };
  if (!scene || scene.app !== catalog.bundle) return { ok: false, why: "not-in-front" };
  if (!DAY.test(at)) return { ok: false, why: "no-day" };
  const items = menuItems(scene, MAX_ITEMS);
  if (items.length === 0) return { ok: false, why: "no-menus" };

  const commands = catalog.commands.map(({ id, menu }): CatalogCommand => {
    const wanted = foldPath(menu ?? []);
    const [item, another] = items.filter(({ path }) => foldPath(path) === wanted);
    if (!item || another) return unseen(id, menu);
    const { path, shortcut, enabled } = item;
    const verified = { how: "ax-menu", at } as const;
    return { id, menu: path, keys: menuKeys(shortcut), enabled, verified };
  });
  const lang = isForeign(items) ? { lang: "other" } : {};
  return { ok: true, catalog: changedCatalog(catalog, { commands, menus_seen_at: at, ...lang }) };
}

/** While Resolve starts, it shows no more than the first menus. */
function isForeign(items: readonly MenuItem[]): boolean {
  const titles = new Set(items.map(({ path: [title] }) => foldTitle(title)));
  return titles.size > 2 && !titles.has("file");
}

/** Only a letter or digit with its modifiers: "⇧⌘I" is "cmd+shift+i". */
export function menuKeys(glyphs: string): string | null {
  const shortcut = glyphs.trim();
  return /^[⌘⌃⌥⇧]*[a-z\d]$/iu.test(shortcut) ? menuShortcutKeys(shortcut) : null;
}
