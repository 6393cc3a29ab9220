/**
 * NAME     resolve: resolves a reply's reference to one element
 * PURPOSE  A mark uses the control's real rectangle, not the model's estimate.
 * SCOPE    resolveViaLedger, and hitOf for the snap
 * NOTES    A token wins regardless of the label. The label check verifies that the two agree.
 */
import { disambiguate } from "#main/screen/ax/disambiguate.ts";
import { boxCenter, type Box } from "#page/lib/common/geometry.ts";
import { EXACT, normLabel, scoreLabelMatch } from "../ax-ground/index.ts";
import { segmentsOf } from "./rank.ts";
import {
  type Edge,
  EDGES,
  type LedgerHit,
  type LedgerMenu,
  type LedgerTarget,
  type SceneLedger,
  type TargetRef,
} from "./types.ts";

/** Points. */
const EDGE_STRIP = 16;
/**
 * The greatest distance, inclusive, from a handle's centre to the edge line.
 */
const EDGE_HANDLE_TOL = 12;
/**
 * The letter picks the list to search: n for targets, m for menus. Text of another shape is left
 * to the label search.
 */
const LEDGER_TOKEN = /^[nm]\d+$/;

export type Entry = LedgerTarget | LedgerMenu;

/**
 * Rests on the `kind` that buildLedger adds to each menu entry; an entry without it is handled as
 * a control.
 */
export function isMenu(entry: Entry): entry is LedgerMenu {
  return "kind" in entry && entry.kind === "menu";
}

/**
 * Tries the token first and then the label, so a token that matches no entry still resolves if the
 * label does. Returns null when neither finds an entry.
 */
export function resolveViaLedger(
  ref: TargetRef | null | undefined,
  ledger: SceneLedger | null | undefined,
): LedgerHit | null {
  if (!ref || !ledger) return null;
  // An unknown edge becomes undefined, and the hit then covers the whole element.
  const edge = EDGES.find((one) => one === ref.edge);
  const token = ref.token?.trim().toLowerCase() ?? "";
  if (LEDGER_TOKEN.test(token)) {
    const list: readonly Entry[] = token.startsWith("n") ? ledger.targets : ledger.menus;
    const named = list.find((entry) => entry.token === token);
    if (named) return hitOf(named, "token", ledger, edge);
  }
  const label = ref.label?.trim();
  if (!label) return null;
  const { tied, score } = bestNamed(label, ledger);
  const chosen = tied.length > 1 ? breakTie(tied, label, ledger) : tied[0];
  return chosen ? hitOf(chosen, score === EXACT ? "exact" : "fuzzy", ledger, edge) : null;
}

/** Returns all elements tied for the best name match. */
function bestNamed(
  label: string,
  { targets, menus }: SceneLedger,
): { tied: Entry[]; score: number } {
  // The list restarts whenever a higher score turns up: scores 1, 3, 3, 2 leave the two entries
  // with 3. An entry that scores 0 is never kept, so no match gives an empty list.
  let tied: Entry[] = [];
  let score = 0;
  for (const entry of [...targets, ...menus]) {
    const its = scoreOf(entry, label);
    if (its === 0 || its < score) continue;
    if (its > score) tied = [];
    score = its;
    tied.push(entry);
  }
  // an item's own name field does not compete with the item
  const tokens = new Set(tied.map(({ token }) => token));
  // A name field is dropped only if its item is among the tied entries; otherwise it stays as a
  // candidate.
  const isNameField = (entry: Entry): boolean =>
    !isMenu(entry) && !!entry.nameOf && tokens.has(entry.nameOf);
  return { tied: tied.filter((entry) => !isNameField(entry)), score };
}

/**
 * A menu entry can be named by its last segment or by its whole path, and the better score counts.
 */
function scoreOf(entry: Entry, label: string): number {
  if (!isMenu(entry)) return scoreLabelMatch(entry.label, label, { name: true, role: entry.role });
  const as = { name: true, role: "AXMenuItem" };
  const last = segmentsOf(entry.path).at(-1);
  return Math.max(scoreLabelMatch(last, label, as), scoreLabelMatch(entry.path, label, as));
}

function breakTie(
  tied: readonly Entry[],
  label: string,
  { cursorPos, viewBox }: SceneLedger,
): Entry | undefined {
  // ranking uses view-relative coordinates and mutates its input
  const { x: left = 0, y: top = 0 } = viewBox ?? {};
  // With a view that starts at x 1440, an element at 1500 is passed as 60. The copies protect the
  // ledger from the mutation, and `entry` leads back to the original. A control with no stated
  // `enabled` counts as enabled.
  const proxies = tied.map((entry) => ({
    entry,
    label,
    role: isMenu(entry) ? "AXMenuItem" : (entry.role ?? ""),
    enabled: entry.enabled !== false,
    bounds: entry.bounds
      ? { ...entry.bounds, x: entry.bounds.x - left, y: entry.bounds.y - top }
      : null,
  }));
  const pointer = cursorPos && { x: cursorPos.x - left, y: cursorPos.y - top };
  // The fallback is the first tied entry, which is a target if any tied, since bestNamed reads
  // targets before menus.
  return disambiguate(proxies, label, pointer, viewBox)[0]?.entry ?? tied[0];
}

// ---- the hit --------------------------------------------------------------------------------------------------------

export function hitOf(
  entry: Entry,
  match: LedgerHit["match"],
  { targets }: SceneLedger,
  edge?: Edge,
): LedgerHit {
  // Bounds are copied, so changing a hit does not alter the ledger.
  const { token, key = "", bounds } = entry;
  const found = {
    grounded: true,
    match,
    token,
    key,
    bounds: bounds ? { ...bounds } : null,
  } as const;
  // Menu hits ignore `edge`.
  if (isMenu(entry)) {
    const { path, shortcut } = entry;
    const segments = segmentsOf(path);
    const label = segments.at(-1) ?? "";
    const menuBar = barItemOf(segments[0], targets);
    return { ...found, kind: "menu", role: "AXMenuItem", label, path, shortcut, menuBar };
  }
  const hit: LedgerHit = { ...found, kind: "ax", role: entry.role ?? "", label: entry.label ?? "" };
  // An edge can't be placed without bounds, so such a hit is returned whole, with no `edge` set.
  return edge && bounds ? atEdge(hit, bounds, edge, targets) : hit;
}

function barItemOf(
  name: string | undefined,
  targets: readonly LedgerTarget[],
): NonNullable<LedgerHit["menuBar"]> | null {
  const title = targets.find(
    ({ role, label }) => role === "AXMenuBarItem" && normLabel(label) === normLabel(name),
  );
  if (!title) return null;
  const { token, key = "", label = "", bounds } = title;
  return { token, key, label, bounds: bounds ? { ...bounds } : null };
}

/** A handle on that edge takes the mark, so that a later lookup by key finds the handle again. */
function atEdge(
  hit: LedgerHit,
  bounds: Box,
  edge: Edge,
  targets: readonly LedgerTarget[],
): LedgerHit {
  const { x, y, w, h } = bounds;
  // A left or right edge is a vertical line, so distance to it is measured along x; for top and
  // bottom it is along y.
  const isUpright = edge === "left" || edge === "right";
  const line = { left: x, right: x + w, top: y, bottom: y + h }[edge];
  const whole = { edge, elementBounds: { ...bounds } };
  let nearest: { handle: LedgerTarget; at: Box; away: number } | null = null;
  for (const handle of targets) {
    const { role, parent, bounds: at } = handle;
    if (role !== "AXHandle" || parent !== hit.token || !at) continue;
    const away = Math.abs(boxCenter(at)[isUpright ? "x" : "y"] - line);
    // The strict comparison keeps the earlier of two equally near handles.
    if (away <= EDGE_HANDLE_TOL && away < (nearest?.away ?? Infinity))
      nearest = { handle, at, away };
  }
  if (nearest) {
    const { handle, at } = nearest;
    const { token, key = "", role = "", label = "" } = handle;
    // The handle's identity replaces the element's, whose token moves to `parent` and whose box
    // stays in `elementBounds`. `match` still tells how the element was found.
    return { ...hit, ...whole, token, key, role, label, bounds: { ...at }, parent: hit.token };
  }
  // Without a handle, the mark is a strip centred on the edge line. For x 100 and w 200, the right
  // edge is at 300 and the strip runs from 292 to 308 over the full height. The token remains the
  // element's own.
  const start = line - EDGE_STRIP / 2;
  const strip = isUpright ? { x: start, y, w: EDGE_STRIP, h } : { x, y: start, w, h: EDGE_STRIP };
  return { ...hit, ...whole, bounds: strip };
}
