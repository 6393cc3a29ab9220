/**
 * NAME     reader: what the app in front shows, read through the system's accessibility
 * PURPOSE  One place runs the native reader and turns its document into records.
 * SCOPE    createAxReader, created once, which owns the menu cache; noFrontmost and noScene, the
 *          results of a failed read
 * NOTES    Only `runAxReader` rejects. `reason` is "not-darwin" (no reader on this system),
 *          "binary-missing", "no-output", "exit-" with the code, or "mode-unsupported". Exit code 2
 *          means missing permission and is not a failure.
 */
import { platform } from "#main/platform/index.ts";
import type { ReaderOutcome } from "#main/platform/types.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import {
  boundsOf,
  cleanSelectionText,
  extractFrontmostUrl,
  finite,
  frontTargets,
  normalizeScene,
  text,
} from "./normalize.ts";
import {
  type AxFront,
  type AxFrontmostRead,
  type AxMenuEntry,
  type AxScene,
  type AxSelection,
  type SceneRecord,
  SECURE_BY,
  SELECTION_SOURCES,
} from "./types.ts";

export { normalizeScene } from "./normalize.ts";
export type * from "./types.ts";

export interface ReadOptions {
  /** Can only shorten the read's default timeout. */
  timeoutMs?: number | undefined;
  signal?: AbortSignal | undefined;
}
export interface SceneOptions {
  /** False skips the slow menu traversal and uses cached menus. */
  menus?: boolean | undefined;
  /** How long, in ms, a browser just woken may take to build its page. */
  wakeWait?: number | undefined;
  /** Every element of every window, and no menus. */
  allRoles?: boolean | undefined;
  /** Reads that app, even if it is not in front. */
  pid?: number | null | undefined;
}

export interface AxReader {
  status: () => Promise<
    | { available: true; granted: boolean; binaryPath: string | null }
    | { available: false; reason: string }
  >;
  readFrontmost: (options?: ReadOptions) => Promise<AxFrontmostRead>;
  readFrontmostScene: (options?: SceneOptions) => Promise<AxScene>;
  /** Reads the selection of the given app, or of the frontmost one. */
  readSelection: (options?: ReadOptions & { pid?: number | undefined }) => Promise<AxSelection>;
  /**
   * Identifies the frontmost app without reading its contents, so it is fast for any window size.
   */
  readFront: (options?: ReadOptions) => Promise<AxFront>;
  /** Turns off a browser's `AXManualAccessibility` that a read had turned on. */
  unwake: (pid: number) => Promise<boolean>;
  /**
   * Returns the reader's raw document, for reads of one app by its id. Rejects when there is none.
   */
  runAxReader: (
    pid: number | null,
    flags: readonly string[],
    options?: ReadOptions,
  ) => Promise<unknown>;
}

/** All that the reads need of the system. */
export interface SceneIo {
  hasReader(): boolean;
  readerPath(): string | null;
  run(argv: readonly string[], options?: ReadOptions): Promise<ReaderOutcome>;
  /** Ms. */
  now(): number;
}

const _sceneIo: SceneIo = {
  hasReader: () => platform().screen.hasReader() === true,
  readerPath: () => platform().screen.axBinaryPath(),
  run: (argv, { timeoutMs, signal } = {}) =>
    platform().screen.axRun(argv, {
      ...(timeoutMs === undefined ? {} : { timeoutMs }),
      ...(signal && { signal }),
    }),
  now: () => performance.now(),
};

const readTimeoutMs = atMost(5000);
const selectionTimeoutMs = atMost(2000);
const frontTimeoutMs = atMost(2000);
const WAKE_WAIT_MAX_MS = 2000;
const ERROR_MAX = 64;
const ROLE_MAX = 64;
const NOT_GRANTED = 2;

type Failure = { reason: string; error?: string } | { error: string };

export function createAxReader(io: SceneIo = _sceneIo): AxReader {
  const menuCache = createMenuCache();

  /** Runs the reader once. Returns its parsed output, or the reason that there is none. */
  async function read(
    argv: readonly string[],
    options?: ReadOptions,
  ): Promise<Failure | { code: number | null; doc: UnknownRecord }> {
    if (!io.hasReader()) return { reason: "not-darwin" };
    if (!io.readerPath()) return { reason: "binary-missing" };
    try {
      const { code, parsed, parseError } = await io.run(argv, options);
      if (parseError !== undefined) return { error: parseError };
      return isRecord(parsed) ? { code, doc: parsed } : { reason: "no-output" };
    } catch (error) {
      return { error: errorMessage(error) };
    }
  }

  async function readFrontmost({ timeoutMs, signal }: ReadOptions = {}): Promise<AxFrontmostRead> {
    const answer = await read(axReaderArgv(null, ["--frontmost"]), {
      timeoutMs: readTimeoutMs(timeoutMs),
      signal,
    });
    if (!("doc" in answer)) return noFrontmost(answer);
    const { code, doc } = answer;
    const granted = doc["granted"] === true;
    const refusal = text(doc["error"]);
    // an elevated window or the lock screen is in front: not the same as a window with nothing in it
    if (code !== 0 && code !== NOT_GRANTED && refusal)
      return {
        ...noFrontmost({ reason: `exit-${code}`, error: refusal.slice(0, ERROR_MAX) }),
        granted,
      };
    const targets = frontTargets(doc["targets"]);
    const windowTitle = text(doc["windowTitle"]);
    return {
      available: true,
      granted,
      app: text(doc["app"]),
      pid: pidOf(doc["pid"]),
      url: extractFrontmostUrl(targets),
      wokenForChromium: doc["wokenForChromium"] === true,
      scale: finite(doc["scale"]) ?? 1,
      windowBounds: boundsOf(doc["windowBounds"]),
      ...(windowTitle && { windowTitle }),
      targets,
    };
  }

  async function readFrontmostScene(options: SceneOptions = {}): Promise<AxScene> {
    const { menus = true, wakeWait = 0, allRoles = false, pid } = options;
    const flags = allRoles ? ["--all-roles"] : menus ? ["--scene"] : ["--scene", "--no-menus"];
    const waits = Number.isInteger(wakeWait) && wakeWait > 0;
    if (waits) flags.push("--wake-wait", String(Math.min(wakeWait, WAKE_WAIT_MAX_MS)));
    const began = io.now();
    const answer = await read(axReaderArgv(pidOf(pid), flags));
    if (!("doc" in answer)) return noScene(answer);
    const { code, doc } = answer;
    if (code !== 0 && code !== NOT_GRANTED) {
      const error = text(doc["error"]);
      return noScene({ reason: `exit-${code}`, ...(error && { error }) });
    }
    const scene = normalizeScene(doc);
    const wakes = waits && {
      pageFound: doc["pageFound"] === true,
      manualWas: typeof doc["manualWas"] === "boolean" ? doc["manualWas"] : null,
    };
    const known = scene.granted && !allRoles ? menusFor(scene, doc, menus) : noMenus();
    return { ...scene, ...known, ...wakes, available: true, ms: io.now() - began };
  }

  /** A fresh traversal replaces the cached menus, even if it was not requested. */
  function menusFor(
    { app, windowTitle, menus }: SceneRecord,
    doc: UnknownRecord,
    wanted: boolean,
  ): Pick<AxScene, "menus" | "menusSource"> {
    const key = `${app}|${windowTitle}`;
    const now = io.now();
    if (wanted ? Array.isArray(doc["menus"]) : menus.length > 0) {
      menuCache.set(key, menus, now);
      return { menus, menusSource: "live" };
    }
    const kept = wanted ? undefined : menuCache.get(key, now);
    return kept ? { menus: kept, menusSource: "cache" } : noMenus();
  }

  async function readSelection({
    pid,
    timeoutMs,
    signal,
  }: ReadOptions & { pid?: number | undefined } = {}): Promise<AxSelection> {
    const answer = await read(axReaderArgv(pidOf(pid), ["--selection"]), {
      timeoutMs: selectionTimeoutMs(timeoutMs),
      signal,
    });
    if (!("doc" in answer)) return { ...noSelection, ...answer };
    const { code, doc } = answer;
    const head = { available: true, app: text(doc["app"]), pid: pidOf(doc["pid"]) };
    if (code === NOT_GRANTED || doc["granted"] !== true) return { ...noSelection, ...head };
    if (code !== 0) return { ...noSelection, reason: `exit-${code}` };
    const found = doc["selection"];
    if (!isRecord(found)) return { ...noSelection, reason: "mode-unsupported" };

    const base = {
      ...noSelection,
      ...head,
      granted: true,
      role: text(found["role"]).slice(0, ROLE_MAX),
      ...(found["late"] === true && { late: true as const }),
    };
    if (found["secure"] === true) {
      const secureBy = SECURE_BY.find((word) => word === found["secureBy"]);
      return { ...base, secure: true, ...(secureBy && { secureBy }) };
    }
    const selected = cleanSelectionText(found["text"]);
    const some = selected.text !== "";
    const source = SELECTION_SOURCES.find((word) => word === found["source"]);
    return {
      ...base,
      text: selected.text,
      truncated: some && (selected.truncated || found["truncated"] === true),
      source: (some && source) || "none",
      field: {
        frame: boundsOf(found["frame"]),
        window: boundsOf(found["window"]),
        id: text(found["id"]),
      },
    };
  }

  async function readFront({ timeoutMs, signal }: ReadOptions = {}): Promise<AxFront> {
    const answer = await read(axReaderArgv(null, ["--front"]), {
      timeoutMs: frontTimeoutMs(timeoutMs),
      signal,
    });
    if (!("doc" in answer)) return { ...noFront, ...answer };
    const { code, doc } = answer;
    const head = { app: text(doc["app"]), appName: text(doc["appName"]), pid: pidOf(doc["pid"]) };
    if (code === NOT_GRANTED || doc["granted"] !== true)
      return { ...head, available: true, granted: false };
    if (code !== 0) return { ...noFront, reason: `exit-${code}` };
    if (Array.isArray(doc["targets"])) return { ...noFront, reason: "mode-unsupported" };
    return { ...head, available: true, granted: true };
  }

  async function unwake(pid: number): Promise<boolean> {
    if (pidOf(pid) === null) return false;
    const answer = await read(axReaderArgv(pid, ["--unwake"]));
    return "doc" in answer && answer.code === 0 && answer.doc["ok"] === true;
  }

  async function runAxReader(
    pid: number | null,
    flags: readonly string[],
    options?: ReadOptions,
  ): Promise<unknown> {
    const { parsed, parseError } = await io.run(axReaderArgv(pid, flags), options);
    if (parseError !== undefined) throw new Error(parseError);
    return parsed;
  }

  return {
    async status() {
      const answer = await read(axReaderArgv(null, ["--frontmost"]));
      if ("reason" in answer) return { available: false, reason: answer.reason };
      const error = "error" in answer ? answer.error : text(answer.doc["error"]);
      if (error || !("doc" in answer)) return { available: false, reason: error };
      const granted = answer.doc["granted"] === true;
      return { available: true, granted, binaryPath: io.readerPath() };
    },
    readFrontmost,
    readFrontmostScene,
    readSelection,
    readFront,
    unwake,
    runAxReader,
  };
}

export function axReaderArgv(pid: number | null, flags: readonly string[]): string[] {
  return pid === null ? [...flags] : [String(pid), ...flags];
}

function pidOf(value: unknown): number | null {
  return typeof value === "number" && Number.isSafeInteger(value) && value > 0 ? value : null;
}

/** Returns a function that caps the caller's timeout at `limit`. */
function atMost(limit: number): (asked: number | undefined) => number {
  return (asked) => (asked !== undefined && asked > 0 && asked < limit ? asked : limit);
}

// ---- results of failed reads ----

const nothing = { available: false, granted: false, app: "", pid: null };
const noFront: AxFront = { ...nothing, appName: "" };
const noSelection: AxSelection = {
  ...nothing,
  text: "",
  truncated: false,
  secure: false,
  source: "none",
  role: "",
};
const noMenus = (): Pick<AxScene, "menus" | "menusSource"> => ({ menus: [], menusSource: "none" });

export function noFrontmost(why: Failure): AxFrontmostRead {
  return {
    ...nothing,
    url: "",
    wokenForChromium: false,
    scale: 1,
    windowBounds: null,
    targets: [],
    ...why,
  };
}

export function noScene(why: Failure): AxScene {
  return { ...normalizeScene({}), ...noMenus(), available: false, ms: 0, ...why };
}

// ---- the menu cache -------------------------------------------------------------------------------------------------

const MENU_CACHE_TTL_MS = 5 * 60_000;
const MENU_CACHE_MAX = 24;

/** Caches each window's menus, so that a fast read can still include them. */
function createMenuCache() {
  const kept = new Map<string, { menus: AxMenuEntry[]; at: number }>();
  const isOld = (at: number, now: number) => now - at >= MENU_CACHE_TTL_MS;
  return {
    get(key: string, now: number): AxMenuEntry[] | undefined {
      const entry = kept.get(key);
      return entry && !isOld(entry.at, now) ? entry.menus : undefined;
    },
    set(key: string, menus: AxMenuEntry[], now: number): void {
      for (const [name, { at }] of kept) if (isOld(at, now)) kept.delete(name);
      kept.delete(key);
      kept.set(key, { menus, at: now });
      for (const name of kept.keys()) {
        if (kept.size <= MENU_CACHE_MAX) break;
        kept.delete(name);
      }
    },
  };
}
