/**
 * NAME     stop-pill: the small control shown while Moxel speaks
 * PURPOSE  The user can stop the speech with one press.
 * SCOPE    createStopPill
 */
import { make } from "#page/lib/dom/make.ts";

export interface StopPill {
  show(): void;
  hide(): void;
}

/** Made when Moxel first speaks. */
export function createStopPill(doc: Document, stop: () => void): StopPill {
  let pill: HTMLElement | null = null;
  function build(): HTMLElement {
    const button = make(
      doc,
      "button",
      { class: "tts-stop", type: "button", "aria-label": "Stop speaking" },
      "Stop",
    );
    button.addEventListener("click", stop);
    const bar = () => make(doc, "i");
    const wave = make(
      doc,
      "span",
      { class: "tts-wave", "aria-hidden": "true" },
      bar(),
      bar(),
      bar(),
    );
    const text = make(doc, "span", { class: "tts-text" }, "Speaking…");
    const made = make(doc, "div", { id: "tts-pill", class: "tts-pill" }, wave, text, button);
    doc.body.append(made);
    return made;
  }
  return {
    show() {
      pill ??= build();
      pill.hidden = false;
    },
    hide() {
      if (pill) pill.hidden = true;
    },
  };
}
