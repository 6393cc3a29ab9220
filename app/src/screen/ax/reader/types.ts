/**
 * NAME     types: the results of reading another app
 * PURPOSE  Pointing, guiding, typing and dictation all know the screen by the same records.
 * SCOPE    every consumer of the accessibility reader
 * NOTES    Bounds are global device-independent points, never scaled. A read that could not be made
 *          has `available` false, a `reason` or an `error`, and its other fields empty. Records may
 *          be shared by callers: read only.
 */
import type { Box } from "#page/lib/common/geometry.ts";

/** The native readers cut an element's value to this length, in UTF-16 units. */
export const READ_VALUE_MAX = 4000;

/** An element of the frontmost read. */
export interface AxFrontTarget {
  /** Valid only within one read. */
  token: string;
  /** In macOS's vocabulary on every system: `AXButton`, `AXTextField` … */
  role: string;
  label: string;
  help: string;
  subrole: string;
  focused: boolean;
  enabled: boolean;
  bounds: Box | null;
}

/** An element of a scene. Extra fields from the reader are preserved. */
export interface AxTarget extends AxFrontTarget {
  /** The system's human-readable description of its role. */
  roleDesc: string;
  value: string;
  selected: boolean;
  /** The `index` of its window. */
  win: number | null;
  /** The token of the enclosing element. */
  parent: string | null;
  /** On the name field of a layout item: the item's token, so that its name finds the item and not the field. */
  nameOf: string | null;
  /** The names of its ancestors, outermost first, joined by " > ". */
  path: string;
  /** The same element has the same key in every read. */
  key: string;
  nativeRole?: unknown;
  nativeId?: unknown;
  display?: unknown;
}

export interface AxWindow {
  index: number;
  title: string;
  bounds: Box | null;
  focused: boolean;
  role?: unknown;
  subrole?: unknown;
  id?: unknown;
  display?: unknown;
  modal?: unknown;
}

export interface AxMenuEntry {
  token: string;
  /** "File > New Folder" */
  path: string;
  shortcut: string;
  enabled: boolean;
  /** Only while the menu is open. */
  bounds: Box | null;
  key: string;
}

export function sceneTargetKey(of: Pick<AxTarget, "win" | "role" | "label" | "path">): string {
  return JSON.stringify([of.win, of.role, of.label, of.path]);
}

/** The key of the same element in a read where its window has this index. */
export function keyInWindow(key: string, win: number): string {
  return key.replace(/^\[[^,]*/, `[${win}`);
}

export function sceneMenuKey(path: string): string {
  return `menu:${path}`;
}

interface Read {
  available: boolean;
  /** Whether the Accessibility permission is granted. */
  granted: boolean;
  /** One of the codes listed in index.ts. */
  reason?: string;
  /** The error message from the transport or the reader. */
  error?: string;
  /** The app's identifier. */
  app: string;
}

export interface AxFrontmostRead extends Read {
  pid: number | null;
  /** The address shown in the window's address bar. */
  url: string;
  /** The read turned this browser's accessibility on. */
  wokenForChromium: boolean;
  scale: number;
  windowBounds: Box | null;
  windowTitle?: string;
  targets: AxFrontTarget[];
}

/** A scene as parsed from the reader's document. */
export interface SceneRecord {
  granted: boolean;
  /** 0 when unknown. */
  pid: number;
  app: string;
  appName: string;
  url: string;
  wokenForChromium: boolean;
  scale: number;
  windowTitle: string;
  docTitle: string;
  windowBounds: Box | null;
  windows: AxWindow[];
  targets: AxTarget[];
  menus: AxMenuEntry[];
}

export interface AxScene extends SceneRecord, Read {
  /** How long the read took. */
  ms: number;
  menusSource: "live" | "cache" | "none";
  /** With a wake wait: a woken browser's page came within it. */
  pageFound?: boolean;
  /** With a wake wait: whether the browser's accessibility was on before. */
  manualWas?: boolean | null;
}

export const SECURE_BY = ["input", "role", "both", "unknown"] as const;
export const SELECTION_SOURCES = ["selected-text", "text-marker"] as const;

export interface AxSelection extends Read {
  pid: number | null;
  /** Never of a password field. */
  text: string;
  truncated: boolean;
  /** The reader refused: a password field, or secure keyboard entry. */
  secure: boolean;
  secureBy?: (typeof SECURE_BY)[number];
  source: (typeof SELECTION_SOURCES)[number] | "none";
  /** Role of the focused element. */
  role: string;
  field?: { frame: Box | null; window: Box | null; id: string };
  /** The app reported its focused element only after its page was requested. */
  late?: true;
}

export interface AxFront extends Read {
  appName: string;
  pid: number | null;
}
