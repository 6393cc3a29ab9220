/**
 * NAME     overlay-layer: decides an overlay's place in the window order
 * PURPOSE  Overlays are above every app, but never cover the system's settings or prompts.
 * SCOPE    Exports planOverlayLayer, overlayBand, bandTable and PROTECTED_BUNDLES.
 *          present-window applies the plan.
 */
import type { Rect } from "#page/lib/common/geometry.ts";

const LAYER_REASONS = [
  "present",
  "display-change",
  "app-active",
  "app-inactive",
  "other-app",
  "space-change",
  "wake",
  "tick",
  "focus-release",
] as const;
export type LayerReason = (typeof LAYER_REASONS)[number];

/** After these events another window may be above the overlay. The periodic tick does not reorder. */
const FRONT_REASONS: ReadonlySet<LayerReason> = new Set(
  LAYER_REASONS.filter((reason) => reason !== "present" && reason !== "tick"),
);

export interface Band {
  readonly onTop: boolean;
  readonly level: "normal" | "floating" | "screen-saver";
  readonly relativeLevel: number;
}
/** Above the apps, yet under the Dock, the menu bar and the system's dialogs. */
const TOP_BAND: Band = { onTop: true, level: "floating", relativeLevel: 1 };
/** Above the taskbar. */
const WINDOWS_TOP_BAND: Band = { onTop: true, level: "screen-saver", relativeLevel: 0 };
const YIELD_BAND: Band = { onTop: false, level: "normal", relativeLevel: 0 };

export interface BandTable {
  readonly top: Band;
  readonly yield: Band;
  /** Whether each window must be told to appear on every Space. */
  readonly workspaces: boolean;
}
const BAND_TABLES = {
  ladder: { top: TOP_BAND, yield: YIELD_BAND, workspaces: true },
  "two-band": { top: WINDOWS_TOP_BAND, yield: YIELD_BAND, workspaces: false },
} as const satisfies Record<string, BandTable>;

export function bandTable(name: unknown): BandTable {
  return name === "two-band" ? BAND_TABLES["two-band"] : BAND_TABLES.ladder;
}

/** System Settings, and the apps that show macOS's own prompts. On Windows, Settings asks nothing that Moxel could cover. */
export const PROTECTED_BUNDLES: ReadonlySet<string> = new Set([
  "com.apple.systempreferences",
  "com.apple.systemsettings",
  "com.apple.securityagent",
  "com.apple.usernotificationcenter",
  "com.apple.coreservices.uiagent",
  "com.apple.accessibility.universalaccessauthwarn",
  "com.apple.universalaccessauthwarn",
  "com.apple.localauthentication.uiagent",
  "com.apple.loginwindow",
]);
const PROTECTED_WINDOWS_APPS: ReadonlySet<string> = new Set([
  "credentialuibroker.exe",
  "consent.exe",
  "logonui.exe",
]);

function isProtectedBundle(id: string | null): boolean {
  const known = id?.toLowerCase() ?? "";
  return PROTECTED_BUNDLES.has(known) || PROTECTED_WINDOWS_APPS.has(known);
}

/** A snapshot of one window. */
export interface LayerState {
  reason: LayerReason;
  exists: boolean;
  /** It has had its one activating show. */
  presented: boolean;
  visible: boolean;
  hostsResident: boolean;
  residentWanted: boolean;
  /** Ordered out so that the system's windows can be seen. */
  yieldHidden: boolean;
  firstRunPending: boolean;
  frontmostBundle: string | null;
  table: unknown;
  bounds: Rect | null;
  displayBounds: Rect | null;
}

/** `hide` means that the overlay must not be visible at all. */
export function overlayBand(
  state: Pick<LayerState, "firstRunPending" | "frontmostBundle" | "table">,
): { band: Band; hide: boolean } {
  const table = bandTable(state.table);
  // Checked first: during setup the user grants permissions in System Settings.
  if (isProtectedBundle(state.frontmostBundle)) return { band: table.yield, hide: true };
  return { band: state.firstRunPending ? table.yield : table.top, hide: false };
}

/** One window call. */
export type LayerStep =
  | { op: "hide" | "present" | "front" }
  | { op: "workspaces"; visibleOnFullScreen: true; skipTransformProcessType: true }
  | ({ op: "level" } & Band)
  | { op: "bounds"; bounds: Rect };

export function planOverlayLayer(state: LayerState): LayerStep[] {
  const { reason, visible } = state;
  if (!LAYER_REASONS.includes(reason))
    throw new TypeError(`unknown overlay layer reason: ${String(reason)}`);
  if (!state.exists) return [];
  const { band, hide } = overlayBand(state);
  const steps: LayerStep[] = [];
  if (hide && visible && reason !== "present") steps.push({ op: "hide" });
  if (bandTable(state.table).workspaces) {
    // without the second flag the app's Dock tile would blink
    steps.push({ op: "workspaces", visibleOnFullScreen: true, skipTransformProcessType: true });
  }
  steps.push({ op: "level", ...band });
  const frame = wholeRect(state.displayBounds);
  if (frame && !sameRect(frame, state.bounds)) steps.push({ op: "bounds", bounds: frame });
  if (reason === "present" || !band.onTop) return steps;

  const wanted = (state.hostsResident && state.residentWanted) || state.yieldHidden;
  if (wanted && !visible) steps.push({ op: "present" });
  // Showing a window that other code has already shown would activate the app.
  else if (visible && state.presented && FRONT_REASONS.has(reason)) steps.push({ op: "front" });
  return steps;
}

function wholeRect(rect: Rect | null): Rect | null {
  if (!rect) return null;
  const { x, y, width, height } = rect;
  const isWhole = [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0;
  return isWhole ? { x, y, width, height } : null;
}

/** The system rounds a frame to whole points. */
function sameRect(a: Rect, b: Rect | null): boolean {
  return (
    !!b &&
    Math.abs(a.x - b.x) < 1 &&
    Math.abs(a.y - b.y) < 1 &&
    Math.abs(a.width - b.width) < 1 &&
    Math.abs(a.height - b.height) < 1
  );
}
