/**
 * NAME     panels: the dialogs and file panels of a simulated editor
 * SCOPE    panel, cancel, hint, and the key that opens a file panel's Go to Folder
 */
import {
  button,
  column,
  type MenuItemData,
  type Node,
  type Rect,
  row,
  text,
  type WindowData,
} from "../scene.ts";

/** Over the middle of its app's window. Return presses the last button. */
export function panel(
  id: string,
  title: string,
  { x, y, width }: Rect,
  content: Node[],
  buttons: Node[],
  height = 240,
): WindowData {
  return {
    id,
    title,
    at: { x: x + width / 2 - 220, y: y + 130, width: 440, height },
    dark: true,
    closed: true,
    modal: true,
    content: column(
      { pad: [20, 22], gap: 14 },
      ...content,
      column({ grow: 1 }),
      row({ gap: 10, pack: "end" }, ...buttons),
    ),
  };
}

export const cancel = (): Node => button("Cancel", { key: "escape" });
export const hint = (words: string, id?: string): Node =>
  text(words, { type: "hint", ink: "quiet", ...(id && { id }) });

/** `field`: where the path is typed. `sheet`: the window that asks for it. */
export const goToFolder = (field: string, sheet: string): MenuItemData => ({
  name: "Go to Folder",
  keys: "cmd+shift+g",
  does: [{ set: field, to: "" }, { open: sheet }],
});
