/**
 * NAME     delete-press: the press of a list row's Delete
 * PURPOSE  After a deletion the next row moves under the pointer. The second click of a double-click must not delete it.
 * SCOPE    onDeletePress, for deletions that happen at once and can't be undone.
 */
export function onDeletePress(button: HTMLElement, run: () => void): void {
  button.addEventListener("click", ({ detail: clicks }) => {
    if (clicks < 2) run();
  });
}
