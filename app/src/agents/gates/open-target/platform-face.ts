/**
 * NAME     platform-face: the app table as it applies on a platform with its own column
 * PURPOSE  On Windows "Pages" maps to Word, "Finder" to File Explorer, and iMovie to nothing.
 * SCOPE    Exports buildFace and face. macOS uses the table directly and has no face.
 */
import { toText } from "#main/shared/values.ts";
import { wordsRe } from "../patterns.ts";
import { lowerKey, platformColumn } from "../platform-browsers.ts";
import type { PlatformApp, PlatformColumn } from "../platform-browsers.ts";
import { APPS } from "./apps.ts";
import type { AppName, KnownApp } from "./apps.ts";

export interface FaceEntry {
  readonly name: string;
  /** the table's name for the app it stands for */
  readonly canon: string;
  readonly browser: boolean;
  readonly defaultBrowser: boolean;
  readonly ids: readonly string[];
  readonly said: readonly string[];
  readonly start: readonly string[];
}

export interface PlatformFace {
  readonly byCanon: ReadonlyMap<string, FaceEntry | null>;
  readonly bySaid: ReadonlyMap<string, KnownApp>;
  /** finds any spoken word, longer ones first */
  readonly saidRe: RegExp;
  /** Keyed by name, id or word. Null for a table app that this platform lacks. */
  readonly lookup: ReadonlyMap<string, FaceEntry | null>;
  readonly defaultBrowser: string | null;
}

const lowerList = (list: unknown): string[] =>
  Array.isArray(list) ? list.map(lowerKey).filter(Boolean) : [];

export function buildFace(column: PlatformColumn): PlatformFace {
  const entries = new Map<PlatformApp, FaceEntry>();
  const byCanon = new Map<string, FaceEntry | null>();
  const rowOf = (name: AppName): PlatformApp | null => {
    const row = Object.hasOwn(column, name) ? column[name] : null;
    return typeof row === "object" && row !== null && toText(row.name) !== "" ? row : null;
  };
  for (const app of APPS) {
    const row = rowOf(app.name);
    if (!row) {
      byCanon.set(app.name, null);
      continue;
    }
    const entry = entries.get(row) ?? {
      name: row.name,
      canon: APPS.find(({ name }) => name === row.name && rowOf(name) === row)?.name ?? app.name,
      browser: app.browser || row.defaultBrowser === true,
      defaultBrowser: row.defaultBrowser === true,
      ids: lowerList(row.ids),
      said: lowerList(row.said),
      start: lowerList(row.start),
    };
    entries.set(row, entry);
    byCanon.set(app.name, entry);
  }

  const lookup = new Map<string, FaceEntry | null>();
  const claim = (key: string, entry: FaceEntry | null): void => {
    if (key !== "" && !lookup.has(key)) lookup.set(key, entry);
  };
  for (const entry of entries.values()) {
    for (const key of [...entry.ids, lowerKey(entry.name), ...entry.start]) claim(key, entry);
  }
  for (const app of APPS) {
    const entry = byCanon.get(app.name) ?? null;
    // The browser that the default browser replaces has no key of its own.
    if (entry?.defaultBrowser) continue;
    claim(lowerKey(app.name), entry);
    claim(lowerKey(app.bundle), entry);
  }

  const bySaid = new Map<string, KnownApp>();
  const sayable = (word: string, app: KnownApp | undefined, entry: FaceEntry): void => {
    if (!app || bySaid.has(word)) return;
    bySaid.set(word, app);
    claim(word, entry);
  };
  for (const app of APPS) {
    const entry = byCanon.get(app.name);
    if (entry && !entry.defaultBrowser) for (const word of app.said) sayable(word, app, entry);
  }
  for (const entry of entries.values()) {
    const app = APPS.find(({ name }) => name === entry.canon);
    for (const word of entry.said) sayable(word, app, entry);
  }
  return {
    byCanon,
    bySaid,
    saidRe: wordsRe([...bySaid.keys()]),
    lookup,
    defaultBrowser: [...entries.values()].find((entry) => entry.defaultBrowser)?.name ?? null,
  };
}

let made: { column: PlatformColumn; face: PlatformFace } | null = null;

/** Returns the running platform's face, cached per column; null on macOS. */
export function face(): PlatformFace | null {
  const column = platformColumn();
  if (!column) return null;
  if (made?.column !== column) made = { column, face: buildFace(column) };
  return made.face;
}
