/**
 * NAME     chrome: replaces the main window's controls with native panels, in a macOS development run
 * PURPOSE  A bar above the window and a drawer in it do the job of the page's own controls.
 * SCOPE    Exports createNativeChrome, for the wiring of the native panels.
 * NOTES    The page hides its controls only when told that a panel is mounted, so none is ever missing.
 */
import type { Send } from "#main/app/channel-registry.ts";
import { SETTINGS_WINDOW } from "#main/app/settings-window.ts";
import {
  computeBarPressAction,
  computeDrawerPressAction,
  mayMount,
  type NativeEnv,
  type NativePanel,
} from "../gates/native-chrome.ts";
import type { MacOverlay } from "../mac-overlay-native/index.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Bounds } from "#main/shell/contract.ts";
import { createNativeCompose, type NativeCompose } from "./compose.ts";

export const PANEL_GUTTER = 12;
const MIN_W = SETTINGS_WINDOW.minWidth;
const BAR = { width: 580, height: 44, gap: 4 } as const;
const DRAWER_HEIGHT = { least: 340, most: 500 } as const;
const DRAWER_TOP_STRIP = 44;
const DRAWER_TOP_GAP = 8;
/** Used when there is no window to align with. */
const FROM_TOP = 100;
/** The drawer's other buttons are no longer used. */
const DRAWER_BUTTON_NAMES = ["send", "cancel", "recap"];

export interface NativeSeat {
  overlay: MacOverlay;
  env: () => NativeEnv;
  settings: () => Settings;
  send: Send;
  /** The main window's bounds, if it exists. */
  windowBounds: () => Bounds | null;
  /** The work area of the main window's display, or of the primary display. */
  workArea: () => Bounds;
}

export interface NativeChrome {
  /** Mounts every panel that is allowed. */
  mountOpen: () => void;
  /** Destroys every panel that is no longer allowed, with its contents. */
  destroyClosed: () => void;
  /** Tells a freshly loaded page which of its controls are native. */
  announce: () => void;
  destroyNativeBar: () => void;
  /** Destroys its contents first. */
  destroyNativeDrawer: () => void;
  compose: NativeCompose;
  /** Shows Cancel beside Send while an answer is being written. */
  setAnswering: (on: boolean) => void;
  mounts: () => {
    nativeBarMounted: boolean;
    nativeDrawerMounted: boolean;
    nativeDrawerButtonsMounted: boolean;
    nativeComposeInputMounted: boolean;
  };
  /** Repositions the panels after the window has moved. */
  follow: () => void;
}

/** Returns false if the settings cannot be read: nothing is mounted on a guess. */
export function isOpen(panel: NativePanel, { env, settings }: NativeSeat): boolean {
  try {
    return mayMount(panel, env(), settings());
  } catch {
    return false;
  }
}

export function createNativeChrome(
  seat: NativeSeat,
  actions: { quit: () => void; ask: (words: string) => void },
): NativeChrome {
  const { overlay, send } = seat;
  const up = { bar: false, drawer: false, buttons: false };
  const compose = createNativeCompose({
    overlay,
    mayMount: () => up.drawer && isOpen("composeInput", seat),
    send,
    ask: actions.ask,
  });

  function barPlace(): { x: number; y: number } {
    const bounds = seat.windowBounds();
    if (!bounds) return { x: 0, y: 0 };
    const { x, y, width } = bounds;
    return { x: Math.round(x + (width - BAR.width) / 2), y: Math.round(y - BAR.height - BAR.gap) };
  }

  function computeDrawerFrame(): Bounds {
    const { windowW, windowH } = seat.settings();
    const barWidth = Math.max(MIN_W, Math.round(windowW || MIN_W));
    const { least, most } = DRAWER_HEIGHT;
    const height = Math.min(most, Math.max(least, windowH || most));
    const area = seat.workArea();
    const anchor = seat.windowBounds() ?? {
      x: area.x + Math.round((area.width - barWidth) / 2),
      y: area.y + FROM_TOP,
    };
    const top = DRAWER_TOP_STRIP + DRAWER_TOP_GAP;
    return {
      x: Math.round(anchor.x - PANEL_GUTTER),
      y: Math.round(anchor.y + top),
      width: barWidth + 2 * PANEL_GUTTER,
      height: Math.max(0, height - top),
    };
  }

  function dispatchNativeBarPress(button: unknown): void {
    const action = computeBarPressAction(button);
    if (action.kind === "delegate-drawer") dispatchNativeDrawerPress(button);
    if (action.kind === "app-quit") actions.quit();
    if (action.kind === "send") send(action.channel, {});
  }

  function dispatchNativeDrawerPress(button: unknown): void {
    const action = computeDrawerPressAction(button);
    // The page sends its own copy of the text, and clears only that copy.
    if (action.kind === "send" && action.channel === "nativeDrawer:send") compose.clear();
    if (action.kind === "send") send(action.channel, {});
    if (action.kind === "send-feature") send(action.channel, { feature: action.feature });
  }

  function mountNativeBar(): void {
    if (up.bar || !isOpen("bar", seat)) return;
    const { x, y } = barPlace();
    if (!overlay.createBar(x, y, BAR.width, BAR.height)) return;
    // This callback also receives the drawer's presses.
    overlay.registerButtonCallback((press: unknown) => {
      if (isRecord(press)) dispatchNativeBarPress(press["button"]);
    });
    up.bar = true;
    send("nativebar:mounted", {});
  }

  function destroyNativeBar(): void {
    if (!up.bar) return;
    overlay.unregisterButtonCallback(); // first, so that a press in flight is ignored
    overlay.destroyBar();
    up.bar = false;
  }

  function mountNativeDrawer(): void {
    if (up.drawer || !isOpen("drawer", seat)) return;
    const { x, y, width, height } = computeDrawerFrame();
    up.drawer = overlay.createDrawer(x, y, width, height);
  }

  function destroyNativeDrawer(): void {
    compose.destroyNativeComposeInput();
    destroyNativeDrawerButtons();
    if (up.drawer) overlay.destroyDrawer();
    up.drawer = false;
  }

  function mountNativeDrawerButtons(): void {
    if (up.buttons || !up.drawer || !isOpen("drawerButtons", seat)) return;
    showButtons((name) => name !== "cancel"); // Cancel appears only during an answer
    up.buttons = true;
    send("nativedrawer:buttons-mounted", {});
  }

  function destroyNativeDrawerButtons(): void {
    if (!up.buttons) return;
    showButtons(() => false);
    up.buttons = false;
    send("nativedrawer:buttons-unmounted", {});
  }

  function showButtons(isShown: (name: string) => boolean): void {
    for (const button of DRAWER_BUTTON_NAMES) {
      overlay.setDrawerButtonState({ button, visible: isShown(button) });
    }
  }

  return {
    compose,
    destroyNativeBar,
    destroyNativeDrawer,
    destroyClosed() {
      if (!isOpen("composeInput", seat)) compose.destroyNativeComposeInput();
      if (!isOpen("drawerButtons", seat)) destroyNativeDrawerButtons();
      if (!isOpen("drawer", seat)) destroyNativeDrawer();
      if (!isOpen("bar", seat)) destroyNativeBar();
    },
    mountOpen() {
      mountNativeBar();
      mountNativeDrawer();
      mountNativeDrawerButtons();
      compose.mountNativeComposeInput();
    },
    announce() {
      if (up.bar) send("nativebar:mounted", {});
      if (up.buttons) send("nativedrawer:buttons-mounted", {});
      if (compose.mounted()) send("nativecompose:mounted", {});
    },
    setAnswering(on) {
      if (up.buttons) overlay.setDrawerButtonState({ button: "cancel", visible: on });
    },
    mounts: () => ({
      nativeBarMounted: up.bar,
      nativeDrawerMounted: up.drawer,
      nativeDrawerButtonsMounted: up.buttons,
      nativeComposeInputMounted: compose.mounted(),
    }),
    follow() {
      if (up.bar) {
        const { x, y } = barPlace();
        overlay.setBarPosition(x, y);
      }
      if (up.drawer) {
        const { x, y } = computeDrawerFrame();
        overlay.setDrawerPosition(x, y);
      }
    },
  };
}
