/**
 * NAME     front-apps: tracks which app is in front, and which other one the user was in last
 * PURPOSE  A question typed into one of our windows is about the app behind it, which later gets the keyboard back.
 * SCOPE    createFrontApps, once, as `core.screen.frontApps`; APP_BEHIND_JXA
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
  /** The app in front, ours included. Its id and pid are null while unknown. */
  now(): FrontApp;
  isOursInFront(): boolean;
  /** The app that the user was in last, not counting ours and those of the given ids, which are in lower case. */
  last(except?: ReadonlySet<string>): FrontApp;
  /** Like `last`, but asks the system first if no app is known yet. */
  findLast(except?: ReadonlySet<string>): Promise<FrontApp>;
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

  function last(except?: ReadonlySet<string>): FrontApp {
    const isWanted = ({ id }: FrontApp) => id === null || !except?.has(id.toLowerCase());
    return recent.find(isWanted) ?? UNKNOWN;
  }

  /** The system tells only of apps that come forward while we listen. */
  async function findLast(except?: ReadonlySet<string>): Promise<FrontApp> {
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
    now: () => front,
    isOursInFront: () => isOurs(front),
    last,
    findLast,
    onChange: (listener) => void listeners.add(listener),
    watch() {
      platform().overlay.onWorkspace(CAME_FORWARD, (_event, info) => note(appFrom(info)));
    },
  };
}

/** "<NSRunningApplication: 0x6000 (com.apple.Safari - 1234)>" */
const DESCRIBED_ID = /\(([a-z0-9][\w.-]*) - \d+\)/i;
const DESCRIBED_PID = / - (\d+)\)/;

/** Reads the system's notification. */
function appFrom(info: unknown): FrontApp {
  const app = isRecord(info) ? info["NSWorkspaceApplicationKey"] : null;
  const [id, pid] = isRecord(app)
    ? [app["bundleIdentifier"], app["processIdentifier"]]
    : [DESCRIBED_ID, DESCRIBED_PID].map((part) => part.exec(String(app))?.[1]);
  return { id: toText(id) || null, pid: Number(pid) || null };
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
