/**
 * NAME     captions: the line along the bottom of the screen
 * PURPOSE  Lines that are not spoken are captioned. Spoken lines are not.
 * SCOPE    setCaption, placeBottomStack
 */
import { make } from "#page/lib/dom/make.ts";
import { CAPTIONS_ON_SCREEN } from "#page/lib/common/captions.ts";
import { workArea } from "../coordinates.ts";
import { page, sceneRoot } from "../page-state.ts";

/** Above the system's own bar. */
const MARGIN = 24;
const BETWEEN = 12;
const SELECTOR = ".moxel-overlay-narrate";
const CONTROLS = ".moxel-walk-controls";

export function setCaption(text: string, sceneId: number, isHeard: boolean): void {
  const line = text.trim();
  if (!line || sceneId !== page.activeSceneId) return;
  const root = sceneRoot();
  const shown = root.querySelector<HTMLElement>(SELECTOR);
  if (isHeard && !CAPTIONS_ON_SCREEN) return shown?.remove();
  const caption = shown ?? make(document, "div", { class: "moxel-overlay-narrate is-subtitle" });
  caption.textContent = line;
  if (!shown) root.append(caption);
  placeBottomStack();
}

/**
 * Keeps the style sheet's positions, unless the Dock, a taskbar or another bottom element would
 * overlap.
 */
export function placeBottomStack(): void {
  const height = window.innerHeight;
  const inset = height - workArea().bottom;
  let least = inset > 0 ? inset + MARGIN : 0;
  for (const selector of [CONTROLS, SELECTOR]) {
    const part = sceneRoot().querySelector<HTMLElement>(selector);
    if (!part) continue;
    part.style.bottom = "";
    const own = height - (part.offsetTop + part.offsetHeight);
    if (own < least) part.style.bottom = `${least}px`;
    least = Math.max(own, least) + part.offsetHeight + BETWEEN;
  }
}
