/**
 * NAME     settings-window: bounds and window properties of the Settings window
 * PURPOSE  Settings is an ordinary window that is always wholly on a screen.
 * SCOPE    settingsWindowGeometry, applyFirstRunPosture, applySettingsPosture, leaveSettingsPosture, keepToOneSpace
 * NOTES    Coordinates are desktop points. Each property is set separately, so that one failure
 *          does not affect the others.
 */
import { attempt } from "#main/shared/errors.ts";
import type { Bounds, ShellWindow } from "#main/shell/contract.ts";
import { clamp, rectsIntersect } from "#page/lib/common/geometry.ts";

export const SETTINGS_WINDOW = {
  width: 960,
  height: 680,
  minWidth: 760,
  minHeight: 520,
  /** Margin to each edge of the work area. */
  inset: 16,
  title: "Ottervale",
} as const;

export interface SettingsGeometry {
  bounds: Bounds;
  minWidth: number;
  minHeight: number;
}
type Sizes = Pick<SettingsGeometry, "minWidth" | "minHeight">;
type PostureWindow = Pick<
  ShellWindow,
  | "isDestroyed"
  | "setAlwaysOnTop"
  | "setVisibleOnAllWorkspaces"
  | "setResizable"
  | "setMinimumSize"
  | "setHasShadow"
  | "setTitle"
>;

/** `last`: where the window was when Settings last closed. */
export function settingsWindowGeometry({
  workArea: area,
  last,
}: {
  workArea: Bounds;
  last?: Bounds | null;
}): SettingsGeometry {
  const { inset } = SETTINGS_WINDOW;
  const maxWidth = Math.max(1, Math.floor(area.width - 2 * inset));
  const maxHeight = Math.max(1, Math.floor(area.height - 2 * inset));
  const minWidth = Math.min(SETTINGS_WINDOW.minWidth, maxWidth);
  const minHeight = Math.min(SETTINGS_WINDOW.minHeight, maxHeight);
  const kept = last && isRectangle(last) && rectsIntersect(last, area) ? last : null;
  const size = kept ?? SETTINGS_WINDOW;
  const width = clamp(Math.round(size.width), minWidth, maxWidth);
  const height = clamp(Math.round(size.height), minHeight, maxHeight);
  const inside = (at: number, from: number, room: number, length: number) =>
    clamp(Math.round(at), from + inset, from + Math.max(inset, room - inset - length));
  const at = kept
    ? {
        x: inside(kept.x, area.x, area.width, width),
        y: inside(kept.y, area.y, area.height, height),
      }
    : {
        x: Math.round(area.x + (area.width - width) / 2),
        y: Math.round(area.y + (area.height - height) / 2),
      };
  return { bounds: { ...at, width, height }, minWidth, minHeight };
}

/** The system's own permission windows must be able to come in front. */
export function applyFirstRunPosture(win: PostureWindow | null): void {
  onLive(win, [(it) => it.setAlwaysOnTop(false), keepToOneSpace]);
}

/** Without the flag, macOS briefly hides the app's windows and Dock tile on every call. */
export function keepToOneSpace(win: PostureWindow): void {
  win.setVisibleOnAllWorkspaces(false, { skipTransformProcessType: true });
}

export function applySettingsPosture(
  win: PostureWindow | null,
  { minWidth, minHeight }: Sizes = SETTINGS_WINDOW,
): void {
  applyFirstRunPosture(win);
  onLive(win, [
    (it) => it.setResizable(true),
    (it) => it.setMinimumSize(minWidth, minHeight),
    (it) => it.setHasShadow(true),
    (it) => it.setTitle(SETTINGS_WINDOW.title),
  ]);
}

/** Undoes the Settings posture. The window level and Spaces are restored on returning home. */
export function leaveSettingsPosture(win: PostureWindow | null, home: Sizes): void {
  onLive(win, [
    (it) => it.setResizable(false),
    (it) => it.setMinimumSize(home.minWidth, home.minHeight),
    (it) => it.setHasShadow(false),
    (it) => it.setTitle(""),
  ]);
}

function onLive(win: PostureWindow | null, steps: ((win: PostureWindow) => void)[]): void {
  if (!win || attempt(() => win.isDestroyed()) !== false) return;
  for (const step of steps) attempt(() => step(win));
}

function isRectangle({ x, y, width, height }: Bounds): boolean {
  return [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0;
}
