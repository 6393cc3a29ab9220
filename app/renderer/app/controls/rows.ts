/**
 * NAME     rows: completes the rows of Settings
 * PURPOSE  The markup has a row's words. Its switch, and the name and description of its control, follow from them.
 * SCOPE    completeRows. Call it before the controls are bound.
 * NOTES    A switch's row names it: data-switch="web-search".
 */
import { make } from "#page/lib/dom/make.ts";

export function completeRows(): void {
  for (const row of document.querySelectorAll<HTMLElement>("#set-body .ot-row")) {
    const id = row.dataset["switch"];
    const attributes = { id, class: "ot-switch", role: "switch", "aria-checked": "false" };
    if (id) row.append(make(document, "button", attributes));
    const control = row.querySelector(".ot-switch, .ot-field");
    if (!control || control.matches("[aria-label], [aria-labelledby]")) continue;
    refer(control, "aria-labelledby", row.querySelector("b"), "label");
    refer(control, "aria-describedby", row.querySelector("small"), "hint");
  }
}

function refer(control: Element, attribute: string, words: Element | null, part: string): void {
  if (!words) return;
  words.id ||= `${control.id}-${part}`;
  control.setAttribute(attribute, words.id);
}
