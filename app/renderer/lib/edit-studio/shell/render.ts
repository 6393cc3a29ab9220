/**
 * NAME     render: the Studio's screens
 */
import { exportSheet } from "../export-sheet.ts";
import { inspector } from "../inspector/index.ts";
import { sidebar } from "../sidebar.ts";
import type { StudioState } from "../studio-state.ts";
import { timeline } from "../timeline/index.ts";
import { toolbar } from "../toolbar.ts";
import type { EditorModel } from "../view/index.ts";
import { viewer } from "../viewer/index.ts";
import type { Player } from "../viewer/player.ts";
import { button, el } from "./elements.ts";
import type { StudioPage } from "./page-state.ts";

export function drawEditor(page: StudioPage, player: Player, model: EditorModel): HTMLElement {
  const regions = [
    toolbar(page, model),
    sidebar(page, model),
    viewer(page, player, model),
    inspector(page, model),
  ];
  const tracks = timeline(page, model);
  for (const region of [...regions, tracks]) region.inert = model.sheet !== null;
  const sheet = model.sheet ? [exportSheet(page, model.sheet)] : [];

  // A long edit's timeline takes long to lay out, so it stays where it is for as long as nothing on it changes.
  const screen = tracks.parentElement ?? el("div", { class: "ws" }, tracks);
  for (const old of screen.querySelectorAll(":scope > *")) if (old !== tracks) old.remove();
  tracks.before(...regions);
  tracks.after(...sheet);
  return screen;
}

export function closedScreen(page: StudioPage): HTMLElement {
  return el(
    "section",
    { class: "ws-screen" },
    el("p", {}, "This edit is closed. Ask Moxel again to change it."),
    closeButton(page, "closed.close"),
  );
}

const closeButton = (page: StudioPage, key: string) =>
  button({ key, label: "Close" }, () => page.send(page.studio.cancel()));

const UNREAD: ReadonlyMap<string, readonly [title: string, line: string]> = new Map([
  ["unavailable", ["This edit can’t be read just now", "Check your connection, then try again."]],
  ["not-kept", ["This edit is no longer on this computer", "Ask Moxel to make it again."]],
]);
const OTHER_UNREAD = [
  "This edit can’t be shown",
  "Try again, or ask Moxel to make it again.",
] as const;

/** Why a made edit isn't shown. */
export const unreadLines = (st: StudioState | null) =>
  UNREAD.get(st?.editWhy ?? "") ?? OTHER_UNREAD;

/** A made edit never shows a plan's controls. */
export function unreadScreen(page: StudioPage, refresh: () => Promise<void>): HTMLElement {
  const [title, line] = unreadLines(page.state.st);
  const retry = button(
    { key: "unread.retry", label: "Try Again", class: "ot-btn is-primary" },
    () => {
      retry.textContent = "Trying…";
      retry.setAttribute("aria-disabled", "true");
      void refresh().then(() => page.render());
    },
  );
  page.state.flash = "";
  return el(
    "section",
    { class: "ws-screen", role: "group", "aria-label": title },
    el("h1", {}, title),
    el("p", {}, line),
    el("div", {}, retry, closeButton(page, "unread.close")),
  );
}
