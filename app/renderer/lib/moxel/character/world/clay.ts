/**
 * NAME     clay: keeps the mounted pieces of Moxel in the current skin's colours
 * PURPOSE  The host recolours the drawing in place, and the thumbs on a game pad must follow.
 * SCOPE    Exports currentSkin, clayPalette and watchClay.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { type ClayPalette, MOXEL_SKIN_DEFAULT, moxelSkinPalette } from "../skins.ts";

export interface SkinOptions {
  skin?: string | (() => string) | undefined;
}

export interface ClayPart {
  node: Element;
  slot: keyof ClayPalette;
}

export function currentSkin({ skin }: SkinOptions = {}): string {
  const read = () =>
    typeof skin === "function"
      ? skin()
      : (skin ?? new URLSearchParams(location.search).get("moxelSkin"));
  return attempt(read) || MOXEL_SKIN_DEFAULT;
}

export function clayPalette(options: SkinOptions = {}): ClayPalette {
  return moxelSkinPalette(currentSkin(options));
}

/** Repaints the parts whenever the drawing's gradients change. Returns a function that stops. */
export function watchClay(drawing: Element, parts: ClayPart[], options: SkinOptions): () => void {
  const observer = new MutationObserver(() => repaintClay(parts, clayPalette(options)));
  observer.observe(drawing, { subtree: true, attributeFilter: ["stop-color"] });
  return () => observer.disconnect();
}

function repaintClay(parts: ClayPart[], palette: ClayPalette): void {
  for (const { node, slot } of parts) {
    const stops = palette[slot];
    if (typeof stops === "string") continue;
    for (const rect of node.querySelectorAll("rect")) rect.setAttribute("fill", stops[0]);
  }
}
