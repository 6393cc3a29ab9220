/**
 * NAME     fleet: manages the overlays: one transparent window per display
 * PURPOSE  Moxel can appear on any display, and what is shown survives a display change or a page crash.
 * SCOPE    Exports createOverlayFleet.
 * NOTES    A display whose geometry changes gets a new window, because its key changes.
 */
import type { OverlayAddress } from "#bridge/types/overlay.ts";
import type { Settings } from "#bridge/types/settings.ts";
import type { TickCoordinator } from "#main/app/tick-coordinator.ts";
import type { LayerReason } from "../gates/overlay-layer.ts";
import { overlayFrameFor, workAreaInsets } from "../glass-window.ts";
import { setSolid } from "../ipc/pointer.ts";
import type { OverlayPresenter } from "../present-window.ts";
import type { FrontApps } from "#main/screen/ax/front-apps.ts";
import type { StartBackground } from "../start-background.ts";
import type { Answer, OverlayArea } from "#main/platform/types.ts";
import type { Secrets } from "#main/moxel/question/secrets.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Bounds, Display, Point, Shell, ShellWindow } from "#main/shell/contract.ts";
import { createCursorTicker, type CursorTicker } from "./cursor-ticker.ts";
import { createOverlayDoor, type OverlayDoor } from "./push-door.ts";
import { createRecovery, type Failure } from "./recovery.ts";
import { createOverlayWatch, type OverlayWatch } from "./watch.ts";
import type { FirstWindow } from "./first-window.ts";
import { buildMoxelOverlayForDisplay, moxelOverlayScreenKey } from "./window.ts";

export interface OverlayEntry {
  readonly win: ShellWindow;
  /** As the system described it when the window was built. */
  readonly display: Display;
  /** True if it was built for the primary display, where the resident is shown. */
  readonly isHome: boolean;
}

/** Receives the lifecycle events of the overlay that shows cards. */
export interface CardHolder {
  holderHidden(win: ShellWindow): void;
  holderShown(win: ShellWindow): void;
  /** Its cards move to the replacement window, or are lost. */
  holderRebuilt(old: ShellWindow): void;
  holderLost(win: ShellWindow): void;
}

type ResidentSettings = Pick<Settings, "moxelSkin" | "moxelLook" | "moxelSize" | "moxelLife">;

export interface OverlayFleet extends OverlayDoor, CursorTicker, OverlayWatch {
  /** Creates and destroys windows to match the displays. Every lookup below calls this first. */
  reconcileMoxelOverlays(): void;
  /** Returns the primary display's overlay, which shows the resident and cards. Null while its page keeps failing. */
  ensureMoxelOverlay(): ShellWindow | null;
  overlayForDisplay(display: Display | null): OverlayEntry | null;
  /** In global points. */
  overlayForPoint(x: number, y: number): OverlayEntry | null;
  forEachMoxelOverlay(visit: (win: ShellWindow, display: Display) => void): void;

  /** Returns the primary display's overlay without building one. For signals. */
  primaryOverlay(): ShellWindow | null;
  moxelOverlayEntryForWindow(win: ShellWindow | null): OverlayEntry | null;
  /** Restores every overlay's window level. */
  keepOverlaysOnTop(reason: LayerReason): void;
  recoverMoxelOverlay(win: ShellWindow | null, why: Failure): boolean;

  /** Shows the resident for good, at start-up or once setup is over. `awake`: Moxel has been with the user already. */
  startResident(how?: { awake: boolean }): void;
  residentStarted(): boolean;
  /** Brings Moxel back from the notch or the taskbar's corner. */
  callResident(): void;
  /** Called when a setting for Moxel's appearance or behaviour changes. */
  residentChanged(change: Partial<ResidentSettings>): void;

  /** Registers a listener for each window. It is called before the page of a new one loads, and now for the others. */
  onBuilt(heard: (win: ShellWindow) => void): void;
  /** Registers a listener that runs after each pass that may have hidden or shown overlays. */
  onPass(heard: () => void): void;

  /** Hides the overlay until something is shown on it. An open question on it is lost. */
  hideOverlay(win: ShellWindow): void;
  destroyAll(): void;
}

export interface OverlayFleetDeps {
  shell: Pick<Shell, "BrowserWindow" | "screen" | "app" | "powerMonitor">;
  clock: Clock;
  tick: Pick<TickCoordinator, "add">;
  quitting: () => boolean;
  state: { readonly overlays: Map<number, ShellWindow>; readonly firstRunPending: boolean };
  presenter: OverlayPresenter;
  frontApps: Pick<FrontApps, "onChange">;
  startBackground: StartBackground;
  /** The window that start-up opened for the primary display. Null during setup. */
  firstWindow: FirstWindow | null;
  secrets: Pick<Secrets, "hide">;
  area: () => OverlayArea;
  settings(): ResidentSettings;
  cards(): CardHolder | null;
  /** Whether VoiceOver itself is running. */
  screenReaderOn: () => Answer<{ on: boolean }>;
}

export function createOverlayFleet(deps: OverlayFleetDeps): OverlayFleet {
  const { presenter, state } = deps;
  const { screen } = deps.shell;
  const moxelOverlaysByKey = new Map<string, OverlayEntry>();
  const built: ((win: ShellWindow) => void)[] = [];
  const passed: (() => void)[] = [];
  let residentStarted = false;
  let residentAwake = false;

  const door = createOverlayDoor(deps.secrets, (win) => {
    if (recovery.isDead(win)) return "skipped";
    const wasHidden = !win.isVisible();
    const outcome = presenter.presentOverlayWindow(win);
    if (wasHidden && win.isVisible()) deps.cards()?.holderShown(win);
    return outcome;
  });
  const recovery = createRecovery<ShellWindow>({
    clock: deps.clock,
    quitting: deps.quitting,
    holds: (win) => isAlive(win) && moxelOverlayEntryForWindow(win) !== null,
    replace,
    lost(win) {
      // A hung page keeps showing its last frame, buttons included, and would hold the mouse for ever.
      attempt(() => win.hide());
      setSolid(win, false);
      deps.cards()?.holderLost(win);
    },
  });
  const ticker = createCursorTicker({
    clock: deps.clock,
    cursor: () => screen.getCursorScreenPoint(),
    forEachOverlay: forEachMoxelOverlay,
    tell: (win, at) => void door.tellOverlay(win, "overlay:cursor-tick", at),
  });
  const watch = createOverlayWatch({
    ...deps,
    reconcile: reconcileMoxelOverlays,
    workAreaChanged(display) {
      const win = live(moxelOverlayScreenKey(display))?.win;
      if (win) door.informOverlay(win, "overlay:insets", workAreaInsets(display, frameOf(display)));
    },
    keepOverlaysOnTop,
  });

  // ---- the windows ---------------------------------------------------------------------------------------------------

  function reconcileMoxelOverlays(): void {
    if (deps.quitting()) return;
    const displays = screen.getAllDisplays();
    const keys = new Set(displays.map(moxelOverlayScreenKey));
    const primary = primaryKey();
    const leaving = [...moxelOverlaysByKey].filter(
      ([key, { isHome }]) => !keys.has(key) || (primary !== null && isHome !== (key === primary)),
    );
    for (const [key, { win }] of leaving) drop(key, win);
    for (const display of displays)
      if (!moxelOverlaysByKey.has(moxelOverlayScreenKey(display))) build(display);
    for (const [, entry] of leaving) retire(entry);
    deps.firstWindow?.discard();
  }

  /**
   * Call once the replacement exists. Moves the card and the subtitles that its page never showed first, so that closing
   * the window does not lose them.
   */
  function retire({ win: old, display }: OverlayEntry): void {
    attempt(() => deps.cards()?.holderRebuilt(old));
    const next = state.overlays.get(display.id) ?? live(primaryKey())?.win;
    if (next) attempt(() => door.moveCaptions(old, next));
    attempt(() => old.destroy());
  }

  function build(display: Display): void {
    const made = buildMoxelOverlayForDisplay(display, {
      BrowserWindow: deps.shell.BrowserWindow,
      startBackground: deps.startBackground,
      address,
      area: deps.area(),
      opened: (wanted) => deps.firstWindow?.take(wanted) ?? null,
    });
    if (!made) return;
    const { win } = made;
    const key = moxelOverlayScreenKey(display);
    moxelOverlaysByKey.set(key, { win, display, isHome: isPrimary(display) });
    state.overlays.set(display.id, win);
    door.awaitLoad(win);
    win.on("closed", () => {
      drop(key, win);
      deps.cards()?.holderLost(win);
    });
    win.on("unresponsive", () => void recovery.recover(win, "unresponsive"));
    win.webContents.on("render-process-gone", () => void recovery.recover(win, "gone"));
    win.webContents.on("did-fail-load", (_event, code, _text, _url, isMainFrame) => {
      const isRefusedLink = code === ABORTED && door.hasLoaded(win);
      if (isMainFrame !== false && !isRefusedLink) recovery.recover(win, "failed-load");
    });
    for (const heard of built) attempt(() => heard(win));
    made.load();
  }

  /** Removes only this window: its display may already have another. */
  function drop(key: string, win: ShellWindow): void {
    const entry = moxelOverlaysByKey.get(key);
    if (entry?.win !== win) return;
    // Otherwise Moxel would wake up anew whenever the screen changes.
    residentAwake ||= residentStarted && entry.isHome;
    moxelOverlaysByKey.delete(key);
    if (state.overlays.get(entry.display.id) === win) state.overlays.delete(entry.display.id);
  }

  function replace(old: ShellWindow): void {
    const found = [...moxelOverlaysByKey].find(([, { win }]) => win === old);
    if (!found) return;
    const [key, entry] = found;
    drop(key, old); // first, so that no lookup returns the dead window
    reconcileMoxelOverlays();
    const next = moxelOverlaysByKey.get(key)?.win;
    if (next) door.moveWaiting(old, next);
    retire(entry);
    keepOverlaysOnTop("display-change");
  }

  function address(display: Display): OverlayAddress {
    const { moxelSkin, moxelLook, moxelSize, moxelLife } = deps.settings();
    const { top, bottom } = workAreaInsets(display, frameOf(display));
    return {
      insetTop: String(top),
      insetBottom: String(bottom),
      moxelSkin,
      moxelLook,
      moxelSize,
      moxelLife: moxelLife ? "1" : "0",
      ...(residentStarted && isPrimary(display) && { resident: "1" }),
      ...(residentAwake && { awake: "1" }),
      ...(deps.area().notchSurface() === "panel" && { dock: "corner" }),
    };
  }

  function frameOf(display: Display): Bounds {
    return overlayFrameFor(display, deps.area());
  }

  // ---- window level ----------------------------------------------------------------------------------------------------

  function keepOverlaysOnTop(reason: LayerReason): void {
    if (deps.quitting()) return;
    const primary = primaryKey();
    for (const [key, { win, display }] of moxelOverlaysByKey) {
      if (!isAlive(win) || recovery.isDead(win)) continue;
      const pass = { reason, hostsResident: key === primary, displayBounds: frameOf(display) };
      const done = attempt(() => presenter.keepOverlayOnTop(win, pass)) ?? [];
      if (done.includes("hide")) deps.cards()?.holderHidden(win);
      if (done.includes("present")) deps.cards()?.holderShown(win);
    }
    for (const heard of passed) attempt(heard);
  }

  // ---- look-ups --------------------------------------------------------------------------------------------------------

  function primaryKey(): string | null {
    return attempt(() => moxelOverlayScreenKey(screen.getPrimaryDisplay())) ?? null;
  }
  function isPrimary(display: Display): boolean {
    return moxelOverlayScreenKey(display) === primaryKey();
  }
  function live(key: string | null): OverlayEntry | null {
    const entry = key === null ? undefined : moxelOverlaysByKey.get(key);
    return entry && isAlive(entry.win) ? entry : null;
  }
  function moxelOverlayEntryForWindow(win: ShellWindow | null): OverlayEntry | null {
    return [...moxelOverlaysByKey.values()].find((entry) => entry.win === win) ?? null;
  }
  function forEachMoxelOverlay(visit: (win: ShellWindow, display: Display) => void): void {
    attempt(reconcileMoxelOverlays);
    for (const { win, display } of moxelOverlaysByKey.values())
      if (isAlive(win)) attempt(() => visit(win, display));
  }

  presenter.setOverlayLayerContext(() => ({
    firstRunPending: state.firstRunPending,
    residentWanted: residentStarted && !state.firstRunPending,
  }));

  return {
    ...door,
    ...ticker,
    ...watch,
    hasScene: (win) => (door.hasLoaded(win) ? ticker.hasScene(win) : door.hasWaitingScene(win)),
    reconcileMoxelOverlays,
    ensureMoxelOverlay() {
      attempt(reconcileMoxelOverlays);
      const win = live(primaryKey())?.win;
      return win && !recovery.isDead(win) ? win : null;
    },
    overlayForDisplay(display) {
      if (!display) return null;
      attempt(reconcileMoxelOverlays);
      return live(moxelOverlayScreenKey(display));
    },
    overlayForPoint(x, y) {
      attempt(reconcileMoxelOverlays);
      const holdsPoint = ({ win, display: { bounds } }: OverlayEntry) =>
        isAlive(win) && contains(bounds, { x, y });
      return [...moxelOverlaysByKey.values()].find(holdsPoint) ?? null;
    },
    forEachMoxelOverlay,
    primaryOverlay: () => live(primaryKey())?.win ?? null,
    moxelOverlayEntryForWindow,
    keepOverlaysOnTop,
    recoverMoxelOverlay: (win, why) => win !== null && recovery.recover(win, why),

    startResident({ awake } = { awake: false }) {
      if (residentStarted) return;
      const before = live(primaryKey())?.win; // built before the resident was started
      residentStarted = true;
      residentAwake = awake;
      attempt(reconcileMoxelOverlays);
      if (before) door.informOverlay(before, "overlay:resident", { here: true, awake });
      keepOverlaysOnTop("display-change");
    },
    residentStarted: () => residentStarted,
    callResident() {
      const home = residentStarted && live(primaryKey())?.win;
      if (home) door.informOverlay(home, "overlay:resident", { here: true, awake: true });
    },
    residentChanged({ moxelSkin: skin, moxelLook: look, moxelSize: size, moxelLife: on }) {
      for (const { win } of moxelOverlaysByKey.values()) {
        if (skin) door.informOverlay(win, "overlay:resident-skin", { skin });
        if (look) door.informOverlay(win, "overlay:resident-look", { look });
        if (size) door.informOverlay(win, "overlay:resident-size", { size });
        if (on !== undefined) door.informOverlay(win, "overlay:resident-life", { on });
      }
    },

    onBuilt(heard) {
      built.push(heard);
      for (const { win } of moxelOverlaysByKey.values()) attempt(() => heard(win));
    },
    onPass: (heard) => void passed.push(heard),
    hideOverlay(win) {
      attempt(() => win.hide());
      deps.cards()?.holderHidden(win);
    },
    destroyAll() {
      deps.firstWindow?.discard();
      for (const { win } of moxelOverlaysByKey.values()) attempt(() => win.destroy());
      moxelOverlaysByKey.clear();
      state.overlays.clear();
    },
  };
}

const ABORTED = -3;

function contains(rect: Bounds, { x, y }: Point): boolean {
  return x >= rect.x && y >= rect.y && x < rect.x + rect.width && y < rect.y + rect.height;
}

function isAlive(win: ShellWindow): boolean {
  return attempt(() => !win.isDestroyed()) ?? false;
}
