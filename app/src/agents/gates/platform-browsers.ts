/**
 * NAME     platform-browsers: recognises web browsers and holds the running platform's app column
 * PURPOSE  Every gate gets the same result, from any name or id that accessibility reports.
 * SCOPE    Exports isBrowser, platformBrowser and the platform lookups. Start-up calls usePlatformApps.
 * NOTES    macOS has no column of its own and registers nothing.
 */
import { browserWindowId } from "#main/shared/browser-window.ts";
import { toText } from "#main/shared/values.ts";
import { APPS } from "./open-target/apps.ts";
import type { AppName } from "./open-target/apps.ts";

/** An app of the table on a platform that has its own column of it. */
export interface PlatformApp {
  readonly name: string;
  /** Its names in the platform's start menu. */
  readonly start: readonly string[];
  readonly ids: readonly string[];
  /** Additional spoken names. */
  readonly said: readonly string[];
  /** True for the entry that stands for the user's default browser. */
  readonly defaultBrowser?: boolean;
}

/** Keyed by table name. Null or missing when the platform has no such app. */
export type PlatformColumn = Readonly<Partial<Record<AppName, PlatformApp | null>>>;

export interface PlatformApps {
  appTable(): PlatformColumn | null;
  browserIds(): readonly string[] | null;
  /** Returns the page shown in the system Settings app: "" when it is unnamed, null for another app. */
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

/** Normalises an app's name or id for table lookup. */
export const lowerKey = (value: unknown): string => toText(value).trim().toLowerCase();

/** As `lowerKey`. A browser's window counts as the browser, whichever profile it shows. */
export const appKey = (nameOrId: unknown): string => browserWindowId(lowerKey(nameOrId));

/** True when the platform lists this id as a browser. Always false on macOS. */
export function platformBrowser(id: unknown): boolean {
  const key = appKey(id);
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

/** Browsers outside the table, and other release channels of those in it. */
const WEB_BUNDLE_RE =
  /^(?:com\.apple\.safaritechnologypreview|com\.google\.chrome\..+|org\.chromium\.chromium|org\.mozilla\.(?:firefox.*|nightly)|com\.microsoft\.edgemac\..+|com\.brave\.browser\..+|company\.thebrowser\.dia|com\.operasoftware\..+|com\.vivaldi\.vivaldi|com\.duckduckgo\.macos\.browser|com\.kagi\.kagimacos|app\.zen-browser\.zen|(?:chrome|firefox|msedge|brave|opera|vivaldi|arc|iexplore|chromium)\.exe|(?:msedge|chrome|firefox|brave)(?:!.*)?|microsoft\.microsoftedge.*)$/u;
const WEB_APP_RE = /^(?:chromium|opera|vivaldi|duckduckgo|orion|zen|your default browser)$/u;

const TABLE_BROWSERS: ReadonlySet<string> = new Set(
  APPS.filter(({ browser }) => browser)
    .flatMap(({ names, ids, said }) => [...names, ...ids, ...said])
    .map(lowerKey),
);

/** Accepts an app's id or name, in any letter case. */
export function isBrowser(nameOrId: unknown): boolean {
  const key = appKey(nameOrId);
  return (
    TABLE_BROWSERS.has(key) ||
    WEB_BUNDLE_RE.test(key) ||
    WEB_APP_RE.test(key) ||
    platformBrowser(key)
  );
}
