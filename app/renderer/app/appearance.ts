/**
 * NAME     appearance: Moxel's colour in the main window
 * PURPOSE  the window's marks and his picture follow the colour he wears
 * SCOPE    startAppearance, showSkin
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { pageState } from "./page-state.ts";

const SKINS: readonly MoxelSkin[] = ["turquoise", "coral", "yellow", "purple", "white"];

export async function startAppearance(): Promise<void> {
  const settings: unknown = await window.ov.settingsGet();
  const worn =
    typeof settings === "object" && settings !== null && "moxelSkin" in settings
      ? settings.moxelSkin
      : null;
  const skin = SKINS.find((it) => it === worn);
  if (skin) showSkin(skin);
}

export function showSkin(skin: MoxelSkin): void {
  pageState.skin = skin;
  document.documentElement.dataset["skin"] = skin;
  for (const picture of document.querySelectorAll<HTMLImageElement>("img[data-moxel]")) {
    picture.src = `look/moxel/${skin}.svg`;
  }
}
