/**
 * NAME     menu-entry: a step that names an entry of a menu
 * PURPOSE  An entry is marked while its menu is open, and nothing else is ever marked in its place.
 * SCOPE    menuEntriesNamed, openMenuEntry; pure
 * NOTES    Only entries that a read shows open have valid bounds. Those of a closed menu keep stale
 *          rectangles.
 */
import type { Box } from "#page/lib/common/geometry.ts";
import type { LedgerMenu, LedgerTarget } from "../../grounding/scene-ledger/index.ts";

export interface MenuRef {
  key?: string | undefined;
  token?: string | undefined;
  label?: string | undefined;
  /** The label is a whole path, as "File > New Folder". */
  isMenuPath?: boolean;
  /** No element of the window has that name. */
  byName?: boolean;
}

/** Returns the distinct menu paths that the reference may mean; empty if it names no menu entry. */
export function menuEntriesNamed(
  { key, token = "", label = "", isMenuPath = false, byName = false }: MenuRef,
  { menus }: { menus: readonly LedgerMenu[] },
): string[] {
  const wanted = menuName(label);
  const entries = menus.filter(({ path }) => path);
  const namedSo = (entry: LedgerMenu): boolean => menuName(lastPart(entry.path)) === wanted;
  const found: LedgerMenu[] = [];
  if (key) found.push(...entries.filter((entry) => entry.key === key));
  if (/^m\d+$/i.test(token)) {
    const fits = (entry: LedgerMenu): boolean =>
      entry.token === token.toLowerCase() && (!wanted || isMenuPath || namedSo(entry));
    found.push(...entries.filter(fits));
  }
  if (wanted && isMenuPath) {
    found.push(...entries.filter(({ path }) => menuName(path) === wanted));
  } else if (wanted && byName) found.push(...entries.filter(namedSo));
  return [...new Set(found.map(({ path }) => path))];
}

export interface OpenEntry {
  path: string;
  /** In global points. */
  bounds: Box;
  token: string | null;
  key: string | null;
}

/** Also returns null when two entries with that path are open, or when the read has no menu bar. */
export function openMenuEntry(
  paths: readonly string[],
  targets: readonly (LedgerTarget & { path?: string })[],
): OpenEntry | null {
  const wanted = paths.map(menuName);
  const bar = targets.filter(({ role }) => role === "AXMenuBarItem");
  // macOS menus belong to no window; on Windows they do, and their paths start with its names
  const isInWindow = !bar.some(isFree);
  if (bar.length === 0) return null;
  const open = targets.flatMap((target): OpenEntry[] => {
    const { role, path, label = "", bounds, token, key } = target;
    if (role !== "AXMenuItem" || !path || !(isInWindow || isFree(target))) return [];
    if (!bounds || bounds.w <= 0 || bounds.h <= 0) return [];
    const whole = `${path} > ${label}`;
    const name = menuName(whole);
    const at = wanted.findIndex(
      (one) => one === name || (isInWindow && name.endsWith(` > ${one}`)),
    );
    if (at < 0) return [];
    return [{ path: paths[at] ?? whole, bounds, token: token || null, key: key || null }];
  });
  return open.length === 1 ? (open[0] ?? null) : null;
}

function isFree({ win = null }: LedgerTarget): boolean {
  return win === null;
}

export function lastPart(path: string): string {
  return path.slice(path.lastIndexOf(">") + 1).trim();
}

/** "Save As…" and "save as..." are one name. */
export function menuName(name: string): string {
  return name
    .toLowerCase()
    .replace(/(?:…|\.\.\.)\s*$/, "")
    .replace(/\s+/g, " ")
    .trim();
}
