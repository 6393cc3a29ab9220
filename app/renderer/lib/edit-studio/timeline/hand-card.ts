/**
 * NAME     hand-card: changes the chosen item of the timeline by hand
 * PURPOSE  Each press only adds to the changes that wait to become the next version.
 */
import { EditStudioHandEdits, type Pending, type StepRefusal } from "../hand-edits/index.ts";
import { saveThread } from "../ask/thread.ts";
import { button, el } from "../shell/elements.ts";
import type { StudioPage } from "../shell/page-state.ts";
import type { HandCard, HandRow } from "../view/index.ts";

type HandButton = HandRow["buttons"][number];
type WordsField = NonNullable<HandRow["field"]>;

const WORDS_MAX = 400;

/** Opens the item's card, and shows the item in the picture. The focus stays on the item. */
export function chooseItem(page: StudioPage, id: string): void {
  const { hands } = page.state;
  const item = page.handModel()?.byId.get(id);
  if (!item) return;
  const isCaption = item.kind === "caption";
  // Words typed into another caption would take the place of refused ones.
  if (takeWords(page) && isCaption && hands.typed?.id !== id) return showRefused(page);
  hands.chosen = id;
  const end = "end" in item ? item.end : item.frame + 1;
  if (page.frame() < item.frame || page.frame() >= end) page.seek(item.frame);
  hands.reached[isCaption ? "captions" : "video"] = { id, frame: page.frame() };
  page.render();
  page.focusKey(`tl.${id}`);
}

/** Puts the choice down. The changes go on waiting. */
export function leaveItem(page: StudioPage): void {
  takeWords(page);
  page.state.hands.chosen = null;
}

export function handBody(page: StudioPage, { line, hand, title }: HandCard): HTMLElement[] {
  if (!hand) return [el("p", { class: "ws-line" }, line)];
  return [
    el(
      "div",
      { class: "ws-card ws-rows", role: "group", "aria-label": title },
      hand.rows.map((row) => handRow(page, row)),
    ),
  ];
}

function handRow(page: StudioPage, { key, label, stepper, buttons, line, field }: HandRow) {
  const lineId = line ? `${key}.sub` : null;
  const pressed = buttons.map((it) =>
    button(
      {
        key: it.key,
        label: it.label,
        name: it.name === it.label ? undefined : it.name,
        class: stepper ? "ot-btn" : "ot-btn is-small",
        disabled: it.disabled,
      },
      () => gesture(page, it),
    ),
  );
  const control = field
    ? wordsField(page, field, lineId)
    : el(
        "span",
        {
          class: stepper ? "ws-stepper" : "ws-hand-buttons",
          role: label ? "group" : null,
          "aria-label": label,
        },
        pressed,
      );
  return el(
    "div",
    { class: label && !field ? "ws-row" : "ws-row is-wide" },
    label ? el("b", { "aria-hidden": "true" }, label) : null,
    control,
    line ? el("p", { class: "ws-sub", id: lineId }, line) : null,
  );
}

function gesture(page: StudioPage, pressed: HandButton): void {
  const { chosen, sending } = page.state.hands;
  const model = page.handModel();
  if (!model || !chosen || pressed.disabled || sending || page.state.shown?.sheet) return;
  const step = EditStudioHandEdits.step(model, page.state.hands.pending, chosen, pressed.gesture);
  if (!step.ok) return;
  wait(page, step.pending);
  page.render();
  // A cut that comes back has nothing more to press.
  page.focusKey(pressed.gesture === "bring-back" ? "hand.make" : pressed.key);
}

/** For each list of changes, the one before its last press. */
const before = new WeakMap<Pending, Pending>();

function wait({ state }: StudioPage, pending: Pending): void {
  before.set(pending, state.hands.pending);
  state.hands.pending = pending;
  saveThread(state);
}

/** Opens the caption whose words were refused. They may be out of sight. */
export function showRefused(page: StudioPage): void {
  const { hands } = page.state;
  hands.chosen = hands.typed?.id ?? hands.chosen;
  page.render();
  page.focusKey("hand.words", true);
}

/** Changes that Undo brought back. Discarded once more they are gone, and Undo shows the version before. */
const broughtBack = new WeakSet<Pending>();

export function discardAll(page: StudioPage): void {
  const { hands } = page.state;
  takeWords(page);
  hands.discarded = broughtBack.has(hands.pending) ? [] : hands.pending;
  hands.pending = [];
  hands.typed = null;
  saveThread(page.state);
}

/**
 * Takes back the last press or typing that waits, and shows its item. When nothing waits, it brings back what was
 * discarded. Returns false when there is none of that either.
 */
export function takeBackLast(page: StudioPage): boolean {
  const { hands } = page.state;
  const last = hands.typed ?? hands.pending.at(-1) ?? hands.discarded.at(-1);
  if (!last) return false;
  const isDiscarded = !hands.typed && hands.pending.length === 0;
  if (hands.typed) hands.typed = null;
  else if (isDiscarded) {
    hands.pending = hands.discarded;
    hands.discarded = [];
    broughtBack.add(hands.pending);
  } else hands.pending = before.get(hands.pending) ?? hands.pending.slice(0, -1);
  hands.chosen = last.id;
  saveThread(page.state);
  page.say(isDiscarded ? "Your changes are back" : "Took back your last change");
  page.returnTo(`tl.${last.id}`);
  return true;
}

function wordsField(page: StudioPage, field: WordsField, lineId: string | null): HTMLInputElement {
  const { hands } = page.state;
  const { key, label, value, disabled, invalid } = field;
  const box = el("input", {
    class: "ot-field",
    dir: "auto",
    "data-key": key,
    "aria-label": label,
    "aria-describedby": lineId,
    "aria-invalid": invalid ? "true" : null,
    value,
    disabled,
    maxlength: WORDS_MAX,
    spellcheck: "false",
  });
  box.addEventListener("input", () => {
    if (hands.chosen) hands.typed = { id: hands.chosen, text: box.value, refused: null };
  });
  box.addEventListener("keydown", (event) => {
    const { metaKey, ctrlKey, isComposing } = event;
    if (event.key !== "Enter" || metaKey || ctrlKey || isComposing) return;
    event.preventDefault();
    takeWords(page);
    page.render();
    page.focusKey(key, true);
  });
  return box;
}

/** Makes a change of the words that were typed into a caption. Returns why they were refused, or null. */
export function takeWords(page: StudioPage): StepRefusal | null {
  const { hands } = page.state;
  const model = page.handModel();
  if (!model || !hands.typed || hands.sending) return null;
  // Changes that were sent come back after a no to their price, unless newer ones wait by then.
  if (hands.sent.length > 0 && page.state.shown?.header.ask?.busy) return null;
  const { id, text } = hands.typed;
  const step = EditStudioHandEdits.step(model, hands.pending, id, "words", text);
  if (step.ok) wait(page, step.pending);
  const refused = step.ok ? null : step.why;
  hands.typed = refused && { id, text, refused };
  return refused;
}
