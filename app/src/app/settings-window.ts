/**
 * NAME     settings-window: where Settings stands, and how its window differs from one that is at home
 * PURPOSE  Settings is an ordinary window that is always wholly on a screen
 * SCOPE    settingsWindowGeometry, applyFirstRunPosture, applySettingsPosture, leaveSettingsPosture, keepToOneSpace
 * NOTES    places are points of the desktop; each property is set on its own, one that is refused costs only itself
 */
import { attempt } from "#main/shared/errors.ts";
import type { Bounds, ShellWindow } from "#main/shell/contract.ts";
import { clamp } from "#page/lib/common/geometry.ts";

export const SETTINGS_WINDOW = {
  width: 960,
  height: 680,
  minWidth: 760,
  minHeight: 520,
  /** Kept free to each edge of the work area. */
  inset: 16,
  title: "Ottervale",
} as const;

export interface SettingsGeometry {
  bounds: Bounds;
  minWidth: number;
  minHeight: number;
}
type Sizes = Pick<SettingsGeometry, "minWidth" | "minHeight">;
type Postured = Pick<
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
  const kept = last && isRectangle(last) && overlap(last, area) ? last : null;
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
export function applyFirstRunPosture(win: Postured | null): void {
  onLive(win, [(it) => it.setAlwaysOnTop(false), keepToOneSpace]);
}

/** Without the flag macOS takes the app's windows and its Dock tile away for a moment, at every call. */
export function keepToOneSpace(win: Postured): void {
  win.setVisibleOnAllWorkspaces(false, { skipTransformProcessType: true });
}

export function applySettingsPosture(
  win: Postured | null,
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

/** Takes back what Settings added; its band and its Spaces come with going home. */
export function leaveSettingsPosture(win: Postured | null, home: Sizes): void {
  onLive(win, [
    (it) => it.setResizable(false),
    (it) => it.setMinimumSize(home.minWidth, home.minHeight),
    (it) => it.setHasShadow(false),
    (it) => it.setTitle(""),
  ]);
}

function onLive(win: Postured | null, steps: ((win: Postured) => void)[]): void {
  if (!win || attempt(() => win.isDestroyed()) !== false) return;
  for (const step of steps) attempt(() => step(win));
}

function isRectangle({ x, y, width, height }: Bounds): boolean {
  return [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0;
}

function overlap(a: Bounds, b: Bounds): boolean {
  const [across, down] = [
    a.x < b.x + b.width && b.x < a.x + a.width,
    a.y < b.y + b.height && b.y < a.y + a.height,
  ];
  return across && down;
}
