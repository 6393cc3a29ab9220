/**
 * NAME     menus: the menus that every simulated app has
 * PURPOSE  An app lists only its own items, which go under File.
 * SCOPE    usualMenus; itemsOf, for the items of any menus
 */
import type { MenuData, MenuItemData } from "../scene.ts";

export function usualMenus(...ofFile: MenuItemData[]): MenuData[] {
  return [
    {
      name: "File",
      items: [
        ...ofFile,
        { name: "-" },
        { name: "Close Window", keys: "cmd+w", does: [{ run: "close-window" }] },
      ],
    },
    {
      name: "Edit",
      items: [
        { name: "Undo", keys: "cmd+z", does: [{ run: "undo" }] },
        { name: "-" },
        { name: "Cut", keys: "cmd+x", does: [{ run: "cut" }] },
        { name: "Copy", keys: "cmd+c", does: [{ run: "copy" }] },
        { name: "Paste", keys: "cmd+v", does: [{ run: "paste" }] },
        { name: "Select All", keys: "cmd+a", does: [{ run: "select-all" }] },
      ],
    },
    {
      name: "View",
      items: [
        { name: "Zoom In", keys: "cmd+equal" },
        { name: "Zoom Out", keys: "cmd+minus" },
        { name: "Show Sidebar", ticked: true },
      ],
    },
  ];
}

/** Returns all items, those of submenus included. */
export function itemsOf(menus: readonly MenuData[]): MenuItemData[] {
  const within = (items: readonly MenuItemData[]): MenuItemData[] =>
    items.flatMap((item) => [item, ...within(item.items ?? [])]);
  return menus.flatMap(({ items }) => within(items));
}
