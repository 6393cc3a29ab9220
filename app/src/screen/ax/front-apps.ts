/**
 * NAME     front-apps: tracks which app is in front, and which other one the user was in last
 * PURPOSE  A question typed into one of our windows is about the app behind it, which later gets the keyboard back.
 * SCOPE    createFrontApps, once, as `core.screen.frontApps`; bundleFromWorkspaceInfo; APP_BEHIND_JXA
 * NOTES    On macOS our app stays in front after its last window was hidden, until another comes forward.
 */
import type { Platform } from "#main/platform/types.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord, parseRecord, toText } from "#main/shared/values.ts";
import type { AxReader } from "./reader/index.ts";

const log = createLog("front-apps");

const CAME_FORWARD = "NSWorkspaceDidActivateApplicationNotification";
const RECENT_MAX = 4;
/** The reader may still be starting. */
const FIRST_LOOKS = 5;
const TIMEOUT_MS = 5_000;

export interface FrontApp {
  /** Its bundle id, or its program's name on Windows. Null for a program without one. */
  readonly id: string | null;
  readonly pid: number | null;
}
const UNKNOWN: FrontApp = { id: null, pid: null };

export interface FrontApps {
  /** Takes the userInfo of the system's notification. Returns the id of the app that came forward. */
  noteFrontmostApp(userInfo: unknown): string | null;
  /** The app in front, ours included. Its id and pid are null while unknown. */
  now(): FrontApp;
  /** Its id. */
  frontmostApp(): string | null;
  isOursInFront(): boolean;
  /** The app that the user was in last, not counting ours. */
  last(): FrontApp;
  /** The id of the app that the user was in last, not counting ours and the given ones. */
  lastAppExcept(except: string | Iterable<string>): string | null;
  /** Like `last`, but asks the system first if no app is known yet. */
  findLast(except?: Iterable<string>): Promise<FrontApp>;
  /** Tells that another app, or ours, has come forward. */
  onChange(listener: () => void): void;
  /** Starts listening. Call once. */
  watch(): void;
}

interface Deps {
  reader: Pick<AxReader, "readFront">;
  platform: () => Pick<Platform, "id"> & {
    overlay: Pick<Platform["overlay"], "onWorkspace">;
    apps: Pick<Platform["apps"], "ownIds" | "script">;
  };
}

export function createFrontApps({ reader, platform }: Deps): FrontApps {
  const listeners = new Set<() => void>();
  let front = UNKNOWN;
  /** Without ours, the latest first. */
  let recent: readonly FrontApp[] = [];

  const isOurs = ({ id, pid }: FrontApp) =>
    pid === process.pid ||
    (id !== null &&
      (platform().apps.ownIds() ?? []).some((own) => own.toLowerCase() === id.toLowerCase()));
  const isSame = (a: FrontApp, b: FrontApp) => (a.id ?? a.pid) === (b.id ?? b.pid);

  function remember(app: FrontApp): void {
    if (app.id === null && app.pid === null) return;
    recent = [app, ...recent.filter((known) => !isSame(known, app))].slice(0, RECENT_MAX);
  }

  function note(app: FrontApp): void {
    front = app;
    if (!isOurs(app)) remember(app);
    for (const listener of listeners) listener();
  }

  function last(except: Iterable<string> = []): FrontApp {
    const passed = new Set([...except].map((id) => id.toLowerCase()));
    return recent.find(({ id }) => id === null || !passed.has(id.toLowerCase())) ?? UNKNOWN;
  }

  function noteFrontmostApp(userInfo: unknown): string | null {
    note({ id: bundleFromWorkspaceInfo(userInfo), pid: pidFrom(userInfo) });
    return front.id;
  }

  /** The system tells only of apps that come forward while we listen. */
  async function findLast(except?: Iterable<string>): Promise<FrontApp> {
    const isKnown = () => recent.length > 0 || front.pid !== null;
    for (let looks = 0; !isKnown() && looks < FIRST_LOOKS; looks++) {
      const { pid, app } = await reader.readFront();
      if (!isKnown() && pid !== null) note({ id: app || null, pid });
    }
    if (recent.length === 0) {
      const behind = await readAppBehind(platform());
      if (recent.length === 0) remember(behind);
    }
    return last(except);
  }

  return {
    noteFrontmostApp,
    now: () => front,
    frontmostApp: () => front.id,
    isOursInFront: () => isOurs(front),
    last: () => last(),
    lastAppExcept: (except) => last(typeof except === "string" ? [except] : except).id,
    findLast,
    onChange: (listener) => void listeners.add(listener),
    watch() {
      platform().overlay.onWorkspace(CAME_FORWARD, (_event, info) => noteFrontmostApp(info));
    },
  };
}

/** "<NSRunningApplication: 0x6000 (com.apple.Safari - 1234)>" */
const DESCRIBED_ID = /\(([a-z0-9][\w.-]*) - \d+\)/i;
const DESCRIBED_PID = / - (\d+)\)/;

/** Returns the id of the app that came forward, from the userInfo of the system's notification. */
export function bundleFromWorkspaceInfo(userInfo: unknown): string | null {
  const app = appOf(userInfo);
  const id = isRecord(app) ? app["bundleIdentifier"] : DESCRIBED_ID.exec(toText(app))?.[1];
  return toText(id) || null;
}

function pidFrom(userInfo: unknown): number | null {
  const app = appOf(userInfo);
  const pid = isRecord(app) ? app["processIdentifier"] : DESCRIBED_PID.exec(toText(app))?.[1];
  return Number(pid) || null;
}

function appOf(userInfo: unknown): unknown {
  return isRecord(userInfo) ? userInfo["NSWorkspaceApplicationKey"] : null;
}

/** Finds the app of the frontmost window that isn't ours. The window server needs no permission for that. */
export const APP_BEHIND_JXA = `function run([own]) {
  ObjC.import("AppKit");
  ObjC.import("CoreGraphics");
  const shown = $.kCGWindowListOptionOnScreenOnly | $.kCGWindowListExcludeDesktopElements;
  const windows = ObjC.deepUnwrap(ObjC.castRefToObject($.CGWindowListCopyWindowInfo(shown, 0)));
  const behind = windows.find((one) => one.kCGWindowLayer === 0 && one.kCGWindowOwnerPID !== Number(own));
  if (!behind) return "";
  const pid = behind.kCGWindowOwnerPID;
  const app = $.NSRunningApplication.runningApplicationWithProcessIdentifier(pid);
  return JSON.stringify({ pid, id: ObjC.unwrap(app.bundleIdentifier) });
}`;

async function readAppBehind({ id, apps }: ReturnType<Deps["platform"]>): Promise<FrontApp> {
  if (id !== "mac") return UNKNOWN;
  try {
    const own = String(process.pid);
    const { stdout } = await apps.script("jxa", APP_BEHIND_JXA, [own], { timeout: TIMEOUT_MS });
    const app = parseRecord(stdout);
    return { id: toText(app?.["id"]) || null, pid: Number(app?.["pid"]) || null };
  } catch (error) {
    log.warn("the app behind ours can't be read:", error);
    return UNKNOWN;
  }
}
