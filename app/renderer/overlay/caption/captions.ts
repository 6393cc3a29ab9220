/**
 * NAME     captions: the line along the bottom of the screen
 * PURPOSE  what will not be heard can be read; what is heard never trails behind the voice in writing
 * SCOPE    setCaption, placeBottomStack
 */
import { make } from "#page/lib/make.ts";
import { workArea } from "../coordinates.ts";
import { page, sceneRoot } from "../page-state.ts";

/** Above the system's own bar. */
const MARGIN = 24;
const SELECTOR = ".moxel-overlay-narrate";

export function setCaption(text: string, sceneId: number, isHeard: boolean): void {
  const line = text.trim();
  if (!line || sceneId !== page.activeSceneId) return;
  const root = sceneRoot();
  const shown = root.querySelector<HTMLElement>(SELECTOR);
  if (isHeard) return shown?.remove();
  const caption = shown ?? make(document, "div", { class: "moxel-overlay-narrate is-subtitle" });
  caption.textContent = line;
  if (!shown) root.append(caption);
  placeBottomStack();
}

/** It keeps its place in the style sheet, except where the Dock or a taskbar would cover it. */
export function placeBottomStack(): void {
  const caption = sceneRoot().querySelector<HTMLElement>(SELECTOR);
  if (!caption) return;
  caption.style.bottom = "";
  const height = window.innerHeight;
  const inset = height - workArea().bottom;
  const own = height - (caption.offsetTop + caption.offsetHeight);
  if (inset > 0 && own < inset + MARGIN) caption.style.bottom = `${inset + MARGIN}px`;
}
