/**
 * NAME     notes-copy: the Copy button of the Notes page
 * PURPOSE  Copies through the main process, and shows the outcome for a moment in an icon and in words.
 * SCOPE    Exports NotesCopy.
 */
import { createLog } from "../common/log.ts";
import { make, makeSvg } from "../dom/make.ts";

const log = createLog("notes");

type CopyState = "copy" | "copied" | "failed";
type Text = string | null | undefined;

interface ClipboardBridge {
  clipboardWrite(text: string): Promise<{ ok: boolean } | null>;
}

const SHOW_MS = 1200;
const WORDS: Readonly<Record<CopyState, string>> = {
  copy: "Copy",
  copied: "Copied",
  failed: "Couldn’t copy",
};
/** Paths on a 16 by 16 grid. */
const ICONS: Readonly<Record<CopyState, string>> = {
  copy: "M4.25 5.25h4.5a2 2 0 0 1 2 2v4.5a2 2 0 0 1-2 2h-4.5a2 2 0 0 1-2-2v-4.5a2 2 0 0 1 2-2zM5.25 2.25h6.5a2 2 0 0 1 2 2v6.5",
  copied: "M3.5 8.5l3 3 6-7",
  failed: "M8 2.25l6.25 11H1.75zM8 6.5v3M8 11.25v.01",
};
const STROKE = {
  fill: "none",
  stroke: "currentColor",
  "stroke-width": 1.5,
  "stroke-linecap": "round",
  "stroke-linejoin": "round",
};

const resetTimers = new WeakMap<Element, ReturnType<typeof setTimeout>>();

export const NotesCopy = Object.freeze({ SHOW_MS, WORDS, ICONS, copyText, button, show, run });

async function copyText(bridge: ClipboardBridge, text: string): Promise<boolean> {
  if (text.trim() === "") return false;
  const answer = await bridge
    .clipboardWrite(text)
    .catch((error: unknown) => log.warn("copy failed:", error));
  return answer?.ok === true;
}

function button(doc: Document): HTMLButtonElement {
  const element = make(doc, "button", { type: "button", class: "ghost nt-copy" });
  show(element, "copy");
  return element;
}

function show(element: Element, state: CopyState): CopyState {
  const doc = element.ownerDocument;
  const icon = { class: "set-ic", viewBox: "0 0 16 16", "aria-hidden": "true", ...STROKE };
  element.replaceChildren(makeSvg(doc, "svg", icon, makeSvg(doc, "path", { d: ICONS[state] })));
  element.setAttribute("aria-label", WORDS[state]);
  element.setAttribute("data-tip", WORDS[state]);
  element.setAttribute("data-copy", state);
  return state;
}

/** Returns null, and leaves the button alone, when the source has nothing to copy. */
async function run(
  element: Element,
  bridge: ClipboardBridge,
  textSource: () => Text | Promise<Text>,
): Promise<CopyState | null> {
  let copied = false;
  try {
    const text = await textSource();
    if (text === null || text === undefined) return null;
    copied = await copyText(bridge, text);
  } catch (error) {
    log.warn("the text to copy could not be read:", error);
  }
  clearTimeout(resetTimers.get(element));
  resetTimers.set(
    element,
    setTimeout(() => show(element, "copy"), SHOW_MS),
  );
  return show(element, copied ? "copied" : "failed");
}
