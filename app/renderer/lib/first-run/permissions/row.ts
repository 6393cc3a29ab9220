/**
 * NAME     row: the elements of one permission row in first run
 * PURPOSE  Shows a button while there is something to do and a word otherwise, and announces each change.
 * SCOPE    Exports buildRow.
 * NOTES    A busy button is marked, never disabled: a disabled button would lose the focus.
 */
import { make } from "../../dom/make.ts";
import type { GrantKind } from "../../words/platform-face.ts";
import type { RowSpec, RowView } from "./rules.ts";

export interface PermRow {
  row: HTMLElement;
  button: HTMLButtonElement;
  update: (view: RowView) => void;
}

export function buildRow(spec: RowSpec, doc: Document, onAct: (kind: GrantKind) => void): PermRow {
  const { kind } = spec;
  const hint = make(doc, "p", { class: "fr-perm-hint", id: `fr-perm-hint-${kind}`, hidden: true });
  const spinner = make(doc, "span", { class: "fr-spin", "aria-hidden": "true", hidden: true });
  const label = make(doc, "span", { class: "fr-pill-label" });
  const button = make(
    doc,
    "button",
    { class: "ot-btn fr-pill", type: "button", "data-kind": kind },
    spinner,
    label,
  );
  const state = make(doc, "span", { class: "fr-perm-state", hidden: true });
  const row = make(
    doc,
    "div",
    { class: "fr-perm", "data-kind": kind },
    make(
      doc,
      "div",
      { class: "fr-perm-text" },
      make(doc, "h3", {}, spec.title),
      make(doc, "p", {}, spec.line),
      hint,
    ),
    make(
      doc,
      "div",
      { class: "fr-perm-ctl", "aria-live": "polite", "data-guide": `perm-${kind}` },
      button,
      state,
    ),
  );
  button.addEventListener("click", () => {
    if (!button.hasAttribute("aria-disabled") && button.getAttribute("data-action")) onAct(kind);
  });

  function update(view: RowView): void {
    row.setAttribute("data-phase", view.phase);
    button.hidden = !view.button;
    button.setAttribute("data-state", view.phase);
    button.setAttribute("data-action", view.action ?? "");
    label.textContent = view.label;
    spinner.hidden = !view.busy;
    setOrRemove(button, "aria-disabled", view.busy && "true");
    setOrRemove(button, "aria-busy", view.busy && "true");
    setOrRemove(button, "aria-describedby", view.hint !== "" && hint.id);
    showText(state, view.word, view.tone);
    showText(hint, view.hint, view.tone);
  }

  return { row, button, update };
}

function setOrRemove(element: Element, name: string, value: string | false): void {
  if (value === false) element.removeAttribute(name);
  else element.setAttribute(name, value);
}

function showText(element: HTMLElement, text: string, tone: string): void {
  element.hidden = text === "";
  element.textContent = text;
  element.setAttribute("data-tone", tone);
}
