/**
 * NAME     native-chrome: decides when the native panels may be mounted, and what their buttons do
 * PURPOSE  A panel is mounted only if all its prerequisites hold; otherwise the page keeps its own controls.
 * SCOPE    Exports mayMount, computeMountTransition, computeBarPressAction and computeDrawerPressAction.
 */
import { NATIVE_PANELS } from "#page/lib/common/native-panels.ts";

/** Read afresh for every decision. */
export interface NativeEnv {
  isMac: boolean;
  /** The native addon has loaded. */
  macOverlayAvailable: boolean;
  /** This is a development run with the native UI enabled. */
  nativeUiDev: boolean;
}

/** The settings that each panel needs: its own and those of its containers. */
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

/** Native-only mode needs all of these. A change to any can mount or unmount a panel. */
export const REQUIRED_SETTINGS: readonly SurfaceFlag[] = NATIVE_PANELS;

export function mayMount(panel: NativePanel, env: NativeEnv, flags: SurfaceFlags): boolean {
  const isHere = env.isMac && env.macOverlayAvailable && env.nativeUiDev;
  return isHere && NEEDS[panel].every((flag) => Boolean(flags[flag]));
}

/** Saving the same value again is not a transition. */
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
  // runs Moxel, as the shortcut does
  ["drawer:recap", { kind: "send-feature", channel: "nativeDrawer:run", feature: "moxel" }],
]);
