/**
 * NAME     appearance: Moxel's colour in the main window
 * PURPOSE  the window's marks and his picture follow the colour he wears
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
