/**
 * NAME     pages: shows one page of Settings and refreshes its content
 * PURPOSE  The sidebar changes the page by click, by arrow keys and by typing a page's name.
 * SCOPE    bindTabs, showSettingsPage, showOpeningPage, refreshShownPage
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { accountView, refreshAccount } from "../account/page.ts";
import { clearRefusal } from "../account/sign-in.ts";
import { byId } from "../elements.ts";
import { refreshKnowledgePage } from "../knowledge/index.ts";
import { renderNotes } from "../notes/render.ts";
import { pageState } from "../page-state.ts";
import { refreshProjects } from "../projects/index.ts";
import { refreshConnectors } from "../settings-pages/calendar-row.ts";
import { refreshLoginItem } from "../settings-pages/general.ts";
import { refreshKeptRow } from "../settings-pages/kept-row.ts";
import { refreshTrainingStatus } from "../settings-pages/fine-tuning.ts";
import { refreshNotetaker, refreshStt } from "../settings-pages/notetaker.ts";
import { refreshPermissions } from "../settings-pages/permissions.ts";
import { renderShortcuts } from "../settings-pages/shortcuts.ts";
import { refreshVideoPage } from "../settings-pages/video.ts";
import { moveNotchDemo } from "../settings-pages/voice-settings.ts";
import { showLatestQuestion } from "../talk-page.ts";
import { teamWorldShow } from "../team-moxel/team-page.ts";
import { videoEditsShow } from "../team-moxel/video-edits/index.ts";
import { createListKeys } from "./type-ahead.ts";

const log = createLog("settings");

/** What a page shows that can change outside it. */
const REFRESHERS = new Map<string | null, () => void | Promise<void>>([
  ["ask", showLatestQuestion],
  ["notes", renderNotes],
  ["edits", () => videoEditsShow(true)],
  ["profile", refreshKeptRow],
  ["general", refreshLoginItem],
  ["shortcuts", renderShortcuts],
  ["permissions", refreshPermissions],
  ["voice", refreshStt],
  ["video", refreshVideoPage],
  ["notetaker", refreshNotetaker],
  ["knowledge", refreshKnowledgePage],
  ["projects", refreshProjects],
  ["connectors", refreshConnectors],
  ["providers", refreshTrainingStatus],
]);

let settingsPage: string | null = null;

const visibleTabs = () => [
  ...byId("set-tabs").querySelectorAll<HTMLElement>('[role="tab"]:not([hidden])'),
];
const pageOf = (tab: HTMLElement) => tab.dataset["page"] ?? "";
const storage = () => attempt(() => window.sessionStorage);

export function bindTabs(): void {
  const tabFor = createListKeys(SettingsNav.tabStep);
  byId("set-tabs").addEventListener("click", ({ target }) => {
    const tab = visibleTabs().find((it) => it === target);
    if (tab) showSettingsPage(pageOf(tab));
  });
  byId("set-tabs").addEventListener("keydown", (event) => {
    const tab = tabFor(event, visibleTabs());
    if (tab) showSettingsPage(pageOf(tab), { focusTab: true });
  });
}

/** Shows the requested page, else the one last viewed, else General. */
export function showOpeningPage(requested: string | null = null): void {
  const remembered = SettingsNav.readLastPage(storage()) ?? settingsPage;
  const available = visibleTabs().map(pageOf);
  showSettingsPage(SettingsNav.openingPage({ requested, remembered, available }));
}

export function showSettingsPage(wanted: string, { focusTab = false } = {}): void {
  const sections = [...byId("set-body").querySelectorAll<HTMLElement>('[role="tabpanel"]')];
  const page = SettingsNav.selectPage(visibleTabs(), sections, wanted);
  if (!page) return;
  const hasChanged = page !== settingsPage;
  settingsPage = page;
  moveWhatIsSeen();
  document.title = SettingsNav.windowTitle(page);
  if (hasChanged) turnTo(page);
  if (focusTab) byId(`tab-${page}`).focus();
}

function turnTo(page: string): void {
  byId("set-body").parentElement?.setAttribute("data-shown", page);
  byId("set-title").textContent =
    byId(`page-${page}`).dataset["title"] ?? SettingsNav.pageTitle(page);
  SettingsNav.writeLastPage(storage(), page);
  byId("set-body").scrollTop = 0;
  if (page !== "profile") clearRefusal();
  if (page === "usage") accountView.revealUsage = true;
  if (page === "usage" || page === "profile") void refreshAccount();
  void refreshShownPage();
  byId(`tab-${page}`).scrollIntoView({ block: "nearest" });
}

/** At the lower edge of these pages is the question box, or the button that makes the film of a storyboard. */
const KEEPS_ROOM: ReadonlySet<string | null> = new Set(["ask", "edits"]);

/**
 * Team Moxel's office, the notch's picture and the speaking wave move only while they are on screen, and Moxel's cards
 * keep off the window's lower edge only where it is needed.
 */
export function moveWhatIsSeen(): void {
  const { windowOpen } = pageState;
  byId("settings").classList.toggle("is-closed", !windowOpen);
  teamWorldShow(windowOpen && settingsPage === "team");
  moveNotchDemo(windowOpen);
  window.ov.askBoxShown(windowOpen && KEEPS_ROOM.has(settingsPage));
}

export async function refreshShownPage(): Promise<void> {
  try {
    await REFRESHERS.get(settingsPage)?.();
  } catch (error) {
    log.warn(`${settingsPage} was not refreshed:`, error);
  }
}
