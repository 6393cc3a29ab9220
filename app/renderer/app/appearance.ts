/**
 * NAME     appearance: Moxel's colour in the main window
 * PURPOSE  The window's accent and Moxel's picture follow the selected skin.
 * SCOPE    showSkin
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { pageState } from "./page-state.ts";

export function showSkin(skin: MoxelSkin): void {
  pageState.skin = skin;
  document.documentElement.dataset["skin"] = skin;
  for (const picture of document.querySelectorAll<HTMLImageElement>("img[data-moxel]")) {
    picture.src = `look/moxel/${skin}.svg`;
  }
}
