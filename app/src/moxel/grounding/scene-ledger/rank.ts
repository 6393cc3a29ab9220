/**
 * NAME     rank: ranks a scene's elements by relevance to a request
 * PURPOSE  The model gets what is visible, named or near the pointer before the rest of a busy
 *          window.
 * SCOPE    rankControls and rankMenus for the scene block; onScreen; requestWords
 */
import { distScore } from "#main/screen/ax/disambiguate.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { countNamed, normLabel, rankAxTargets, saidWords, wordsOf } from "../ax-ground/index.ts";
import { NAME_FUNCTION_WORDS } from "../ax-ground/role-words.ts";
import type { LedgerMenu, LedgerTarget, SceneLedger } from "./types.ts";

/** An element counts as visible when this fraction of it shows. */
const VISIBLE_MIN = 0.5;
/** Caps how much of a value is compared, since it can hold a whole document. */
const VALUE_READ = 200;

/** The words that a scene's own words are compared with. */
export function requestWords(...texts: readonly string[]): string[] {
  return [...saidWords(texts.join(" "))].filter((word) => !NAME_FUNCTION_WORDS.has(word));
}

/** `words`: the request's words. `said`: the user's utterance, which may name a control exactly. */
export function rankControls(
  ledger: SceneLedger,
  words: readonly string[] = [],
  focusedIndex: number | null = null,
  said = "",
): LedgerTarget[] {
  const { targets, cursorPos, viewBox } = ledger;
  const [wanted, heard] = [new Set(words), saidWords(said)];
  const judged = rankAxTargets(targets, targets.length).map((target) => {
    const { label, help = "", value = "", enabled, selected, win, bounds } = target;
    const named = countNamed(label, heard);
    const keys = [
      onScreen(bounds, ledger) ? 1 : 0,
      enabled !== false || named > 0 ? 1 : 0, // a disabled control still ranks high when the user names it
      selected ? 1 : 0,
      named,
      overlap(`${label} ${help} ${value.slice(0, VALUE_READ)}`, wanted),
      focusedIndex === null || typeof win !== "number" || win === focusedIndex ? 1 : 0,
      distScore({ bounds: bounds ?? null }, cursorPos, viewBox),
    ];
    return { target, keys };
  });
  return judged.sort((a, b) => highestFirst(a.keys, b.keys)).map(({ target }) => target);
}

function highestFirst(a: readonly number[], b: readonly number[]): number {
  for (const [i, key] of a.entries()) {
    const by = (b[i] ?? 0) - key;
    if (by !== 0) return by;
  }
  return 0;
}

export interface MenuTitle {
  /** The token of its menu bar title; empty when the read has none. */
  token: string;
  path: string;
  shortcut: string;
  enabled: boolean;
  bounds: Box | null;
}

export function rankMenus(
  menus: readonly LedgerMenu[],
  words: readonly string[] = [],
  targets: readonly LedgerTarget[] = [],
): { titles: MenuTitle[]; items: LedgerMenu[]; titlesOnly: boolean; total: number } {
  const wanted = new Set(words);
  const listed = menus.filter(({ path }) => segmentsOf(path).length > 0);
  const items = listed.filter(({ path }) => segmentsOf(path).length > 1);
  const barItems = targets.filter(({ role, label }) => role === "AXMenuBarItem" && label);
  const barToken = (name: string): string =>
    barItems.find(({ label }) => normLabel(label) === normLabel(name))?.token ?? "";

  const own = listed
    .filter(({ path }) => segmentsOf(path).length === 1)
    .map((title) => ({ ...title, token: title.token || barToken(title.path) }));
  const names = [
    ...items.map(({ path }) => segmentsOf(path)[0]),
    ...barItems.map((it) => it.label),
  ];
  const derived = own.length ? [] : onceEach(names).map((path) => titled(path, barToken(path)));
  const titles = [...own, ...derived];
  return {
    titles,
    items: items
      .map((item) => ({ item, shared: overlap(item.path, wanted) }))
      .sort((a, b) => b.shared - a.shared)
      .map(({ item }) => item),
    titlesOnly: titles.length > 0 && items.length === 0,
    total: listed.length + derived.length,
  };
}

function titled(path: string, token: string): MenuTitle {
  return { token, path, shortcut: "", enabled: true, bounds: null };
}

function onceEach(names: readonly (string | undefined)[]): string[] {
  const kept = new Map<string, string>();
  for (const name of names) {
    const norm = normLabel(name);
    if (name && norm && !kept.has(norm)) kept.set(norm, name);
  }
  return [...kept.values()];
}

export function segmentsOf(path: string): string[] {
  return path
    .split(">")
    .map((segment) => segment.trim())
    .filter(Boolean);
}

/** How many of the text's words the request has. */
export function overlap(text: string, wanted: ReadonlySet<string>): number {
  if (wanted.size === 0) return 0;
  return new Set(wordsOf(text.toLowerCase().normalize("NFKC")).filter((it) => wanted.has(it))).size;
}

export function onScreen(
  bounds: Box | null | undefined,
  { viewBox }: Pick<SceneLedger, "viewBox">,
): boolean {
  return !!bounds && visibleFraction(bounds, viewBox) >= VISIBLE_MIN;
}

/**
 * Relative to the largest area that could be visible, so that a long page filling the view counts
 * as fully visible.
 */
function visibleFraction(bounds: Box, view: Box | null | undefined): number {
  if (!(bounds.w > 0 && bounds.h > 0)) return 0;
  if (!view) return 1;
  const shown = (at: number, size: number, from: number, room: number): number =>
    Math.max(0, Math.min(at + size, from + room) - Math.max(at, from)) / Math.min(size, room);
  return shown(bounds.x, bounds.w, view.x, view.w) * shown(bounds.y, bounds.h, view.y, view.h);
}
