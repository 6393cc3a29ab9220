/**
 * NAME     single-press: a press that acts once for a double-click
 * PURPOSE  After a press another control may be under the pointer, such as the next row of a list. The second click must
 *          not reach it.
 * SCOPE    onSinglePress, for deletions that can't be undone, lists that change in place, and buttons that open and close.
 */
export function onSinglePress(button: HTMLElement, run: () => void): void {
  button.addEventListener("click", ({ detail: clicks }) => {
    if (clicks < 2) run();
  });
}
