/**
 * NAME     steady: puts a redraw off while a button is held down, a menu is open or a character is being composed
 * PURPOSE  A redraw replaces every element. It would lose the click, close the menu, or drop the half-typed character.
 */
/** A menu's closing without a choice brings no event. */
const MENU_POLL_MS = 100;
const OPEN_MENU = "select:open";

export function steady(draw: () => void): () => void {
  let isHeld = false;
  let isComposing = false;
  let isDue = false;

  let menuTimer = 0;

  function render(): void {
    const isMenuOpen = CSS.supports(`selector(${OPEN_MENU})`) && document.querySelector(OPEN_MENU);
    isDue = isHeld || isComposing || Boolean(isMenuOpen);
    clearTimeout(menuTimer);
    if (!isDue) draw();
    else if (isMenuOpen) menuTimer = window.setTimeout(render, MENU_POLL_MS);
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
