/**
 * NAME     choose: the kind of mark that suits a thing
 * PURPOSE  Picks a default: a button is ringed, words are underlined and a panel is framed.
 * SCOPE    chooseKind, isFieldRole, Target, MarkContext
 * NOTES    Sizes are judged in points, so that a control gets the same mark on every display.
 */
import type { ColorWord } from "../../script/beats/beat.ts";
import { type Box, okBox, scaleOf } from "#page/lib/common/geometry.ts";
import type { MarkKind } from "./mark.ts";

export interface Target {
  box?: Box;
  /** As macOS names it ("AXButton"); Windows roles arrive translated. */
  role?: string;
  /** An edge or handle of the thing was asked for. */
  edge?: string;
  label?: string;
  key?: string;
  token?: string;
}

export interface MarkContext {
  intent?: string;
  step?: number;
  viewBox?: { w: number; h: number };
  /** The screen's edge cuts the thing off. */
  clipped?: boolean;
  /** Native pixels per point. */
  k?: number;
  color?: ColorWord;
  /** The kind asked for by name. */
  kind?: string;
  /** The height of the macOS menu bar, native pixels; 0 elsewhere. */
  menuBar?: number;
}

/** In points. */
const HAIRLINE_PT = 16;
const TINY_PT = 9;
const RING_MAX_PT = 72;
const WIDE_PT = 140;
const HAIRLINE_ASPECT = 3;
const REGION_SHARE = 0.08;

type RoleClass = "text" | "field" | "row" | "control" | "region" | "handle";
const ROLES: Readonly<Record<RoleClass, readonly string[]>> = {
  text: ["AXStaticText", "AXText", "AXLink", "AXHeading"],
  field: [
    "AXTextField",
    "AXTextArea",
    "AXSearchField",
    "AXSecureTextField",
    "AXComboBox",
    "AXDateField",
    "AXTimeField",
  ],
  row: ["AXRow", "AXOutlineRow", "AXCell", "AXMenuItem", "AXMenuBarItem"],
  control: [
    "AXButton",
    "AXImage",
    "AXCheckBox",
    "AXRadioButton",
    "AXPopUpButton",
    "AXMenuButton",
    "AXSwitch",
    "AXTab",
    "AXSlider",
    "AXIncrementor",
    "AXColorWell",
    "AXDisclosureTriangle",
    "AXDockItem",
  ],
  region: [
    "AXGroup",
    "AXRadioGroup",
    "AXTabGroup",
    "AXSplitGroup",
    "AXScrollArea",
    "AXLayoutArea",
    "AXWebArea",
    "AXToolbar",
    "AXList",
    "AXTable",
    "AXOutline",
    "AXBrowser",
    "AXColumn",
    "AXGrid",
    "AXMenu",
    "AXSheet",
    "AXDrawer",
    "AXWindow",
    "AXDialog",
    "AXDocument",
  ],
  handle: ["AXSplitter", "AXHandle", "AXGrowArea", "AXScrollBar", "AXRulerMarker"],
};
const CLASS_OF: ReadonlyMap<string, RoleClass> = new Map(
  (["text", "field", "row", "control", "region", "handle"] as const).flatMap((name) =>
    ROLES[name].map((role) => [role, name] as const),
  ),
);

/** True for what the user types into. */
export function isFieldRole(role = ""): boolean {
  return CLASS_OF.get(role) === "field";
}

export function chooseKind(target: Target, context: MarkContext = {}): MarkKind {
  const { box, role = "", edge } = target;
  if (!okBox(box)) return "pin";
  const { intent, viewBox, clipped } = context;
  if (intent === "focus") return "snip";
  if (intent === "warn") return "cross";
  if (intent === "confirm") return "tick";

  const k = scaleOf(context.k);
  const [short, long] = [Math.min(box.w, box.h) / k, Math.max(box.w, box.h) / k];
  const aspect = short > 0 ? long / short : Infinity;
  const isThin = short < HAIRLINE_PT && aspect >= HAIRLINE_ASPECT;
  const is = CLASS_OF.get(role);

  if (!is) {
    if (edge || isThin) return "strip";
    return long > WIDE_PT || aspect > 1.6 || long > RING_MAX_PT ? "box" : "ring";
  }
  if (clipped) return "arrow";
  if (edge || is === "handle") return "strip";
  if (long < TINY_PT) return "pin";
  if (long < HAIRLINE_PT && aspect < HAIRLINE_ASPECT) return "ring";
  // a row that runs through the whole window keeps its loop: a bracket at its far end would point at nothing
  if (isThin && (is === "control" || is === "region")) return "bracket";
  const screen = viewBox ? viewBox.w * viewBox.h : 0;
  const share = screen > 0 ? (box.w * box.h) / screen : 0;
  if (is === "region" || share > REGION_SHARE) return "corners";
  if (is === "text") return intent === "read" ? "highlight" : "underline";
  if (is === "field" || is === "row") return "box";
  if (aspect <= 1.25) return long > RING_MAX_PT ? "box" : "ring";
  return aspect <= 2.4 ? "oval" : "pill";
}
