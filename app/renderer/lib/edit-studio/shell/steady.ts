/**
 * NAME     steady: puts a redraw off while a button is held down or a character is being composed
 * PURPOSE  A redraw replaces every element. It would lose the click, or the half-typed character.
 */
export function steady(draw: () => void): () => void {
  let isHeld = false;
  let isComposing = false;
  let isDue = false;

  function render(): void {
    isDue = isHeld || isComposing;
    if (!isDue) draw();
  }
  function letGo(): void {
    isHeld = false;
    if (isDue) render();
  }
  /** Timers run after the click that a release brings. */
  function release(): void {
    if (isHeld) setTimeout(letGo);
  }

  document.addEventListener("pointerdown", ({ button, target }) => {
    isHeld = button === 0 && !(target instanceof HTMLSelectElement); // a menu may keep the release
  });
  document.addEventListener("keydown", ({ key, target, defaultPrevented }) => {
    if (key === " " && target instanceof HTMLButtonElement && !defaultPrevented) isHeld = true;
  });
  // What a click does is drawn at once.
  document.addEventListener("click", () => void (isHeld = false), { capture: true });
  for (const end of ["pointerup", "pointercancel", "keyup"])
    document.addEventListener(end, release);
  window.addEventListener("blur", release);
  document.addEventListener("compositionstart", () => void (isComposing = true));
  document.addEventListener("compositionend", () => {
    isComposing = false;
    setTimeout(letGo); // the field hears of its new text first
  });
  return render;
}
