/**
 * NAME     updater: keeps an installed app up to date without interrupting the user
 * PURPOSE  Checks regularly, downloads only when idle, and installs signed releases at quit.
 * SCOPE    createUpdater, created once by the composition root.
 * NOTES    Never throws or opens a dialog, which an attacker could use to push a bad update. After a refused
 *          signature nothing is checked or installed until the app restarts.
 */
import type { UpdateState } from "#bridge/types/update.ts";
import type { UpdateFlavour } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { errorCode } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { NativeUpdater, Power } from "#main/shell/contract.ts";
import { openInstallAtQuit, prepareFramework, type UpdateFramework } from "./framework.ts";
import { checkRelease, type ReleaseCheck } from "./sidecar.ts";
import { UPDATE_PUBLIC_KEY_HEX } from "./signature.ts";
import { stageWithSystem, type Staging } from "./staging.ts";

const log = createLog("updater");

export const RECHECK_MS = 21_600_000;
/** Minimum interval between automatic checks, so that waking from a short sleep does not trigger one. */
export const MIN_CHECK_INTERVAL_MS = 21_600_000;
/** Minimum interval between checks triggered by the gateway refusing this build. */
export const REQUIRED_RECHECK_MS = 600_000;
const BUSY_RETRY_MS = 60_000;
/** A computer that wakes has no network at first. A check that failed for that would be the only one for hours. */
export const WAKE_CHECK_MS = 30_000;

const CHECK_FAILED = "update check failed";
const NOTHING_PUBLISHED = "no update published";
const DOWNLOAD_FAILED = "update download failed";
const NOT_SIGNED = "update signature verification failed";
const NOT_INSTALLED = "update could not be installed";

/** The feed is there but has no build for this system. */
const UNPUBLISHED_CODES = [
  "ERR_UPDATER_CHANNEL_FILE_NOT_FOUND",
  "ERR_UPDATER_LATEST_VERSION_NOT_FOUND",
  "ERR_UPDATER_NO_PUBLISHED_VERSIONS",
  "ERR_UPDATER_NO_FILES_PROVIDED",
  "ERR_UPDATER_ASSET_NOT_FOUND",
  "ERR_UPDATER_ZIP_FILE_NOT_FOUND",
];

export interface UpdaterDeps {
  /** Work is under way that a download or a restart would harm. */
  isBusy: () => boolean;
  /** Any flavour other than "nsis" uses the macOS path. */
  flavour: UpdateFlavour | null;
  onState: (state: UpdateState) => void;
  /** The cleaned address; null for a build without a feed, which never connects to anything. */
  feed: string | null;
  /** Version of the running app. */
  version: string;
  loadFramework: () => Promise<UpdateFramework | null>;
  nativeUpdater: NativeUpdater | null;
  power: Pick<Power, "on" | "removeListener">;
  clock: Clock;
  fetch: ReleaseCheck["fetch"];
  publicKey?: string;
}

export interface Updater {
  state(): UpdateState;
  /** `force` skips the rate limit, for a check requested by the user or the gateway. */
  check(force?: boolean): Promise<UpdateState>;
  /** The status has left "available" before this returns, unless the app is busy. */
  download(): Promise<UpdateState>;
  /** The gateway refused this build as too old. */
  markRequired(minClient: unknown): UpdateState;
  /** Mirrors the user's switch. */
  setEnabled(on: boolean): void;
  /** True when the restart into the new build has begun. */
  installNow(): boolean;
  /** The system is shutting down, or the app starts again: both would interfere with the installer. A later quit runs it. */
  keepInstaller(): void;
  stop(): void;
  readonly feedUrl: string | null;
}

export function createUpdater(deps: UpdaterDeps): Updater {
  const { clock, feed, power, publicKey = UPDATE_PUBLIC_KEY_HEX } = deps;
  const windows = deps.flavour === "nsis";
  let state: UpdateState = {
    status: feed ? "idle" : "inert",
    enabled: true,
    version: null,
    percent: 0,
    error: null,
    poisoned: false,
  };
  let framework: UpdateFramework | null = null;
  let staging: Staging | null = null;
  /** Resolves once the framework has ended its download. Until then, it starts no other. */
  let fetched: Promise<unknown> | null = null;
  let checkedAt: number | null = null;
  let lookedAt: number | null = null;
  let stopRecheck: (() => void) | null = null;
  let stopBusyRetry: (() => void) | null = null;
  let isScheduled = false;
  /** True once the app is quitting. Late responses then start nothing. */
  let isStopped = false;

  function set(change: Partial<UpdateState>): UpdateState {
    const { detail: _old, ...rest } = state;
    state = { ...rest, error: null, ...change };
    try {
      deps.onState(state);
    } catch (error) {
      log.error("the state listener failed:", error);
    }
    return state;
  }

  // ---- when to look -------------------------------------------------------------------------------------------------

  function recheckIn(ms: number): void {
    stopRecheck?.();
    stopRecheck = clock.after(ms, () => {
      stopRecheck = null;
      void check();
    });
  }

  /** Timers do not advance while the computer sleeps. */
  const onWake = () => {
    if (state.enabled) recheckIn(WAKE_CHECK_MS);
  };

  function hasPassed(since: number | null, ms: number): boolean {
    const gap = since === null ? Infinity : clock.now() - since;
    return gap < 0 || gap >= ms; // a clock that was set back
  }

  async function check(force = false): Promise<UpdateState> {
    // Also while updates are off, so that the checks begin once they are switched on.
    if (feed && !isScheduled) {
      isScheduled = true;
      power.on("resume", onWake);
    }
    if (!state.enabled) return set({ status: "disabled" });
    if (!feed) return set({ status: "inert" });
    if (state.poisoned) return state; // nothing can be installed, and the status must keep saying why
    if (state.status === "checking" || state.status === "downloading") {
      if (!stopRecheck) recheckIn(RECHECK_MS); // this call may have used up the timer
      return state;
    }
    if (!force && (state.status === "ready" || !hasPassed(checkedAt, MIN_CHECK_INTERVAL_MS))) {
      const sinceLast = clock.now() - (checkedAt ?? clock.now());
      const isStaged = state.status === "ready";
      if (!stopRecheck) recheckIn(isStaged ? RECHECK_MS : MIN_CHECK_INTERVAL_MS - sinceLast);
      return state;
    }
    stopBusyRetry?.();
    checkedAt = clock.now();
    set({ status: "checking" });
    framework ??= await wire(feed);
    if (!framework) return set({ status: "inert" });
    await framework.checkForUpdates().catch(checkFailed);
    checkFailed(null); // The check finished without emitting an event.
    if (state.enabled && !isStopped) recheckIn(RECHECK_MS);
    return state;
  }

  // ---- what the framework says --------------------------------------------------------------------------------------

  async function wire(feedUrl: string): Promise<UpdateFramework | null> {
    const loaded = await deps.loadFramework();
    if (!loaded) return null;
    prepareFramework(loaded, { feed: feedUrl, windows });
    loaded.on("update-available", ({ version }) => {
      if (!state.enabled || isStopped) return;
      if (!isNewer(version, deps.version)) return void set({ status: "current", version: null });
      set({ status: "available", version });
      downloadWhenIdle();
    });
    loaded.on("update-not-available", () => {
      if (state.enabled) set({ status: "current", version: null });
    });
    loaded.on("download-progress", ({ percent }) => {
      if (state.status === "downloading") set({ percent: Math.round(percent) });
    });
    loaded.on("update-downloaded", ({ version, downloadedFile }) => {
      if (windows) loaded.autoInstallOnAppQuit = false;
      void take(version, downloadedFile);
    });
    loaded.on("error", (error) => {
      if (errorCode(error) === "ERR_UPDATER_INVALID_SIGNATURE") poison();
      else if (state.status === "downloading" && !staging) downloadFailed();
      else if (!staging) checkFailed(error);
    });
    return loaded;
  }

  function checkFailed(error: unknown): void {
    if (state.status !== "checking") return; // Already reported, or switched off meanwhile.
    const isPublished = !UNPUBLISHED_CODES.includes(errorCode(error));
    set({ status: "error", error: isPublished ? CHECK_FAILED : NOTHING_PUBLISHED });
  }

  function downloadFailed(): void {
    if (state.status === "downloading") set({ status: "error", error: DOWNLOAD_FAILED });
  }

  function poison(): void {
    set({ status: "error", error: NOT_SIGNED, poisoned: true });
  }

  // ---- fetching, checking and staging -------------------------------------------------------------------------------

  function downloadWhenIdle(): void {
    stopBusyRetry?.();
    stopBusyRetry = null;
    void download();
    if (state.status === "available" && !state.poisoned) {
      stopBusyRetry = clock.after(BUSY_RETRY_MS, downloadWhenIdle);
    }
  }

  async function download(): Promise<UpdateState> {
    const mayStart = state.enabled && state.status === "available" && !state.poisoned;
    if (!framework || !mayStart || deps.isBusy()) return state;
    stopBusyRetry?.();
    stopBusyRetry = null;
    if (windows) framework.autoInstallOnAppQuit = false; // the installer it would run is about to change
    set({ status: "downloading", percent: 0 });
    fetched = framework.downloadUpdate().catch(downloadFailed);
    await fetched;
    return state;
  }

  async function take(version: string, file: string): Promise<void> {
    await fetched;
    if (!isNewer(version, deps.version)) return void set({ status: "current", version: null });
    const verdict = feed && (await checkRelease(file, { feed, publicKey, fetch: deps.fetch }));
    if (verdict === "unread" && !state.poisoned) return downloadFailed(); // the next check tries again
    if (verdict !== "signed" || state.poisoned) return poison();
    if (!state.enabled) return void set({ status: "disabled" });
    if (isStopped) return;
    if (windows) {
      if (framework && !openInstallAtQuit(framework)) {
        log.warn("quit_install_unavailable");
      }
      return void set({ status: "ready", version });
    }
    if (!deps.nativeUpdater) return void set({ status: "ready", version });
    staging?.end();
    const own = stageWithSystem(deps.nativeUpdater, clock);
    staging = own;
    const problem = await own.problem;
    if (staging !== own) return;
    staging = null;
    if (!state.enabled) return;
    if (problem) set({ status: "error", error: NOT_INSTALLED, detail: problem });
    else set({ status: "ready", version });
  }

  return {
    state: () => state,
    check,
    download,
    feedUrl: feed,

    markRequired(given) {
      const minClient = typeof given === "string" && /^\d+\.\d+\.\d+$/.test(given) ? given : null;
      if (state.required?.minClient !== minClient) {
        const { error, detail } = state;
        set({ error, ...(detail && { detail }), required: { minClient } });
      }
      const isSettled = ["idle", "current", "error"].includes(state.status);
      const mayLook = state.enabled && feed && !state.poisoned && isSettled;
      if (mayLook && hasPassed(lookedAt, REQUIRED_RECHECK_MS)) {
        lookedAt = clock.now();
        void check(true);
      }
      return state;
    },

    setEnabled(on) {
      if (on === state.enabled) return;
      if (on && state.poisoned)
        return void set({ enabled: true, status: "error", error: NOT_SIGNED });
      if (on) {
        set({ enabled: true, status: feed ? "idle" : "inert" });
        if (isScheduled) recheckIn(RECHECK_MS);
        return;
      }
      stopTimers();
      // On Windows this switch alone decides whether a staged build runs at quit.
      if (windows && framework) framework.autoInstallOnAppQuit = false;
      set({ enabled: false, status: "disabled", version: null });
    },

    installNow() {
      if (state.poisoned) {
        log.warn("refusing install: signature verification failed");
        return false;
      }
      if (state.status !== "ready" || !framework || deps.isBusy()) return false;
      try {
        framework.quitAndInstall(windows, true);
        return true;
      } catch {
        return false;
      }
    },

    keepInstaller() {
      if (windows && framework) framework.autoInstallOnAppQuit = false;
    },

    stop() {
      isStopped = true;
      stopTimers();
      staging?.end();
      staging = null;
      power.removeListener("resume", onWake);
    },
  };

  function stopTimers(): void {
    stopRecheck?.();
    stopBusyRetry?.();
    stopRecheck = null;
    stopBusyRetry = null;
  }
}

/** Compares two "x.y.z" versions. A malformed version is never newer. */
export function isNewer(offered: unknown, running: string): boolean {
  const [theirs, ours] = [offered, running].map((version) =>
    /^\d+\.\d+\.\d+$/.test(String(version)) ? String(version).split(".").map(Number) : null,
  );
  if (!theirs || !ours) return false;
  const at = theirs.findIndex((part, index) => part !== ours[index]);
  return at >= 0 && (theirs[at] ?? 0) > (ours[at] ?? 0);
}
