/**
 * NAME     notice: a notice as one line in a pill
 * PURPOSE  The pill is as wide as its text, and makes room for its close button only on hover or
 *          focus.
 * SCOPE    createNotice, for the panel's page
 */
import { make } from "../dom/make.ts";
import { CLOSE, INFO, svgOf } from "#page/lib/moxel/say-card/icons.ts";
import { WORDS } from "./view.ts";

/** Longer than the window takes to widen. Where it can't, the button takes its room from the words. */
const X_ROOM_WAIT_MS = 250;

export interface Notice {
  /** Null removes the notice. */
  draw(text: string | null): void;
  /** The preferred width, including the button when it is wanted; 0 without a notice. */
  width(): number;
}

export function createNotice(
  area: HTMLElement,
  heard: { dismiss: () => void; resized: () => void },
): Notice {
  const doc = area.ownerDocument;
  const view = doc.defaultView;
  let pill: HTMLElement | null = null;
  let waiting: number | undefined;

  const isWanted = () => area.matches(":hover, :focus-within");

  /** The area stays while notices change beneath a pointer that keeps still. */
  function fitButton(): void {
    if (!pill) return;
    if (!isWanted()) {
      view?.clearTimeout(waiting);
      waiting = undefined;
      pill.classList.remove("has-close");
    } else if (measure(true) <= area.clientWidth) giveRoom();
    else waiting ??= view?.setTimeout(giveRoom, X_ROOM_WAIT_MS);
  }
  function giveRoom(): void {
    view?.clearTimeout(waiting);
    waiting = undefined;
    pill?.classList.add("has-close");
  }

  /** On one line, whatever the window's width is now. */
  function measure(withButton: boolean): number {
    if (!pill) return 0;
    const hadButton = pill.classList.contains("has-close");
    pill.classList.toggle("has-close", withButton);
    pill.classList.add("is-measured");
    const { width } = pill.getBoundingClientRect();
    pill.classList.remove("is-measured");
    pill.classList.toggle("has-close", hadButton);
    return Math.ceil(width);
  }

  function changed(): void {
    heard.resized();
    fitButton();
  }
  for (const event of ["pointerenter", "pointerleave", "focusin", "focusout"])
    area.addEventListener(event, () => view?.setTimeout(changed)); // once the pointer or the focus has landed
  view?.addEventListener("resize", fitButton);

  return {
    draw(text) {
      area.replaceChildren();
      pill = null;
      if (text === null) return;
      const { dismiss } = WORDS;
      const labels = { type: "button", "aria-label": dismiss, title: dismiss };
      const close = make(doc, "button", labels, svgOf(doc, CLOSE));
      close.addEventListener("click", heard.dismiss);
      const mark = svgOf(doc, INFO, "panel-mark");
      pill = make(doc, "div", { class: "panel-pill", role: "status" }, close, mark);
      pill.append(make(doc, "span", { title: text }, text));
      area.append(pill);
      fitButton();
    },
    width: () => measure(isWanted()),
  };
}
