/**
 * NAME     find-again: an element that a line names, on the screen as it is now
 * PURPOSE  a mark follows its control when the window has moved, scrolled or changed, and is left out when it has gone
 * SCOPE    findAgain, whosePrivateName; pure
 * NOTES    a token holds within its own read alone; what the element was in that read finds it in this one
 */
import { namedBy } from "../../grounding/ax-ground/index.ts";
import { labelCheckedHit } from "../../grounding/label-check/index.ts";
import {
  type LedgerHit,
  onScreen,
  ownNameInList,
  resolveViaLedger,
  type SceneLedger,
} from "../../grounding/scene-ledger/index.ts";
import type { Point } from "#main/shell/contract.ts";
import { holdsPoint } from "#page/lib/common/geometry.ts";
import {
  menuEntriesNamed,
  menuName,
  type MenuRef,
  type OpenEntry,
  openMenuEntry,
} from "./menu-entry.ts";

/** As a painted line names it. */
export interface TargetAsked extends Pick<MenuRef, "key" | "token" | "label"> {
  edge?: string | undefined;
}

export type Found =
  | { is: "menu"; entry: OpenEntry }
  | { is: "element"; hit: LedgerHit }
  /** An entry of a menu that is shut: nothing else stands in for it. */
  | { is: "shut-menu" }
  /** It is there, but not to be seen. */
  | { is: "off-screen" };

/** Null: the read knows nothing of it. `known`: the read that the line was written about. */
export function findAgain(
  asked: TargetAsked,
  now: SceneLedger,
  known: SceneLedger | null,
): Found | null {
  const { token = "", label = "", edge } = asked;
  const windows: SceneLedger = { ...now, menus: [] };
  const key = asked.key || known?.targets.find((one) => one.token === token)?.key;
  const byKey = key ? hitWithKey(key, asked, windows) : null;
  const kept = asked.key ? byKey : labelCheckedHit(byKey, label, edge, windows);
  if (!kept) {
    const entry = menuStep(asked, now);
    if (entry) return entry;
  }
  const hit = kept ?? resolveViaLedger({ label, edge }, windows);
  if (!hit?.bounds) return null;
  return isSeen(hit, now) ? { is: "element", hit } : { is: "off-screen" };
}

function menuStep(asked: TargetAsked, now: SceneLedger): Found | null {
  const { label = "" } = asked;
  const isOfWindow = ({ role }: { role?: string }): boolean => role !== "AXMenuItem";
  const name = menuName(label);
  const byName = !now.targets.some((one) => isOfWindow(one) && menuName(one.label ?? "") === name);
  const ref = { ...asked, isMenuPath: label.includes(" > "), byName };
  const paths = menuEntriesNamed(ref, now);
  if (paths.length === 0) return null;
  const entry = openMenuEntry(paths, now.targets);
  return entry ? { is: "menu", entry } : { is: "shut-menu" };
}

/** Of several alike the name decides, by where the user is. */
function hitWithKey(
  key: string,
  { label, edge }: TargetAsked,
  ledger: SceneLedger,
): LedgerHit | null {
  const alike = ledger.targets.filter((one) => one.key === key);
  const [only] = alike;
  if (alike.length > 1) return resolveViaLedger({ label: label || only?.label, edge }, ledger);
  return only ? resolveViaLedger({ token: only.token, edge }, ledger) : null;
}

/** A page goes on beneath the edge of its window. */
function isSeen({ token, bounds }: LedgerHit, ledger: SceneLedger): boolean {
  const { targets, windows = [] } = ledger;
  const win = targets.find((one) => one.token === token)?.win;
  const window = windows.find(({ index }) => index === win)?.bounds ?? null;
  return onScreen(bounds, ledger) && onScreen(bounds, { viewBox: window });
}

/** The name of a file or a friend at that place, which the user's words never said. */
export function whosePrivateName(at: Point, said: string, ledger: SceneLedger): string {
  for (const target of ledger.targets) {
    if (!target.bounds || !holdsPoint(target.bounds, at)) continue;
    const name = ownNameInList(target, ledger);
    if (name && namedBy(name, said) === 0) return name;
  }
  return "";
}
