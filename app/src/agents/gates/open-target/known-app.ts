/**
 * NAME     known-app: looks up an app in the table by name, id or spoken word
 * PURPOSE  "com.microsoft.Word", "word" and "Microsoft Word" are the same app to every gate.
 * SCOPE    Exports knownApp, appIds and sameApp, and the platform-aware canonApp, shownApp, show and browserCanon.
 */
import { appKey, isBrowser, lowerKey } from "../platform-browsers.ts";
import { APPS, LOCALIZED_NAMES } from "./apps.ts";
import type { KnownApp } from "./apps.ts";
import { face } from "./platform-face.ts";

const firstClaim = (keysOf: (app: KnownApp) => readonly string[]): ReadonlyMap<string, KnownApp> =>
  new Map(APPS.toReversed().flatMap((app) => keysOf(app).map((key) => [lowerKey(key), app])));

const BY_NAME = firstClaim(({ names }) => names);
const BY_ID = firstClaim(({ ids }) => ids);
export const BY_SAID = firstClaim(({ said }) => said);

export function knownApp(nameOrId: unknown): KnownApp | null {
  const key = lowerKey(nameOrId).replace(/\s+/gu, " ");
  return BY_NAME.get(key) ?? BY_ID.get(key) ?? BY_SAID.get(key) ?? null;
}

/** Every id to try for an app, the given one first. */
export function appIds(nameOrBundle: unknown): string[] {
  const key = lowerKey(nameOrBundle);
  if (key === "") return [];
  const app = knownApp(key);
  if (!app) return [String(nameOrBundle).trim()];
  const given = app.ids.find((id) => lowerKey(id) === key);
  return given === undefined ? [...app.ids] : [given, ...app.ids.filter((id) => id !== given)];
}

/** Is the app in front (an id or a name) the one a run works in? */
export function sameApp(front: unknown, name: unknown): boolean {
  const here = appKey(front);
  const wanted = appKey(name);
  if (here === "" || wanted === "") return false;
  const shown = face();
  const a = shown ? shown.lookup.get(here) : knownApp(here);
  const b = shown ? shown.lookup.get(wanted) : knownApp(wanted);
  if (a && b) return a === b || ("defaultBrowser" in b && b.defaultBrowser && a.browser);
  return here === wanted || here.endsWith(`.${wanted.replace(/\s+/gu, "")}`);
}

/** The table's entry for a name or id as this platform uses it: "Word" on Windows, "Microsoft Word" on the Mac. */
export function canonApp(nameOrId: unknown): KnownApp | null {
  const entry = face()?.lookup.get(appKey(nameOrId));
  return knownApp(entry ? entry.canon : nameOrId);
}

export const BY_LOCALIZED = firstClaim(({ name }) => LOCALIZED_NAMES[name]?.split(", ") ?? []);

/** Like `canonApp`, for a name that the system shows: "Kalender" is Calendar on a German Mac. */
export function canonShown(name: unknown): KnownApp | null {
  const localized = BY_LOCALIZED.get(lowerKey(name));
  return canonApp(name) ?? (localized && shownApp(localized.name) ? localized : null);
}

/** What this platform calls an app of the table; null when it has no such app. */
function shownApp(canon: string): string | null {
  const entry = face()?.byCanon.get(canon);
  return entry === undefined ? canon : (entry?.name ?? null);
}

/** Returns an app's display name. An app that the platform lacks keeps its table name and later fails to open. */
export const show = (canon: string): string => shownApp(canon) ?? canon;

/** Is it a browser, by the table or by the platform's own ids? */
export function browserCanon(nameOrId: unknown): boolean {
  return canonApp(nameOrId)?.browser === true || isBrowser(nameOrId);
}

/** The id by which this platform brings an app of the table to the front. */
export function platformAppId(app: KnownApp): string {
  return face()?.byCanon.get(app.name)?.ids[0] ?? app.bundle;
}
