/**
 * NAME     pages: which page the Settings window shows and remembers
 * PURPOSE  Also holds the small rules of the drawer, the build's kind, the skin and the knowledge folder's line.
 * SCOPE    No state. Only writeLastPage and selectPage write, to what they are handed.
 * NOTES    A tab and its section carry the page's key in `data-page`.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { attempt } from "../../common/attempt.ts";

export const PAGE_TITLES: ReadonlyMap<string, string> = new Map([
  ["ask", "Ask Moxel"],
  ["notes", "Notes"],
  ["team", "Team Moxel"],
  ["edits", "Video edits"],
  ["profile", "Account"],
  ["usage", "Usage & plan"],
  ["moxel", "Moxel"],
  ["general", "General"],
  ["shortcuts", "Shortcuts"],
  ["permissions", "Permissions"],
  ["voice", "Voice"],
  ["agent", "Agent"],
  ["video", "Video editing"],
  ["notetaker", "Notetaker"],
  ["knowledge", "Knowledge"],
  ["projects", "Projects"],
  ["connectors", "Connectors"],
  ["providers", "Developer"],
]);
export const DEFAULT_PAGE = "general";
export const LAST_PAGE_KEY = "ottervale.settings.lastPage";
/** The pages that an open request from the main process may name. */
export const LANDING_PAGES: readonly string[] = Object.freeze([
  "usage",
  "profile",
  "agent",
  "video",
]);

export const SKINS: readonly MoxelSkin[] = Object.freeze([
  "turquoise",
  "coral",
  "yellow",
  "purple",
  "white",
]);
/** Each skin's colour for marks on paper, as `--mark` in look/tokens.css. */
export const SKIN_MARK: Readonly<Record<MoxelSkin, string>> = Object.freeze({
  turquoise: "#009185",
  coral: "#d95742",
  yellow: "#9c7e00",
  purple: "#8e72c9",
  white: "#81817f",
});

/** In the settings-only posture the drawer is the window, so asking for it again never closes it. */
export function sideAction(
  current: string | null | undefined,
  name: string,
  { toggle = true, settingsOnly = false } = {},
): "open" | "swap" | "close" | "stay" {
  if (!current) return "open";
  if (current !== name) return "swap";
  return toggle && !settingsOnly ? "close" : "stay";
}

export function pageTitle(page: string, label = ""): string {
  return PAGE_TITLES.get(page) ?? label;
}

export function windowTitle(page: string | null | undefined, name = ""): string {
  return (page && pageTitle(page, name)) || "Ottervale";
}

export function openingPage(choice: {
  requested?: string | null;
  remembered?: string | null;
  available?: readonly string[];
}): string {
  const { requested, remembered, available = [] } = choice;
  const wanted = [requested, remembered, DEFAULT_PAGE].find(
    (page) => page && available.includes(page),
  );
  return wanted ?? available[0] ?? DEFAULT_PAGE;
}

export function settingsLanding(request?: { page?: unknown } | null): string | null {
  return LANDING_PAGES.find((page) => page === request?.page) ?? null;
}

export function readLastPage(storage: Pick<Storage, "getItem"> | null | undefined): string | null {
  return attempt(() => storage?.getItem(LAST_PAGE_KEY)) ?? null;
}

export function writeLastPage(
  storage: Pick<Storage, "setItem"> | null | undefined,
  page: string,
): boolean {
  if (!storage || !PAGE_TITLES.has(page)) return false;
  const written = attempt(() => {
    storage.setItem(LAST_PAGE_KEY, page);
    return true;
  });
  return written ?? false;
}

/** Returns the key of the page that is really shown. The selected tab gets the class `active`. */
export function selectPage(
  tabs: readonly HTMLElement[],
  pages: readonly HTMLElement[],
  page: string,
): string | null {
  const tabOf = (key: string) => tabs.find((tab) => tab.dataset["page"] === key);
  const picked = tabOf(page) ?? tabOf(DEFAULT_PAGE) ?? tabs[0];
  if (!picked) return null;
  for (const tab of tabs) {
    tab.setAttribute("aria-selected", String(tab === picked));
    tab.tabIndex = tab === picked ? 0 : -1;
    tab.classList.toggle("active", tab === picked);
  }
  const key = picked.dataset["page"];
  for (const section of pages) section.hidden = section.dataset["page"] !== key;
  return key ?? null;
}

export function packagedFrom(
  info: { packaged?: unknown } | null | undefined,
  address: string,
): boolean {
  return typeof info?.packaged === "boolean" ? info.packaged : isPackagedDoc(address);
}

/** An installed app serves its pages from its archive. */
export function isPackagedDoc(address: string): boolean {
  return /[\\/]app\.asar[\\/]/.test(address);
}

export function validSkin(skin: unknown): MoxelSkin {
  return SKINS.find((known) => known === skin) ?? "turquoise";
}

export function skinMark(skin: unknown): string {
  return SKIN_MARK[validSkin(skin)];
}

export function folderLabel(folder: string | null | undefined): { text: string; tooltip: string } {
  if (!folder) return { text: "No folder chosen", tooltip: "" };
  return { text: folder.split(/[\\/]/).findLast(Boolean) ?? folder, tooltip: folder };
}
