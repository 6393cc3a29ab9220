/**
 * NAME     elements: the elements of one read, checked and named
 * PURPOSE  What the reader helper sends is rebuilt field by field before anything is made of it.
 * SCOPE    annotate, readBounds; pure
 */
import { browserWindowId } from "#main/shared/browser-window.ts";
import { isRecord, recordsIn, type UnknownRecord } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { BROWSER_IDS } from "../app-table.ts";
import { type Role, roleFor, type RoleFacts } from "./roles.ts";

export interface UiaElement extends Role {
  index: number;
  parent: UiaElement | null;
  /** The window it belongs to; 0 is the front one. */
  win: number;
  label: string;
  name: string;
  value: string;
  help: string;
  /** The control's localized type name. */
  kind: string;
  controlType: string;
  automationId: string;
  className: string;
  focused: boolean;
  selected: boolean;
  enabled: boolean;
  bounds: Box | null;
  display: number | null;
  shortcut: string;
}

/** In `list`, each parent comes before its children. */
export function annotate(list: unknown, app: string): UiaElement[] {
  const sent = recordsIn(list);
  const isBrowser = BROWSER_IDS.includes(browserWindowId(app).toLowerCase());
  const read = isBrowser ? holdersOfNames(sent) : new Set<number>();
  const byIndex = new Map<number, { element: UiaElement; facts: RoleFacts }>();
  return sent.map((one, place) => {
    const index = indexOf(one, place);
    const above = byIndex.get(upOf(one, index) ?? -1);
    const facts = factsOf(one);
    const element = elementOf(one, index, facts, above, read.has(index));
    if (isBrowser) nameAddressBar(element);
    byIndex.set(index, { element, facts });
    return element;
  });
}

export function readBounds(rect: unknown): Box | null {
  const { x, y, w, h } = isRecord(rect) ? rect : {};
  const isSide = (side: unknown) => typeof side === "number" && Number.isFinite(side);
  if (![x, y, w, h].every(isSide)) return null;
  return { x: Number(x), y: Number(y), w: Number(w), h: Number(h) };
}

export function readText(value: unknown): string {
  return typeof value === "string" ? value : "";
}

function elementOf(
  one: UnknownRecord,
  index: number,
  facts: RoleFacts,
  above: { element: UiaElement; facts: RoleFacts } | undefined,
  browser: boolean,
): UiaElement {
  const { role, subrole } = roleFor(facts, { parent: above?.facts, browser });
  const name = readText(one["name"]);
  // The helper reads no passwords; this is a second safeguard.
  const value = facts.password ? "" : readText(one["value"]);
  const win = one["win"];
  const display = one["display"];
  return {
    index,
    parent: above?.element ?? null,
    win: typeof win === "number" ? win : 0,
    role,
    subrole,
    label: name.trim() || (role === "AXStaticText" || role === "AXCell" ? value.trim() : ""),
    name,
    value,
    help: readText(one["help"]),
    kind: readText(one["localizedType"]),
    controlType: facts.controlType ?? "",
    automationId: readText(one["automationId"]),
    className: facts.className ?? "",
    focused: one["focused"] === true,
    selected: one["selected"] === true,
    enabled: one["enabled"] !== false,
    bounds: readBounds(one["rect"]),
    display: typeof display === "number" ? display : null,
    shortcut: readText(one["shortcut"]),
  };
}

function factsOf(one: UnknownRecord): RoleFacts {
  const { patterns, readOnly } = one;
  return {
    controlType: readText(one["controlType"]),
    patterns: Array.isArray(patterns) ? patterns.filter((name) => typeof name === "string") : [],
    password: one["password"] === true,
    modal: one["modal"] === true,
    ariaRole: readText(one["ariaRole"]),
    framework: readText(one["framework"]),
    className: readText(one["className"]),
    ...(typeof readOnly === "boolean" ? { readOnly } : {}),
  };
}

function indexOf({ index }: UnknownRecord, place: number): number {
  return typeof index === "number" && Number.isInteger(index) ? index : place;
}

function upOf({ up }: UnknownRecord, index: number): number | null {
  return typeof up === "number" && Number.isInteger(up) && up >= 0 && up < index ? up : null;
}

/**
 * In a browser, a document with something named in it was read as a page. One with nothing stays a document, so that the
 * agent takes the page as unread.
 */
function holdersOfNames(sent: readonly UnknownRecord[]): Set<number> {
  const ups = new Map(
    sent.map((one, place) => {
      const index = indexOf(one, place);
      return [index, upOf(one, index)] as const;
    }),
  );
  const holders = new Set<number>();
  for (const [place, one] of sent.entries()) {
    if (!readText(one["name"]).trim()) continue;
    let up = ups.get(indexOf(one, place));
    while (typeof up === "number" && !holders.has(up)) {
      holders.add(up);
      up = ups.get(up);
    }
  }
  return holders;
}

/** A Mac's browser names its address bar by the address in it, which is how the page's address is found. */
function nameAddressBar(element: UiaElement): void {
  const address = element.value.trim();
  if (element.role !== "AXTextField" && element.role !== "AXComboBox") return;
  if (!/^(https?:\/\/)?[\p{L}\p{N}.-]+\.\p{L}{2,}(\/\S*)?$/iu.test(address)) return;
  for (let up = element.parent; up; up = up.parent) if (up.role === "AXWebArea") return;
  element.help ||= element.label;
  element.label = address;
}
