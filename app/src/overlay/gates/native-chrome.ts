/**
 * NAME     native-chrome: when the native panels may stand, and what their buttons do
 * PURPOSE  a panel stands only with everything it needs; until then the page keeps its own controls
 * SCOPE    mayMount, computeMountTransition, computeBarPressAction, computeDrawerPressAction
 */

/** Read afresh for every decision. */
export interface NativeEnv {
  isMac: boolean;
  /** The native addon has loaded. */
  macOverlayAvailable: boolean;
  /** A development run that wants them. */
  nativeUiDev: boolean;
}

/** What each panel needs to be on, itself and whatever it lies in. */
const NEEDS = {
  bar: ["nativeBar"],
  drawer: ["nativeDrawerShell"],
  drawerButtons: ["nativeDrawerShell", "nativeDrawerContent", "nativeDrawerButtons"],
  composeInput: [
    "nativeDrawerShell",
    "nativeDrawerContent",
    "nativeDrawerButtons",
    "nativeComposeInput",
  ],
  settings: ["nativeSettings"],
} as const;
export type NativePanel = keyof typeof NEEDS;
export type SurfaceFlag = (typeof NEEDS)[NativePanel][number];
export type SurfaceFlags = Readonly<Record<SurfaceFlag, boolean>>;

/** Native-only mode needs them all. A change of any may bring a panel up or take it down. */
export const REQUIRED_SETTINGS: readonly SurfaceFlag[] = [
  "nativeBar",
  "nativeDrawerShell",
  "nativeDrawerContent",
  "nativeDrawerButtons",
  "nativeComposeInput",
  "nativeSettings",
];

export function mayMount(panel: NativePanel, env: NativeEnv, flags: SurfaceFlags): boolean {
  const isHere = env.isMac && env.macOverlayAvailable && env.nativeUiDev;
  return isHere && NEEDS[panel].every((flag) => Boolean(flags[flag]));
}

/** A value that is sent again is no change. */
export function computeMountTransition(
  before: Partial<SurfaceFlags>,
  change: Partial<SurfaceFlags>,
  flag: SurfaceFlag,
): "mount" | "destroy" | "noop" {
  const next = change[flag];
  if (next === undefined || next === (before[flag] ?? false)) return "noop";
  return next ? "mount" : "destroy";
}

export type BarPress =
  | { kind: "delegate-drawer" | "app-quit" | "bar-toggle" | "noop" }
  | { kind: "send"; channel: "nativeBar:openSettings" | "nativeBar:captureToggle" };

export function computeBarPressAction(button: unknown): BarPress {
  if (typeof button !== "string") return { kind: "noop" };
  if (button.startsWith("drawer:")) return { kind: "delegate-drawer" };
  return BAR_PRESSES.get(button) ?? { kind: "noop" };
}

const BAR_PRESSES = new Map<string, BarPress>([
  ["x", { kind: "app-quit" }],
  ["hide", { kind: "bar-toggle" }],
  ["gear", { kind: "send", channel: "nativeBar:openSettings" }],
  ["listen", { kind: "send", channel: "nativeBar:captureToggle" }],
]);

export type DrawerPress =
  | { kind: "noop" }
  | { kind: "send"; channel: "nativeDrawer:send" | "nativeDrawer:cancel" }
  | { kind: "send-feature"; channel: "nativeDrawer:run"; feature: "moxel" };

export function computeDrawerPressAction(button: unknown): DrawerPress {
  return (typeof button === "string" && DRAWER_PRESSES.get(button)) || { kind: "noop" };
}

const DRAWER_PRESSES = new Map<string, DrawerPress>([
  ["drawer:send", { kind: "send", channel: "nativeDrawer:send" }],
  ["drawer:cancel", { kind: "send", channel: "nativeDrawer:cancel" }],
  // his own key
  ["drawer:recap", { kind: "send-feature", channel: "nativeDrawer:run", feature: "moxel" }],
]);
