/**
 * NAME     busy: shows that a button's work is under way
 * PURPOSE  The button keeps its place and the focus, and a second press does nothing.
 * SCOPE    whileBusy
 */
import { makeSvg } from "#page/lib/dom/make.ts";

/** `words` replace the label for the time. An icon button has none. */
export async function whileBusy(
  button: HTMLElement,
  words: string,
  task: () => Promise<unknown>,
): Promise<void> {
  if (button.ariaBusy) return;
  const label = [...button.childNodes];
  button.style.minWidth = `${button.offsetWidth}px`;
  button.ariaBusy = "true";
  const arc = makeSvg(document, "path", { d: "M8 2a6 6 0 1 1-5.6 3.9" });
  const box = { class: "set-glyph ot-spin", viewBox: "0 0 16 16", "aria-hidden": "true" };
  button.replaceChildren(makeSvg(document, "svg", box, arc), words);
  try {
    await task();
  } finally {
    button.ariaBusy = null;
    button.style.minWidth = "";
    button.replaceChildren(...label);
  }
}
