import { expect, test } from "vitest";
import { enhanceSelect } from "./select-box.ts";

test("a double-click opens the list, chooses nothing and reaches nothing under the closed list", () => {
  document.body.innerHTML = `
    <select id="speed"><option>Normal</option><option>Fast</option></select>
    <button id="below"></button>`;
  const select = document.querySelector("select")!;
  enhanceSelect(select);
  const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
  const click = (element: HTMLElement, detail: number) =>
    element.dispatchEvent(new MouseEvent("click", { detail, bubbles: true, cancelable: true }));
  const fast = () => find('[role="option"]:last-child');
  let pressesBelow = 0;
  find("#below").addEventListener("click", () => pressesBelow++);

  click(find("[role=combobox]"), 1);
  click(fast(), 2); // the list has scrolled under the pointer
  expect([find("[role=listbox]").hidden, select.value]).toEqual([false, "Normal"]);

  click(fast(), 1);
  click(find("#below"), 2);
  expect([find("[role=listbox]").hidden, select.value, pressesBelow]).toEqual([true, "Fast", 0]);
});
