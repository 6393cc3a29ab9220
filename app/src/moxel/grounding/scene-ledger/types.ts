/**
 * NAME     types: the scene ledger, one read of an app kept for a turn
 * PURPOSE  What the model names by a short token leads back to one element's exact rectangle.
 * SCOPE    Types for code that builds or queries a ledger.
 * NOTES    Rectangles are in global points. A ledger is immutable. Fields that a plain read lacks
 *          are omitted.
 */
import type { Point } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { Edge } from "#page/lib/moxel/script/beats/beat.ts";
import type { GroundTarget } from "../ax-ground/index.ts";

export { type Edge, EDGES } from "#page/lib/moxel/script/beats/beat.ts";

export interface LedgerTarget extends GroundTarget {
  /** "n" and a number. */
  token: string;
  /** Stable across reads of the same element. */
  key?: string;
  subrole?: string;
  help?: string;
  value?: string;
  selected?: boolean;
  /** It has the keyboard. */
  focused?: boolean;
  /** Its window's index; null for the menu bar and its menus. */
  win?: number | null;
  /** The token of the enclosing element. */
  parent?: string | null;
  /** On a layout item's name field: the item's token. */
  nameOf?: string | null;
}

export interface LedgerMenu {
  /** "m" and a number. */
  token: string;
  key: string;
  kind: "menu";
  /** "File > New Folder" */
  path: string;
  shortcut: string;
  enabled: boolean;
  /** Only while its menu is open. */
  bounds: Box | null;
}

export interface SceneLedger {
  targets: readonly LedgerTarget[];
  menus: readonly LedgerMenu[];
  windows?: readonly { index: number; title: string; bounds: Box | null; focused: boolean }[];
  /** The visible part of the screen. */
  viewBox?: Box | null;
  cursorPos?: Point | null;
  /** Maps the turn's screenshot to the screen. Without it no coordinates are converted. */
  frame?: { resizeScale: number; displayScale: number; displayBounds: Point } | null;
  /** The app's identifier. */
  bundle?: string;
  appName?: string;
  windowTitle?: string;
}

/** A reply's reference to an element. */
export interface TargetRef {
  token?: string | null | undefined;
  label?: string | null | undefined;
  edge?: string | null | undefined;
}

export interface LedgerHit {
  kind: "ax" | "menu";
  grounded: true;
  match: "token" | "exact" | "fuzzy" | "snap";
  token: string;
  key: string;
  role: string;
  /** A menu entry's is the last part of its path. */
  label: string;
  /** Null for an entry of a closed menu. With an edge: the handle there, or a strip along it. */
  bounds: Box | null;

  edge?: Edge;
  /** With an edge: the whole element. */
  elementBounds?: Box;
  /** With a handle: the element's token. */
  parent?: string;

  path?: string;
  shortcut?: string;
  /** The menu bar title that the entry belongs to. */
  menuBar?: { token: string; key: string; label: string; bounds: Box | null } | null;
}
