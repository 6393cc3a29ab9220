/**
 * NAME     type-ahead: moves through a list by arrow keys or by typing an item's name
 * PURPOSE  The sidebar, the account menu and the list boxes share the behaviour, each with its own buffer.
 * SCOPE    createListKeys
 */
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";

const TYPE_AHEAD_MS = 500;

type Step = (key: string, index: number, count: number) => number;

/** Returns a function that finds the item a key press leads to, and consumes the press if there is one. */
export function createListKeys(step: Step) {
  let buffer = "";
  let typedAt = -Infinity;
  return (event: KeyboardEvent, items: readonly HTMLElement[]): HTMLElement | undefined => {
    const { key, metaKey, ctrlKey, altKey, timeStamp } = event;
    const at = items.findIndex((item) => item === document.activeElement);
    let next = step(key, at, items.length);
    if (key.length === 1 && key !== " " && !metaKey && !ctrlKey && !altKey) {
      buffer = (timeStamp - typedAt > TYPE_AHEAD_MS ? "" : buffer) + key;
      typedAt = timeStamp;
      next = SettingsNav.typeSelect(
        items.map((item) => item.textContent.trim()),
        buffer,
        at,
      );
    }
    if (next >= 0) event.preventDefault();
    return items[next];
  };
}
