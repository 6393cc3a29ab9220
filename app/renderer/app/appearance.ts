/**
 * NAME     appearance: the parts of the window's frame that follow the settings
 * PURPOSE  The accent, Moxel's picture, the sidebar's footer and the user's photo always match what is stored.
 * SCOPE    adoptSettings, paintSkin, paintFooter
 */
import type { MoxelSkin, PageSettings } from "#bridge/types/settings.ts";
import { make } from "#page/lib/dom/make.ts";
import { moxelResolveSkin } from "#page/lib/moxel/character/index.ts";
import { Moxel3DStills } from "#page/lib/moxel3d-stills/index.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { byId, glyph } from "./elements.ts";
import { pageState } from "./page-state.ts";

/**
 * Takes the answer of a read or a save as the page's settings. Throws if it holds none. Placeholders never replace what
 * was read of the same account.
 */
export function adoptSettings(settings: PageSettings): void {
  if (!("provider" in settings)) throw new Error("the answer holds no settings");
  const held = pageState.settings;
  const isPlaceholder = settings._unreadable && held && !held._unreadable;
  if (isPlaceholder && held.accountEpoch === settings.accountEpoch) return;
  pageState.settings = settings;
  paintSkin(settings.moxelSkin);
  byId("moxel-look-flat").hidden = Moxel3DStills.can3d();
  paintFooter();
}

export function paintFooter(): void {
  const { settings, auth } = pageState;
  // Until the first answer about the account, nobody knows that the user is not signed in.
  const name = auth ? SettingsNav.footerName(settings, auth) : SettingsNav.profileName(settings);
  byId("set-foot-name").textContent = name;
  byId("set-account-foot").setAttribute("aria-label", SettingsNav.footerLabel(name));
  for (const tile of document.querySelectorAll<HTMLElement>(".set-account .ot-avatar"))
    paintAvatar(tile, SettingsNav.initials(name));
  renderAvatar();
}

/** Shows the photo in its row on the Account page. */
function renderAvatar(): void {
  const { account = {}, userName = "" } = pageState.settings ?? {};
  paintAvatar(byId("pf-photo"), SettingsNav.profileInitials(account, userName));
  byId("pf-photo-remove").toggleAttribute("disabled", !account.avatar);
}

function paintAvatar(tile: HTMLElement, initials: string): void {
  const photo = pageState.settings?.account.avatar;
  const shown = photo?.startsWith("data:image/")
    ? make(document, "img", { src: photo, alt: "" })
    : null;
  // The letters are drawn by the style sheet, so that the account button's text is the name alone.
  tile.dataset["initials"] = shown ? "" : initials;
  tile.replaceChildren(shown ?? (initials ? "" : glyph("person", 16)));
}

/** Shows Moxel and the window's accent in this colour, and marks its swatch in every colour picker. */
export function paintSkin(skin: MoxelSkin): void {
  pageState.skin = skin;
  dressWindow(skin);
  for (const swatch of document.querySelectorAll<HTMLElement>('[role="radio"][data-skin]')) {
    const isChosen = swatch.dataset["skin"] === skin;
    swatch.setAttribute("aria-checked", String(isChosen));
    swatch.tabIndex = isChosen ? 0 : -1;
  }
}

/** A picture that names a colour keeps it: the team's, in the colour pickers. */
function dressWindow(skin: MoxelSkin): void {
  document.documentElement.dataset["skin"] = skin;
  const look = pageState.settings?.moxelLook;
  for (const picture of document.querySelectorAll<HTMLImageElement>("img[data-moxel]")) {
    Moxel3DStills.paint(picture, moxelResolveSkin(picture.dataset["moxel"] || skin), look);
  }
}
