/**
 * NAME     live-commands: Premiere Pro's menu commands, as its menus show them at this moment
 * PURPOSE  Users change their keys, so a key is never read from disk or guessed.
 * SCOPE    importCommand, menuCommand. Pure. Both return null for a scene of another app or install.
 */
import { foldPath, menuItems, type MenuScene } from "../live-menus.ts";
import { dayOf } from "../record/plain-text.ts";
import type { CatalogCommand, EditorCatalog } from "../record/types.ts";

const MAX_ITEMS = 3000;
const IMPORT = ["file", "import"];

type Installed = Pick<EditorCatalog, "installed" | "bundle"> | null;

/** File > Import. Null when the menus don't show it once, with a key that is its own. */
export function importCommand(
  catalog: Installed,
  scene: MenuScene | null,
  { now }: { now: number },
): CatalogCommand | null {
  const command = menuCommand(catalog, scene, [IMPORT], { now, id: "Import" });
  return command?.keys ? command : null;
}

/** The one item on any of these paths, each from its menu to the item. Its key is null when another item has it too. */
export function menuCommand(
  catalog: Installed,
  scene: MenuScene | null,
  paths: readonly (readonly string[])[],
  { now, id }: { now: number; id?: string },
): CatalogCommand | null {
  if (!catalog?.installed || !scene || scene.app !== catalog.bundle) return null;
  const items = menuItems(scene, MAX_ITEMS);
  const wanted = new Set(paths.filter(({ length }) => length > 1).map(foldPath));
  const [item, another] = items.filter(({ path }) => wanted.has(foldPath(path)));
  if (!item || another) return null;
  const isShared = items.some((one) => one !== item && one.keys === item.keys);
  return {
    id: id ?? item.path.at(-1) ?? "",
    keys: isShared ? null : item.keys,
    menu: item.path,
    enabled: item.enabled,
    verified: { how: "ax-menu", at: dayOf(now) },
  };
}
