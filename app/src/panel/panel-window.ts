/**
 * NAME     panel-window: the panel's window, in the corner by the clock
 * PURPOSE  It rises from behind the taskbar, takes the focus only when the user opened it, and closes when they click
 *          elsewhere.
 * SCOPE    Exports createPanelWindow, the host that the transport drives.
 * NOTES    With a solid backdrop the window stays still and its page animates the card. The system's frosted glass
 *          fills the whole window, so there the window has the card's outline and is itself moved.
 */
import type { PanelBackdrop, PanelState, PanelView } from "#bridge/types/panel.ts";
import { BARE_WINDOW, CLEAR, keepOnItsPage, pagePreferences } from "#main/app/page-window.ts";
import { ON_MAC } from "#main/overlay/glass-window.ts";
import type { OverlayArea } from "#main/platform/types.ts";
import { inApp } from "#main/shared/paths.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Shell, ShellWindow } from "#main/shell/contract.ts";
import type { Rect } from "#page/lib/common/geometry.ts";
import { panelShape } from "./gates/panel-shape.ts";
import { viewWidth } from "./gates/panel-size.ts";
import { behind, type Edge, frameFor, onOtherDisplay } from "./gates/taskbar-corner.ts";
import { createGlide, easeIn, easeOut } from "./glide.ts";
import type { PanelHost, PanelHostEvents } from "./transport.ts";
import { APP_NAME } from "./tray.ts";

const CARD_WIDTH_MIN = 120;
const CARD_WIDTH_MAX = 460;
/** How long the page's own card takes to sink. */
const CLOSE_MS = 200;
const RISE_MS = 240;
const SINK_MS = 160;
/** Used until the page reports each view's height. */
const FIRST_HEIGHTS = { compose: 143, status: 40, card: 40 };

export interface PanelWindowDeps {
  shell: Pick<Shell, "BrowserWindow" | "screen">;
  clock: Pick<Clock, "after" | "every">;
  overlay: Pick<OverlayArea, "panelBackdrop" | "bringFront" | "reduceMotion">;
  /** Receives the card's final position, even while it is still rising; null once it closes. */
  stands: (at: Rect | null) => void;
  isTalkOn: () => boolean;
  /** A development run on macOS, where the panel replaces the notch and names that system's keys. */
  isOnMac?: boolean;
}

export function createPanelWindow(
  { onPage, onGone }: PanelHostEvents,
  { shell, clock, overlay, stands, isTalkOn, isOnMac = false }: PanelWindowDeps,
): PanelHost & { readonly window: ShellWindow } {
  const { screen } = shell;
  const backdrop: PanelBackdrop = overlay.panelBackdrop() ?? "solid";
  const win = buildWindow({ shell, isOnMac }, backdrop);
  const heights = { ...FIRST_HEIGHTS };
  let noticeWidth = 0;
  let view: PanelView = "closed";
  let lastEdge: Edge = "bottom";
  let lastShape = "";
  let isRising = false;
  let isUnder = false;
  let isClosed = false;
  /** True until the typing box has the focus. Until then a blur is not a click elsewhere. */
  let isOpening = false;
  let asksForFront = false;
  let cancelHide = () => {};
  const glide = createGlide({
    clock,
    move(to) {
      attempt(() => win.setBounds(to));
      cutOutline(to);
    },
  });

  // ---- position --------------------------------------------------------------------------------------------------------

  function rectFor(shown: PanelView): ReturnType<typeof frameFor> {
    if (shown === "closed") return null;
    const display = attempt(() => screen.getPrimaryDisplay());
    if (!display) return null;
    const width = viewWidth(shown, display.workArea, noticeWidth);
    return frameFor(display, { width, height: heights[shown] }, backdrop);
  }

  function place(): void {
    if (isClosed) return;
    const frame = rectFor(view);
    attempt(() => stands(frame?.card ?? null));
    if (!frame) return;
    lastEdge = frame.edge;
    if (isRising) return;
    attempt(() => win.setBounds(frame.window));
    cutOutline(frame.window);
  }

  /** Setting the shape is slow, so it is cached. The system stores it in pixels, hence the scale in the key. */
  function cutOutline({ width, height }: Rect): void {
    if (backdrop !== "acrylic" || view === "closed") return;
    const scale = attempt(() => screen.getPrimaryDisplay().scaleFactor) ?? 1;
    const shape = `${width}x${height}@${scale}`;
    if (shape === lastShape) return;
    const isCut = attempt(() => (win.setShape(panelShape({ width, height })), true));
    lastShape = isCut ? shape : "";
  }

  /** Drops below the taskbar, so that it covers the part of the card that has not risen yet. */
  function goUnder(): void {
    isUnder = true;
    attempt(() => win.setAlwaysOnTop(false));
  }
  function comeBackOnTop(): void {
    isUnder = false;
    attempt(() => win.setAlwaysOnTop(true, "pop-up-menu"));
  }
  function stopMoving(): void {
    glide.stop();
    isRising = false;
  }

  /** Returns the position behind the taskbar, or null if the window should not slide there. */
  function wayBehind(from: Rect | undefined, edge: Edge): Rect | null {
    const isStill = backdrop !== "acrylic" || attempt(() => overlay.reduceMotion()) === true;
    if (!from || isStill) return null;
    const hidden = behind(from, edge);
    const crosses = attempt(() =>
      onOtherDisplay(hidden, screen.getAllDisplays(), screen.getPrimaryDisplay()),
    );
    return crosses === false ? hidden : null;
  }

  // ---- showing and hiding ------------------------------------------------------------------------------------------------

  function rise(from: Rect, frame: { window: Rect }): void {
    stopMoving();
    isRising = true;
    const start = attempt(() => (win.isVisible() ? win.getBounds() : null)) ?? from;
    const { width, height } = frame.window;
    const first = { x: start.x, y: start.y, width, height };
    attempt(() => win.setBounds(first));
    cutOutline(first);
    goUnder();
    glide.run({
      from: first,
      to: () => rectFor(view)?.window ?? null,
      ms: RISE_MS,
      ease: easeOut,
      done() {
        isRising = false;
        comeBackOnTop();
      },
    });
  }

  function leave(): void {
    const bounds = attempt(() => win.getBounds());
    const way = wayBehind(bounds, lastEdge);
    const hide = () => {
      attempt(() => win.hide());
      if (isUnder) comeBackOnTop();
    };
    stopMoving();
    if (!way || !bounds) {
      cancelHide = clock.after(CLOSE_MS, hide);
      return;
    }
    goUnder();
    glide.run({ from: bounds, to: () => way, ms: SINK_MS, ease: easeIn, done: hide });
  }

  function show({ focus, isMoving }: { focus: boolean; isMoving: boolean }): void {
    if (focus && isOpening) {
      attempt(() => win.show());
      attempt(() => win.focus());
      attempt(() => win.webContents.focus());
    } else if (attempt(() => win.isVisible()) === false) {
      attempt(() => win.showInactive());
      if (isMoving) attempt(() => win.moveTop());
    }
  }

  /**
   * Releases the focus by hiding the window, which is then shown inactive. `blur()` would give the focus to the
   * next window down, which is the taskbar.
   */
  function giveKeyboardBack(): void {
    if (hasFocus()) attempt(() => win.hide());
  }

  /** Windows refuses the foreground to an app that did not receive the last input, so this asks the helper. */
  async function askForFront(): Promise<void> {
    asksForFront = true;
    const handle = attempt(() => win.getNativeWindowHandle());
    const answer = handle && (await overlay.bringFront(handle).catch(() => null));
    asksForFront = false;
    const isFronted = answer?.ok === true && answer.result === "fronted";
    if (isFronted || hasFocus()) isOpening = false;
  }
  function hasFocus(): boolean {
    return attempt(() => win.isFocused()) === true;
  }

  // ---- events ------------------------------------------------------------------------------------------------------------

  function gone(why: string): void {
    if (isClosed) return;
    close();
    onGone(why);
  }
  win.on("closed", () => gone("closed"));
  win.on("unresponsive", () => gone("unresponsive"));
  win.webContents.on("render-process-gone", (_event, { reason }) => gone(reason));
  win.webContents.on("did-fail-load", (_event, _code, description, _url, isMainFrame) => {
    if (isMainFrame) gone(description);
  });
  win.on("focus", () => {
    if (!asksForFront) isOpening = false;
  });
  win.on("blur", () => {
    if (view === "compose" && !isOpening) onPage({ event: "dismiss" });
  });
  screen.on("display-added", place);
  screen.on("display-removed", place);
  screen.on("display-metrics-changed", place);

  function close(): void {
    if (isClosed) return;
    isClosed = true;
    cancelHide();
    stopMoving();
    attempt(() => stands(null));
    screen.removeListener("display-added", place);
    screen.removeListener("display-removed", place);
    screen.removeListener("display-metrics-changed", place);
    if (!win.isDestroyed()) win.destroy();
  }

  const load = isOnMac ? { query: { system: "mac" } } : {};
  win.loadFile(inApp("renderer", "panel.html"), load).catch(() => undefined); // reported by "did-fail-load"

  return {
    window: win,
    close,
    apply({ view: next, model, front = false }) {
      if (isClosed) return;
      const before = view;
      view = next;
      if (view !== "compose") isOpening = false;
      else if (before !== "compose") isOpening = true;
      const frame = rectFor(view);
      const push = () => {
        const edge = frame?.edge ?? "bottom";
        const shown = { view, focus: view === "compose", edge, backdrop, isTalkOn: isTalkOn() };
        const state: PanelState = { ...model, v: 1, ...shown };
        attempt(() => win.webContents.send("panel:state", state));
      };
      if (view === "closed") {
        place();
        push();
        if (before !== "closed") leave();
        return;
      }

      cancelHide();
      const way = before === "closed" ? wayBehind(frame?.window, frame?.edge ?? lastEdge) : null;
      if (way && frame) rise(way, frame);
      else if (!isRising) {
        stopMoving();
        if (isUnder) comeBackOnTop();
      }
      place();
      if (before === "compose" && view !== "compose") giveKeyboardBack();
      show({ focus: view === "compose", isMoving: way !== null });
      if (!front && !asksForFront && hasFocus()) isOpening = false;
      push();
      if (front && view === "compose") void askForFront();
    },
    resize({ height, width }) {
      if (view === "closed") return;
      const wide =
        view === "card" && width
          ? Math.min(CARD_WIDTH_MAX, Math.max(CARD_WIDTH_MIN, width))
          : noticeWidth;
      if (height === heights[view] && wide === noticeWidth) return;
      heights[view] = height;
      noticeWidth = wide;
      place();
    },
  };
}

function buildWindow(
  { shell, isOnMac }: Pick<PanelWindowDeps, "shell" | "isOnMac">,
  backdrop: PanelBackdrop,
): ShellWindow {
  const isGlass = backdrop === "acrylic";
  const win = new shell.BrowserWindow({
    ...BARE_WINDOW,
    title: APP_NAME,
    transparent: !isGlass,
    backgroundColor: CLEAR,
    ...(isGlass && { backgroundMaterial: "acrylic" }),
    ...(isOnMac && { ...ON_MAC, acceptFirstMouse: true }),
    webPreferences: pagePreferences("panel"),
  });
  win.setAlwaysOnTop(true, "pop-up-menu"); // above the taskbar
  keepOnItsPage(win);
  return win;
}
