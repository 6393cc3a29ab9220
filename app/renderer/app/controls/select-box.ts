/**
 * NAME     select-box: draws a native select as a button and a list box
 * PURPOSE  The hidden select stays the state, so readers and writers use only its value and `change`.
 * SCOPE    enhanceSelect, closeListBoxes, listBoxOpen
 */
import { make } from "#page/lib/dom/make.ts";
import { onSolePress } from "#page/lib/dom/single-press.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { glyph } from "../elements.ts";
import { createListKeys } from "../settings-window/type-ahead.ts";

/** The close function of each open list box. */
const openBoxes = new Set<() => void>();

export const listBoxOpen = (): boolean => openBoxes.size > 0;

export function closeListBoxes(): void {
  for (const close of openBoxes) close();
}

export function enhanceSelect(select: HTMLSelectElement): void {
  if (select.dataset["enhanced"]) return;
  select.dataset["enhanced"] = "true";
  const label = select.getAttribute("aria-label");
  const text = make(document, "span");
  const menu = make(document, "div", {
    class: "ot-menu",
    id: `${select.id}-listbox`,
    role: "listbox",
    "aria-label": label,
    hidden: true,
  });
  const trigger = make(
    document,
    "button",
    {
      type: "button",
      class: "ot-select",
      role: "combobox",
      "aria-haspopup": "listbox",
      "aria-expanded": "false",
      "aria-controls": menu.id,
      "aria-label": label,
      "data-tip": select.dataset["tip"],
    },
    text,
    glyph("down"),
  );
  const wrapper = make(document, "div", { class: "set-select" }, trigger);
  select.replaceWith(wrapper);
  select.hidden = true;
  wrapper.append(select, menu);
  onShownChoice(select, () => {
    text.textContent = select.options[select.selectedIndex]?.text ?? "";
  });

  const findItem = createListKeys((key, at, count) => {
    const step = SettingsNav.tabStep(key, at, count);
    return step >= 0 && at < 0 && key !== "End" ? 0 : step;
  });
  const items = () => [...menu.querySelectorAll<HTMLElement>('[role="option"]')];

  function open(): void {
    closeListBoxes();
    menu.replaceChildren(...[...select.options].filter(({ hidden }) => !hidden).map(makeItem));
    menu.hidden = false;
    trigger.setAttribute("aria-expanded", "true");
    openBoxes.add(close);
    (menu.querySelector<HTMLElement>('[aria-selected="true"]') ?? items()[0])?.focus();
    menu.scrollIntoView({ block: "nearest" });
  }

  function close(): void {
    openBoxes.delete(close);
    menu.hidden = true;
    trigger.setAttribute("aria-expanded", "false");
  }

  function leave(): void {
    trigger.focus();
    close();
  }

  function makeItem({ value, text, selected }: HTMLOptionElement): HTMLElement {
    const attributes = { role: "option", tabindex: -1, "aria-selected": String(selected) };
    const item = make(document, "div", attributes, selected ? glyph("check") : null, text);
    onSolePress(item, () => {
      leave();
      if (value === select.value) return;
      select.value = value;
      select.dispatchEvent(new Event("change", { bubbles: true }));
    });
    return item;
  }

  // Opening may scroll the page. The second click of a double-click would then choose an item.
  onSolePress(trigger, () => (menu.hidden ? open() : close()));
  wrapper.addEventListener("keydown", (event) => {
    const { key } = event;
    if (menu.hidden) {
      if (key !== "ArrowDown") return; // Return and Space click the trigger
      open();
    } else if (key === "Escape") leave();
    else if (key === "Enter" || key === " ") items().find(hasFocus)?.click();
    else {
      findItem(event, items())?.focus();
      return; // findItem has consumed the press if it led to an item
    }
    event.preventDefault();
  });
  // Covers Tab and a press anywhere else.
  wrapper.addEventListener("focusout", ({ relatedTarget }) => {
    if (!(relatedTarget instanceof Node && wrapper.contains(relatedTarget))) close();
  });
}

const hasFocus = (item: HTMLElement): boolean => item === document.activeElement;

/** Calls `paint` now, and whenever code sets the value or changes the choices. */
function onShownChoice(select: HTMLSelectElement, paint: () => void): void {
  Object.defineProperty(select, "value", {
    get: (): unknown => Reflect.get(HTMLSelectElement.prototype, "value", select),
    set(value: string) {
      Reflect.set(HTMLSelectElement.prototype, "value", value, select);
      paint();
    },
  });
  new MutationObserver(paint).observe(select, {
    childList: true,
    subtree: true,
    characterData: true,
  });
  paint();
}
