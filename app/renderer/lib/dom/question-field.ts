/**
 * NAME     question-field: a question box that takes several lines
 * PURPOSE  Pasted code and tables keep their lines. Return sends the question, and Shift-Return begins a line.
 * SCOPE    takeQuestion, for the page "Ask Moxel" and the taskbar panel. `field-sizing` lets the field grow.
 */
import { tooLong } from "../words/question-length.ts";

/**
 * Submits the field's form. `note` tells of a text that is too long, which then stays. While `maySend` returns false, the
 * form's button has another use.
 */
export function takeQuestion(
  field: HTMLTextAreaElement,
  note: HTMLElement,
  { maySend = () => true }: { maySend?: () => boolean } = {},
): void {
  const check = (): void => {
    note.textContent = tooLong(field.value);
    note.hidden = !note.textContent;
  };
  field.addEventListener("input", check);
  field.addEventListener("keydown", (event) => {
    // During composition, Return accepts the input method's suggestion.
    if (event.key !== "Enter" || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    if (maySend()) field.form?.requestSubmit();
  });
  field.form?.addEventListener(
    "submit",
    (event) => {
      if (!maySend()) return;
      check(); // the text may have been put there by the app
      if (note.hidden) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
}
