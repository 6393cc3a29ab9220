/**
 * NAME     single-press: a press that acts once for a double-click
 * PURPOSE  After a press another control may be under the pointer, such as the next row of a list. The second click must
 *          not reach it.
 * SCOPE    onSinglePress, for deletions that can't be undone, lists that change in place, and buttons that open and close;
 *          onSolePress, for buttons that move the page and the focus
 */
export function onSinglePress(button: HTMLElement, run: (click: MouseEvent) => void): void {
  button.addEventListener("click", (click) => {
    if (click.detail < 2) run(click);
  });
}

/** The rest of a double-click reaches no other control either, so the focus stays where `run` puts it. */
export function onSolePress(button: HTMLElement, run: () => void): void {
  onSinglePress(button, () => {
    const over = new AbortController();
    const ignoreRest = (event: MouseEvent) => {
      if (event.detail < 2) return over.abort();
      event.preventDefault();
      event.stopPropagation();
    };
    const options = { capture: true, signal: over.signal };
    for (const type of ["mousedown", "click"] as const)
      button.ownerDocument.addEventListener(type, ignoreRest, options);
    run();
  });
}
