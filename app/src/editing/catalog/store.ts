/**
 * NAME     store: keeps editor catalogs on disk, one file for each build of an editor
 * SCOPE    createCatalogStore. Beside a catalog stands what the live menus of that build said. The template
 *          keys that were proven to work stand in one file for all builds.
 * NOTES    Proven keys were earned by the user's own projects, so a file of them that can't be read is
 *          moved aside and never written over.
 */
import { mkdirSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import { attempt, errorCode } from "#main/shared/errors.ts";
import { namesIn, writeFileAtomicSync } from "#main/shared/files.ts";
import { isRecord, parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { MenuOverlay } from "./final-cut/menu-overlay.ts";
import { plain } from "./record/plain-text.ts";
import { KEY_RE, VALUE_STATES } from "./record/template-forms.ts";
import { CATALOG_V, type ControlState, type EditorCatalog } from "./record/types.ts";

export const VERIFIED_FILE = "verified-template-keys.json";
const VERIFIED_V = 1;
const MAX_BYTES = 64 * 1024 * 1024;
const MAX_OVERLAY_BYTES = 4 * 1024 * 1024;
const MAX_VERIFIED_BYTES = 4 * 1024 * 1024;
const MAX_VERIFIED_TEMPLATES = 2000;
const MAX_KEYS = 400;

/** By the SHA-256 of the template's file. */
export type ProvenKeys = ReadonlyMap<string, ProvenTemplate>;
export interface ProvenTemplate {
  uid: string | null;
  keys: Record<string, ProvenKey>;
}
export interface ProvenKey {
  state: ControlState;
  /** The day. */
  at: string;
}
export interface Verification {
  sha256: string;
  uid?: string | null;
  keys: readonly string[];
  state: ControlState;
  at: string;
}

export interface CatalogStore {
  load(bundle: string, build: string | null): EditorCatalog | null;
  /** Drops the catalogs of the same editor's other builds. */
  save(catalog: EditorCatalog): void;
  /** As it was stored: `applyMenuOverlay` checks it. */
  loadOverlay(bundle: string, build: string | null): UnknownRecord | null;
  saveOverlay(overlay: MenuOverlay): void;
  loadVerified(): ProvenKeys;
  /** Throws for a record that is out of form. Returns how many keys of that file are proven. */
  markVerified(record: Verification): { ok: true; keys: number };
}

export function createCatalogStore({ dir, now }: { dir: string; now: () => number }): CatalogStore {
  if (!isAbsolute(dir)) throw new Error("the catalog store needs an absolute folder");
  const verifiedFile = join(dir, VERIFIED_FILE);
  return {
    load(bundle, build) {
      const kept = read(fileNameOf(bundle, build), MAX_BYTES);
      return isCatalog(kept) && kept.bundle === bundle && kept.app?.build === build ? kept : null;
    },
    save(catalog) {
      const [bundle, build] = [catalog.bundle, catalog.app?.build ?? null];
      const name = fileNameOf(bundle, build);
      if (!name) throw new Error("a catalog needs a bundle id and a build");
      write(name, catalog, MAX_BYTES);
      const spared = [name, fileNameOf(bundle, build, ".menus")];
      const others = namesIn(dir).filter(
        (one) => one.startsWith(`${cleaned(bundle, 120)}-`) && one.endsWith(".json"),
      );
      for (const one of others) if (!spared.includes(one)) attempt(() => rmSync(join(dir, one)));
    },
    loadOverlay: (bundle, build) => read(fileNameOf(bundle, build, ".menus"), MAX_OVERLAY_BYTES),
    saveOverlay(overlay) {
      const name = fileNameOf(overlay.bundle, overlay.build, ".menus");
      if (!name) throw new Error("an overlay needs a bundle id and a build");
      write(name, overlay, MAX_OVERLAY_BYTES);
    },
    loadVerified: () => provenOf(read(VERIFIED_FILE, MAX_VERIFIED_BYTES)) ?? new Map(),
    markVerified,
  };

  function read(name: string | null, max: number): UnknownRecord | null {
    if (!name) return null;
    const file = join(dir, name);
    let text: string;
    try {
      const found = statSync(file);
      if (!found.isFile() || found.size > max) return null;
      text = readFileSync(file, "utf8");
    } catch {
      return null;
    }
    const record = parseRecord(text);
    if (!record) attempt(() => setAside(file));
    return record;
  }

  function write(name: string, value: object, max: number): void {
    const text = JSON.stringify(value);
    if (Buffer.byteLength(text) > max) throw new RangeError("the catalog is too large to keep");
    mkdirSync(dir, { recursive: true, mode: 0o700 });
    writeFileAtomicSync(join(dir, name), text);
  }

  function setAside(file: string): void {
    renameSync(file, `${file}.corrupt-${now()}`);
  }

  function markVerified({ sha256, uid, keys, state, at }: Verification): {
    ok: true;
    keys: number;
  } {
    if (!/^[\da-f]{64}$/.test(sha256))
      throw new TypeError("a verification is kept by the template file's sha256");
    if (!VALUE_STATES.has(state))
      throw new TypeError("a key is verified only as used or round-trip");
    if (!/^\d{4}-\d\d-\d\d$/.test(at)) throw new TypeError("a verification needs its day");
    if (keys.length < 1 || keys.length > MAX_KEYS || !keys.every((key) => KEY_RE.test(key)))
      throw new TypeError("a verification names template keys");

    const templates = new Map(provenOf(read(VERIFIED_FILE, MAX_VERIFIED_BYTES)) ?? rescued());
    const before = templates.get(sha256);
    const added = Object.fromEntries(keys.map((key) => [key, { state, at }]));
    const proven = {
      uid: plain(uid, 1024) || (before?.uid ?? null),
      keys: { ...before?.keys, ...added },
    };
    templates.set(sha256, proven);
    if (templates.size > MAX_VERIFIED_TEMPLATES)
      throw new RangeError("too many templates to keep verifications for");
    const kept = { v: VERIFIED_V, templates: Object.fromEntries(templates) };
    write(VERIFIED_FILE, kept, MAX_VERIFIED_BYTES);
    return { ok: true, keys: Object.keys(proven.keys).length };
  }

  /** Throws for a file that can be neither read nor moved. */
  function rescued(): ProvenKeys {
    try {
      setAside(verifiedFile);
    } catch (error) {
      if (errorCode(error) !== "ENOENT") throw error;
    }
    return new Map();
  }
}

/** The file of one build. Null without a bundle id or a build. */
export function fileNameOf(
  bundle: string | null,
  build: string | null,
  suffix: "" | ".menus" = "",
): string | null {
  const [app, version] = [cleaned(bundle, 120), cleaned(build, 40)];
  return app && version ? `${app}-${version}${suffix}.json` : null;
}

function cleaned(text: string | null, max: number): string {
  return (text ?? "").replace(/[^\w.-]+/g, "_").slice(0, max);
}

function isCatalog(value: unknown): value is EditorCatalog {
  return (
    isRecord(value) &&
    value["v"] === CATALOG_V &&
    isRecord(value["app"]) &&
    Array.isArray(value["commands"]) &&
    Array.isArray(value["templates"])
  );
}

/** Null for a file that is absent, unreadable or of another version. */
function provenOf(file: UnknownRecord | null): ProvenKeys | null {
  const templates = file?.["v"] === VERIFIED_V ? file["templates"] : null;
  if (!isRecord(templates)) return null;
  const proven = new Map<string, ProvenTemplate>();
  for (const [sha, template] of Object.entries(templates)) {
    if (!isRecord(template) || !isRecord(template["keys"])) continue;
    const keys = Object.entries(template["keys"]).filter((entry): entry is [string, ProvenKey] =>
      isProven(entry[1]),
    );
    proven.set(sha, { uid: plain(template["uid"], 1024) || null, keys: Object.fromEntries(keys) });
  }
  return proven;
}

function isProven(value: unknown): value is ProvenKey {
  if (!isRecord(value) || typeof value["at"] !== "string") return false;
  const states: ReadonlySet<unknown> = VALUE_STATES;
  return states.has(value["state"]);
}
