/**
 * NAME     platform-browsers: is an app a web browser?
 * PURPOSE  one answer for every gate, by whatever name or id the screen reader gives
 * SCOPE    isBrowser, platformBrowser; usePlatformApps, with which the app hands over its platform's own table at start;
 *          what else the gates ask of that platform's apps
 * NOTES    the Mac has no table of its own: nothing is handed over there
 */
import { toText } from "#main/shared/values.ts";
import { APPS } from "./open-target/apps.ts";
import type { AppName } from "./open-target/apps.ts";

/** An app of the table on a platform that has its own column of it. */
export interface PlatformApp {
  readonly name: string;
  /** the names the platform's start list shows for it */
  readonly start: readonly string[];
  readonly ids: readonly string[];
  /** further words people say for it */
  readonly said: readonly string[];
  /** stands for whichever browser the user made the default */
  readonly defaultBrowser?: boolean;
}

/** By the app table's names; null or missing where the platform has no such app. */
export type PlatformColumn = Readonly<Partial<Record<AppName, PlatformApp | null>>>;

export interface PlatformApps {
  appTable(): PlatformColumn | null;
  browserIds(): readonly string[] | null;
  /** the page that the system's Settings shows; "" for one without a name, null for another app */
  settingsPageOf?(app: string, windowTitle: string): string | null;
}

let platform: PlatformApps | null = null;

export function usePlatformApps(apps: PlatformApps | null): void {
  platform = apps;
}

export function platformColumn(): PlatformColumn | null {
  try {
    return platform?.appTable() ?? null;
  } catch {
    return null;
  }
}

export function platformSettingsPage(app: string, windowTitle: string): string | null {
  try {
    return platform?.settingsPageOf?.(app, windowTitle) ?? null;
  } catch {
    return null;
  }
}

let listed: { list: readonly string[]; ids: ReadonlySet<string> } | null = null;

/** An app's name or id as the tables hold it. */
export const lowerKey = (value: unknown): string => toText(value).trim().toLowerCase();

/** Does the platform's own reader call this id a browser? Never on the Mac. */
export function platformBrowser(id: unknown): boolean {
  const key = lowerKey(id);
  const ids = browserIds();
  if (key === "" || !ids) return false;
  const bang = key.indexOf("!");
  return ids.has(key) || (bang > 0 && ids.has(key.slice(0, bang)));
}

function browserIds(): ReadonlySet<string> | null {
  try {
    const list = platform?.browserIds();
    if (!list || list.length === 0) return null;
    if (listed?.list !== list) listed = { list, ids: new Set(list.map(lowerKey)) };
    return listed.ids;
  } catch {
    return null;
  }
}

/** Browsers beside the table's own, and the other release channels of those. */
const WEB_BUNDLE_RE =
  /^(?:com\.apple\.safaritechnologypreview|com\.google\.chrome\..+|org\.chromium\.chromium|org\.mozilla\.(?:firefox.*|nightly)|com\.microsoft\.edgemac\..+|com\.brave\.browser\..+|company\.thebrowser\.dia|com\.operasoftware\..+|com\.vivaldi\.vivaldi|com\.duckduckgo\.macos\.browser|com\.kagi\.kagimacos|app\.zen-browser\.zen|(?:chrome|firefox|msedge|brave|opera|vivaldi|arc|iexplore|chromium)\.exe|(?:msedge|chrome|firefox|brave)(?:!.*)?|microsoft\.microsoftedge.*)$/u;
const WEB_APP_RE = /^(?:chromium|opera|vivaldi|duckduckgo|orion|zen|your default browser)$/u;

const TABLE_BROWSERS: ReadonlySet<string> = new Set(
  APPS.filter(({ browser }) => browser)
    .flatMap(({ names, ids, said }) => [...names, ...ids, ...said])
    .map(lowerKey),
);

/** An app's id, or its name, in any case. */
export function isBrowser(nameOrId: unknown): boolean {
  const key = lowerKey(nameOrId);
  return (
    TABLE_BROWSERS.has(key) ||
    WEB_BUNDLE_RE.test(key) ||
    WEB_APP_RE.test(key) ||
    platformBrowser(key)
  );
}
