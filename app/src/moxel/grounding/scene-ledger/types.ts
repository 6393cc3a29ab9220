/**
 * NAME     types: the scene ledger, one read of an app kept for a turn
 * PURPOSE  what the model names by a short token leads back to one element's exact rectangle
 * SCOPE    whoever makes a ledger or looks something up in it
 * NOTES    every rectangle is in global points. A ledger is never changed; what a plain read doesn't tell is left out
 */
import type { AxBounds } from "#main/screen/ax/reader/types.ts";
import type { Point } from "#main/shell/contract.ts";
import type { Edge } from "#page/lib/moxel/script/beats/beat.ts";
import type { GroundTarget } from "../ax-ground/index.ts";

export { type Edge, EDGES } from "#page/lib/moxel/script/beats/beat.ts";

export interface LedgerTarget extends GroundTarget {
  /** "n" and a number. */
  token: string;
  /** The same for the same element in a later read. */
  key?: string;
  subrole?: string;
  help?: string;
  value?: string;
  selected?: boolean;
  /** Its window's index; null for the menu bar and what hangs from it. */
  win?: number | null;
  /** The token of what encloses it. */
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
  bounds: AxBounds | null;
}

export interface SceneLedger {
  targets: readonly LedgerTarget[];
  menus: readonly LedgerMenu[];
  windows?: readonly { index: number; title: string; bounds: AxBounds | null; focused: boolean }[];
  /** The part of the screen that elements are seen on. */
  viewBox?: AxBounds | null;
  cursorPos?: Point | null;
  /** How the turn's picture lies on the screen; without it no place is mapped. */
  frame?: { resizeScale: number; displayScale: number; displayBounds: Point } | null;
  /** The app's identifier. */
  bundle?: string;
  appName?: string;
  windowTitle?: string;
}

/** As a reply names an element. */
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
  /** Null for an entry of a shut menu. With an edge: the handle there, or a strip along it. */
  bounds: AxBounds | null;

  edge?: Edge;
  /** With an edge: the whole element. */
  elementBounds?: AxBounds;
  /** With a handle: the element's token. */
  parent?: string;

  path?: string;
  shortcut?: string;
  /** The title in the menu bar that the entry hangs from. */
  menuBar?: { token: string; key: string; label: string; bounds: AxBounds | null } | null;
}
