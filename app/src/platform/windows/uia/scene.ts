/**
 * NAME     scene: translates a screen read's request and result
 * PURPOSE  Callers use the macOS reader's interface. On Windows its arguments and results are
 *          translated here.
 * SCOPE    requestFor, outcomeFor; pure
 */
import { isRecord, recordsIn, type UnknownRecord } from "#main/shared/values.ts";
import type { ReaderOutcome } from "../../types.ts";
import { isSettings } from "../app-table.ts";
import type { HelperReply } from "../helpers/proto-client.ts";
import { readBounds, annotate, readText, type UiaElement } from "./elements.ts";
import { menusOf, PATH_SEP } from "./menus.ts";
import { roleFor } from "./roles.ts";

/**
 * Selects the shape of the result in outcomeFor and, for the modes that list elements, the roles
 * and caps in targetsOf.
 */
type Mode = "frontmost" | "front" | "selection" | "scene" | "all-roles";
/**
 * outcomeFor reads only `mode` and `menus` from this; `verb` and `args` describe the call to the
 * helper.
 */
export interface ReadRequest {
  verb: string;
  args: object;
  mode: Mode;
  menus?: boolean;
}

const MAX_PID = 0xffff_ffff;
const WAKE_MAX_MS = 2000;

// ---- the request ----------------------------------------------------------------------------------------------------

/** `local` needs no helper. */
export function requestFor(argv: readonly string[]): ReadRequest | { local: ReaderOutcome } {
  // Malformed arguments give this ordinary outcome instead of an exception.
  const refused = { local: failed("bad-args") };
  const named = /^\d+$/.test(argv[0] ?? "");
  // readPid returns 0 for "0" and for numbers above MAX_PID, so the next line refuses both.
  const pid = named ? readPid(Number(argv[0])) : 0;
  if (named && !pid) return refused;
  // The default applies when no mode is given, so both [] and ["42"] become a frontmost read.
  const [mode = "--frontmost", ...flags] = named ? argv.slice(1) : argv;
  const whose = named ? { pid } : {};

  // Must come before the flag check below, because these two modes are the only ones that take
  // flags.
  if (mode === "--scene" || mode === "--all-roles") return sceneRequest(whose, mode, flags);
  if (flags.length > 0) return refused;
  if (mode === "--selection") return { verb: "read.selection", args: whose, mode: "selection" };
  if (mode === "--front" && !named) return { verb: "read.front", args: {}, mode: "front" };
  // Chromium builds its tree when it is asked: there is no switch to turn back.
  if (mode === "--unwake" && named) return { local: outcome({ ok: false, reason: "unsupported" }) };
  // A pid alone already means frontmost, so ["42"] passes while ["42", "--frontmost"] is refused.
  if (mode !== "--frontmost" || (named && argv.length > 1)) return refused;
  // Another window that hangs costs this read nothing.
  const args = { ...whose, menus: false, frontOnly: true };
  return { verb: "read.scene", args, mode: "frontmost" };
}

function sceneRequest(
  whose: object,
  first: string,
  flags: readonly string[],
): ReturnType<typeof requestFor> {
  const allRoles = first === "--all-roles";
  let menus = !allRoles;
  let wakeMs = 0;
  // The wait flag consumes the item after it through ++at. With ["--wake-wait", "9000"] the wait
  // becomes 2000 and the loop ends; without a number after it, the request is refused. A repeated
  // flag overrides the earlier one.
  for (let at = 0; at < flags.length; at++) {
    if (flags[at] === "--no-menus" && !allRoles) menus = false;
    else if (flags[at] === "--wake-wait" && /^\d+$/.test(flags[at + 1] ?? ""))
      wakeMs = Math.min(Number(flags[++at]), WAKE_MAX_MS);
    else return { local: failed("bad-args") };
  }
  // Optional fields are left out rather than sent as false or 0, so a wait of 0 gives the same
  // request as no wait flag.
  const args = {
    ...whose,
    menus,
    ...(allRoles ? { allRoles } : {}),
    ...(wakeMs > 0 ? { wakeMs } : {}),
  };
  // `menus` appears twice: in args for the helper, and beside them so that sceneOf knows whether
  // to list menus.
  return { verb: "read.scene", args, mode: allRoles ? "all-roles" : "scene", menus };
}

// ---- the result ----

export function outcomeFor(request: ReadRequest, reply: HelperReply): ReaderOutcome {
  // Only "not-granted" reports granted as false, with exit code 2. Any other code except a timeout
  // becomes the error word of an outcome with exit code 1.
  if (!reply.ok) {
    if (reply.code === "timeout") return timedOut();
    return reply.code === "not-granted" ? outcome({ granted: false }, 2) : failed(reply.code);
  }
  // Data that is not a record is read as an empty one, so its fields fall back to defaults such as
  // pid 0 and scale 1.
  const data = isRecord(reply.data) ? reply.data : {};
  switch (request.mode) {
    case "front":
      return outcome({ ...headOf(data), appName: readText(data["appName"]) });
    case "selection":
      return outcome({ ...headOf(data), selection: toSelection(data["selection"]) });
    case "frontmost":
      return outcome(frontmostOf(data));
    case "scene":
    case "all-roles":
      return outcome(sceneOf(data, request));
  }
}

/** The outcome that the macOS reader gives on timeout. */
export function timedOut(): ReaderOutcome {
  return { code: null, signal: "SIGTERM", parseError: "Unexpected end of JSON input", stderr: "" };
}

/** Windows needs no permission, so a refusal must never look like a missing one. */
export function failed(word: string): ReaderOutcome {
  return outcome({ granted: true, error: word }, 1);
}

function outcome(parsed: object, code = 0): ReaderOutcome {
  return { code, signal: null, parsed, stderr: "" };
}

function headOf(data: UnknownRecord) {
  return { granted: true, app: readText(data["app"]), pid: readPid(data["pid"]) };
}

/**
 * Checks both the pid argument and the pid in a reply. The result is a whole number from 1 to
 * MAX_PID, or 0 for none; a numeric string in a reply also gives 0.
 */
function readPid(pid: unknown): number {
  const isPid = typeof pid === "number" && Number.isInteger(pid) && pid > 0 && pid <= MAX_PID;
  return isPid ? pid : 0;
}

/**
 * Tokens number the kept targets from n1 in list order, so a token has meaning only within the
 * result it came from.
 */
function frontmostOf(data: UnknownRecord) {
  const elements = annotate(data["elements"], readText(data["app"]));
  return {
    ...placeOf(data, elements),
    targets: targetsOf(elements, "frontmost").map(({ element, label }, i) => ({
      token: `n${i + 1}`,
      role: element.role,
      label,
      help: element.help,
      bounds: element.bounds,
      enabled: element.enabled,
      ...nativeOf(element),
    })),
    wokenForChromium: false,
  };
}

function sceneOf(data: UnknownRecord, { mode, menus }: ReadRequest) {
  const elements = annotate(data["elements"], readText(data["app"]));
  // Paths are built from all elements, not just the kept targets, so a labelled ancestor that was
  // dropped for its size or by a cap can still appear in a path.
  const paths = ancestorLabels(elements, mode);
  const { pageFound } = data;
  return {
    ...placeOf(data, elements),
    appName: readText(data["appName"]),
    docTitle: "",
    windows: windowsOf(data),
    targets: targetsOf(elements, mode).map(({ element, label }, i) => ({
      token: `n${i + 1}`,
      role: element.role,
      label,
      help: element.help,
      subrole: element.subrole,
      roleDesc: element.kind,
      value: valueOf(element),
      selected: element.selected,
      focused: element.focused,
      enabled: element.enabled,
      win: element.win,
      parent: 0,
      path: (paths.get(element) ?? []).join(PATH_SEP),
      bounds: element.bounds,
      ...nativeOf(element),
    })),
    wokenForChromium: false,
    // An absent list means that menus were not traversed, so the cached ones are used.
    ...(menus && mode === "scene" ? { menus: menusOf(elements) } : {}),
    ...(typeof pageFound === "boolean" ? { pageFound } : {}),
  };
}

/**
 * The title uses || because settingsPageTitle answers with an empty string when it has none. The
 * bounds use ?? because a window may have null bounds, and then the reply's own rect is taken.
 */
function placeOf(data: UnknownRecord, elements: readonly UiaElement[]) {
  const { scale } = data;
  return {
    ...headOf(data),
    scale: typeof scale === "number" && scale > 0 ? scale : 1,
    windowTitle: settingsPageTitle(data, elements) || readText(data["title"]),
    windowBounds: windowsOf(data)[0]?.bounds ?? readBounds(data["rect"]),
  };
}

function windowsOf({ windows }: UnknownRecord) {
  // A window without a whole-number index gets its position in the list.
  return recordsIn(windows).map((one, place) => ({
    index: Number.isInteger(one["index"]) ? Number(one["index"]) : place,
    title: readText(one["title"]),
    bounds: readBounds(one["rect"]),
    focused: one["focused"] === true,
    display: typeof one["display"] === "number" ? one["display"] : null,
    id: readText(one["id"]),
    modal: one["modal"] === true,
  }));
}

function nativeOf({ controlType, automationId, display }: UiaElement) {
  return { nativeRole: controlType, nativeId: automationId, display };
}

/** macOS reports a control's state as a number. */
function valueOf({ role, value, selected, label }: UiaElement): string {
  // The pattern is anchored at both ends, so AXTabGroup is not taken for a tab. A radio button
  // with an empty value gives "1" when selected and "0" otherwise.
  if (/^AX(CheckBox|RadioButton|Tab)$/.test(role)) return value || (selected ? "1" : "0");
  return role === "AXStaticText" ? value || label : value;
}

// ---- which elements a read keeps ------------------------------------------------------------------------------------

const INTERACTIVE_ROLES: ReadonlySet<string> = new Set([
  "AXButton",
  "AXMenuButton",
  "AXCheckBox",
  "AXRadioButton",
  "AXComboBox",
  "AXPopUpButton",
  "AXTextField",
  "AXTextArea",
  "AXLink",
  "AXRow",
  "AXTab",
  "AXSlider",
  "AXIncrementor",
  "AXMenuBarItem",
  "AXMenuItem",
]);
/**
 * Menus, menu bars and windows are absent, so a scene neither lists them as targets nor uses their
 * names in paths. menusOf still finds menu items, since it receives the unfiltered elements.
 */
const SCENE_ROLES: ReadonlySet<string> = new Set([
  ...INTERACTIVE_ROLES,
  "AXStaticText",
  "AXHeading",
  "AXImage",
  "AXCell",
  "AXList",
  "AXTable",
  "AXOutline",
  "AXColumn",
  "AXDocument",
  "AXWebArea",
  "AXGroup",
  "AXScrollArea",
  "AXScrollBar",
  "AXToolbar",
  "AXTabGroup",
  "AXProgressIndicator",
  "AXHandle",
  "AXHelpTag",
  "AXUnknown",
]);
/** Parts of another control, which lends them its name. */
const OWNED_ROLES: ReadonlySet<string> = new Set([
  "AXHandle",
  "AXScrollBar",
  "AXSlider",
  "AXIncrementor",
]);

/** How many elements are read. */
interface Caps {
  total: number;
  /** In the front window. */
  first: number;
  /** In each other window. */
  other: number;
}
/**
 * Also the fallback for a mode without an entry in CAPS. A full front window leaves room for 500
 * more, which two other windows at 250 each use up.
 */
const SCENE_CAPS: Caps = { total: 1500, first: 1000, other: 250 };
/**
 * With `other` at 0, a frontmost read drops elements outside window 0 even if the reply contains
 * them.
 */
const CAPS: ReadonlyMap<Mode, Caps> = new Map([
  ["frontmost", { total: 400, first: 400, other: 0 }],
  ["all-roles", { total: 5000, first: 5000, other: 1000 }],
]);
const PATH_LABELS = 3;
/**
 * The comparison is exclusive: a side of 2 is too small and anything above it is enough.
 */
const MIN_SIDE = 2;

/**
 * Filters the targets and also decides which ancestors may lend their name to a path or to an
 * owned control.
 */
function keeps(mode: Mode, role: string): boolean {
  if (mode === "all-roles") return true;
  return (mode === "frontmost" ? INTERACTIVE_ROLES : SCENE_ROLES).has(role);
}

/**
 * Keeps elements in the order given, so when a cap is reached the earlier ones win.
 */
function targetsOf(
  elements: readonly UiaElement[],
  mode: Mode,
): { element: UiaElement; label: string }[] {
  const caps = CAPS.get(mode) ?? SCENE_CAPS;
  const taken = new Map<number, number>();
  const targets: { element: UiaElement; label: string }[] = [];
  for (const element of elements) {
    if (targets.length === caps.total) break;
    const { win, bounds } = element;
    const count = taken.get(win) ?? 0;
    // Bounds are required in every mode, all-roles included.
    if (!bounds || !keeps(mode, element.role)) continue;
    // Skips rather than stops, because later elements may belong to a window that still has room.
    if (count >= (win === 0 ? caps.first : caps.other)) continue;
    const label = element.label || (mode === "frontmost" ? "" : ownedLabel(element, mode));
    const isSeen = label !== "" && bounds.w > MIN_SIDE && bounds.h > MIN_SIDE;
    // An all-roles read keeps unnamed and tiny elements too.
    if (!isSeen && mode !== "all-roles") continue;
    // Counted only here, so a rejected element uses up none of its window's share.
    taken.set(win, count + 1);
    targets.push({ element, label });
  }
  return targets;
}

function ownedLabel(element: UiaElement, mode: Mode): string {
  if (!OWNED_ROLES.has(element.role)) return "";
  let owner = element.parent;
  // Climbs past ancestors that have no label or whose role this mode does not keep. A thumb
  // without a kind inside a group named Four becomes "handle of Four"; with no such ancestor the
  // kind alone is the label.
  while (owner && !(owner.label && keeps(mode, owner.role))) owner = owner.parent;
  const kind = element.kind || "handle";
  return owner ? `${kind} of ${owner.label}` : kind;
}

/** The last few labelled elements around each. */
function ancestorLabels(elements: readonly UiaElement[], mode: Mode): Map<UiaElement, string[]> {
  // One pass is enough only if a parent comes before its children, because a child extends the
  // path already stored for its parent.
  const paths = new Map<UiaElement, string[]>();
  for (const element of elements) {
    const { parent } = element;
    const above = (parent && paths.get(parent)) ?? [];
    const counts = parent && parent.label && keeps(mode, parent.role);
    // With One, Two and Three above and a parent named Four, the path becomes Two, Three, Four. A
    // parent that does not count passes on its own array unchanged, so the arrays are shared and
    // must not be modified.
    paths.set(element, counts ? [...above, parent.label].slice(-PATH_LABELS) : above);
  }
  return paths;
}

// ---- Settings and the selection -------------------------------------------------------------------------------------

const BREADCRUMB_BAR_ID = "BreadcrumbBar";
/**
 * Anchored only at the end, so a class name with a prefix before BreadcrumbBarItem matches too.
 */
const BREADCRUMB_ITEM_RE = /BreadcrumbBarItem$/;

/** "System > Sound", which Settings shows as a row of crumbs instead of a title; empty when it cannot be read whole. */
function settingsPageTitle(data: UnknownRecord, elements: readonly UiaElement[]): string {
  // Other apps return here, and placeOf then uses the window's title from the reply.
  if (!isSettings(readText(data["app"]))) return "";
  const front = elements.filter(({ win }) => win === 0);
  const bar = front.find(
    ({ automationId, className }) =>
      automationId === BREADCRUMB_BAR_ID || className.endsWith(BREADCRUMB_BAR_ID),
  );
  // Only direct children of the bar count as crumbs. Without a bar the list is empty.
  const crumbs = front
    .filter(({ parent, className }) => bar && parent === bar && BREADCRUMB_ITEM_RE.test(className))
    .map(({ name }) => name.trim());
  // `every` is true for an empty list, but joining that list also gives an empty string. One blank
  // name rejects the whole title, so a partial path is never shown.
  return crumbs.every(Boolean) ? crumbs.join(PATH_SEP) : "";
}

function toSelection(selection: unknown) {
  const fields = isRecord(selection) ? selection : {};
  const { patterns, readOnly, secureBy } = fields;
  const secure = fields["secure"] === true;
  // No parent is passed, so a Text control is AXStaticText here and never AXCell. The subrole is
  // dropped: a password field comes back as plain AXTextField, and `secure` carries the
  // difference.
  const { role } = roleFor({
    controlType: readText(fields["controlType"]),
    patterns: Array.isArray(patterns) ? patterns.filter((one) => typeof one === "string") : [],
    password: secure,
    ...(typeof readOnly === "boolean" ? { readOnly } : {}),
  });
  // `secureBy` and `late` are present only when the reply states them, while the other fields are
  // always there.
  return {
    text: readText(fields["text"]),
    truncated: fields["truncated"] === true,
    secure,
    source: readText(fields["source"]) || "none",
    role,
    frame: readBounds(fields["frame"]),
    window: readBounds(fields["window"]),
    id: readText(fields["id"]),
    ...(typeof secureBy === "string" ? { secureBy } : {}),
    ...(fields["late"] === true ? { late: true } : {}),
  };
}
