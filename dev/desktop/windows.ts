/**
 * NAME     windows: which app and which window are in front
 * PURPOSE  Windows open, close and come to the front as on a real desktop.
 * SCOPE    createWindows, used by createDesktop. It changes `order`, `minimised`, `front` and `menu` of the state.
 */
import type { DesktopEvent } from "./contract.ts";
import type { DesktopState } from "./drawing/frame.ts";
import type { AppData, WindowData } from "./scene.ts";

export type Windows = ReturnType<typeof createWindows>;

export function createWindows(state: DesktopState, tell: (event: DesktopEvent) => void) {
  const { apps } = state.scene;

  /** Returns the front app if no process is named. */
  function appOf(pid: number | undefined): AppData | null {
    if (pid !== undefined && pid === state.notch?.app.pid) return state.notch.app;
    return pid === undefined ? state.front : (apps.find((app) => app.pid === pid) ?? null);
  }

  function frontWindowOf(app: AppData | null): WindowData | undefined {
    if (app && app === state.notch?.app) return state.notch.window;
    const id = state.order.find(
      (one) => !state.minimised.has(one) && app?.windows.some((window) => window.id === one),
    );
    return app?.windows.find((window) => window.id === id);
  }

  /** Returns the app of the front window, which need not have the focus. */
  const topApp = () => apps.find((app) => app.windows.some((one) => one.id === state.order[0]));

  function raise(window: WindowData, app: AppData): void {
    // a modal sheet stays above its app, and a new one above the last
    const modal = app.windows.find((one) => one.modal && state.order.includes(one.id));
    const isNew = window.modal && !state.order.includes(window.id);
    for (const one of modal && modal !== window && !isNew ? [window, modal] : [window]) {
      state.minimised.delete(one.id);
      state.overOwn.add(one.id);
      state.order = [one.id, ...state.order.filter((id) => id !== one.id)];
    }
    setFront(app);
  }

  /** A window that a background app opens stays behind the front app. */
  function openBehind(window: WindowData, app: AppData): void {
    const others = state.order.filter((id) => id !== window.id);
    const place = others.findIndex((id) => app.windows.some((one) => one.id === id));
    state.order = others.toSpliced(place < 0 ? others.length : place, 0, window.id);
  }

  function setFront(app: AppData | null): void {
    if (state.front === app) return;
    state.front = app;
    state.menu = null;
    if (app) tell({ is: "front", pid: app.pid });
  }

  function bringToFront(app: AppData): void {
    const window =
      frontWindowOf(app) ?? app.windows.find((one) => state.minimised.has(one.id) || !one.modal);
    if (window) raise(window, app);
    else setFront(app);
  }

  function close(id: string): void {
    state.order = state.order.filter((one) => one !== id);
    const next = topApp();
    if (next && !frontWindowOf(state.front)) setFront(next);
  }

  return { appOf, frontWindowOf, topApp, raise, openBehind, setFront, bringToFront, close };
}
