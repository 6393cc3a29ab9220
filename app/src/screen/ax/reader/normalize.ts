/**
 * NAME     normalize: the reader's document as typed records
 * PURPOSE  Consumers get the same fields with the same meaning, whichever helper produced the
 *          document.
 * SCOPE    normalizeScene, frontTargets, extractFrontmostUrl, cleanSelectionText; pure, and none throws
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { isNumber, isRecord, recordsIn, type UnknownRecord } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { nameLayoutItems } from "./layout-items.ts";
import {
  type AxFrontTarget,
  type AxMenuEntry,
  type AxTarget,
  type AxWindow,
  type SceneRecord,
  sceneMenuKey,
  sceneTargetKey,
} from "./types.ts";

export const SELECTION_MAX_CHARS = 20_000;

export function normalizeScene(document: unknown): SceneRecord {
  const doc = isRecord(document) ? document : {};
  const windows = recordsIn(doc["windows"]).map(normalizeWindow);
  const targets = recordsIn(doc["targets"]).map(normalizeTarget);
  nameLayoutItems(targets);
  const menus = recordsIn(doc["menus"])
    .filter(({ path }) => text(path))
    .map(normalizeMenu);
  const focused = windows.find((window) => window.focused);
  const inFront = focused
    ? targets.filter(({ win }) => win === focused.index || win === null)
    : targets;
  return {
    granted: doc["granted"] === true,
    pid: finite(doc["pid"]) ?? 0,
    app: text(doc["app"]),
    appName: text(doc["appName"]),
    url: extractFrontmostUrl(inFront),
    wokenForChromium: doc["wokenForChromium"] === true,
    scale: finite(doc["scale"]) ?? 1,
    windowTitle: text(doc["windowTitle"]),
    docTitle: text(doc["docTitle"]),
    windowBounds: focused?.bounds ?? boundsOf(doc["windowBounds"]),
    windows,
    targets,
    menus,
  };
}

function normalizeWindow(raw: UnknownRecord, position: number): AxWindow {
  return Object.assign({}, raw, {
    index: finite(raw["index"]) ?? position,
    title: text(raw["title"]),
    bounds: boundsOf(raw["bounds"]),
    focused: raw["focused"] === true,
  });
}

function normalizeTarget(raw: UnknownRecord, position: number): AxTarget {
  const role = text(raw["role"]);
  const value = text(raw["value"]);
  const help = text(raw["help"]);
  const label = nameOfStateControl(role, text(raw["label"]), value, help);
  const win = finite(raw["win"]);
  const path = text(raw["path"]);
  return Object.assign({}, raw, {
    ...frontTarget(raw, position),
    label,
    value,
    roleDesc: text(raw["roleDesc"]),
    selected: raw["selected"] === true,
    win,
    parent: normalizeParent(raw["parent"]),
    nameOf: null,
    path,
    key: sceneTargetKey({ win, role, label, path }),
  });
}

/** The elements of a frontmost read, which are not named or keyed any further. */
export function frontTargets(list: unknown): AxFrontTarget[] {
  return recordsIn(list).map((raw, position) => Object.assign({}, raw, frontTarget(raw, position)));
}

function frontTarget(raw: UnknownRecord, position: number): AxFrontTarget {
  return {
    token: text(raw["token"]) || `n${position + 1}`,
    role: text(raw["role"]),
    label: text(raw["label"]),
    help: text(raw["help"]),
    subrole: text(raw["subrole"]),
    focused: raw["focused"] === true,
    enabled: raw["enabled"] !== false,
    bounds: boundsOf(raw["bounds"]),
  };
}

function normalizeMenu(raw: UnknownRecord, position: number): AxMenuEntry {
  const path = text(raw["path"]);
  return Object.assign({}, raw, {
    token: text(raw["token"]) || `m${position + 1}`,
    path,
    shortcut: text(raw["shortcut"]),
    enabled: raw["enabled"] !== false,
    bounds: boundsOf(raw["bounds"]),
    key: sceneMenuKey(path),
  });
}

/** A reader names the enclosing element by its token, or by its place in the list, from 1 on. */
function normalizeParent(parent: unknown): string | null {
  if (typeof parent === "number") return parent >= 1 ? `n${Math.trunc(parent)}` : null;
  return text(parent) || null;
}

// ---- names of state controls ---------------------------------------------------------------------------------------

const STATE_CONTROLS: ReadonlySet<string> = new Set(["AXCheckBox", "AXRadioButton", "AXSwitch"]);
const STATE_WORD = /^(?:[01]|on|off|true|false|(?:un|de)?(?:checked|selected|pressed))$/i;

/** Some apps label a switch "on" and put its real name in the help text. */
function nameOfStateControl(role: string, label: string, value: string, help: string): string {
  if (!STATE_CONTROLS.has(role)) return label;
  const own = label.trim();
  return !own || own === value.trim() || STATE_WORD.test(own) ? help.trim() || label : label;
}

// ---- the address bar ------------------------------------------------------------------------------------------------

const ADDRESS_ROLES: ReadonlySet<string> = new Set(["AXTextField", "AXComboBox"]);
const ADDRESS = /^(?:https?:\/\/)?[a-z0-9.-]+\.[a-z]{2,}(?:\/|$)/i;

/** Returns the first URL that a field has as its label, or an empty string. */
export function extractFrontmostUrl(targets: unknown): string {
  for (const target of recordsIn(targets)) {
    const label = text(target["label"]).trim();
    if (ADDRESS_ROLES.has(text(target["role"])) && ADDRESS.test(label)) return label;
  }
  return "";
}

// ---- selected text --------------------------------------------------------------------------------------------------

// eslint-disable-next-line no-control-regex -- these are what must go; tab, line feed and carriage return stay
const CONTROLS = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f]/g;

export function cleanSelectionText(selected: unknown): { text: string; truncated: boolean } {
  const clean = text(selected).replace(CONTROLS, "");
  return {
    text: cutText(clean, SELECTION_MAX_CHARS),
    truncated: clean.length > SELECTION_MAX_CHARS,
  };
}

// ---- fields ---------------------------------------------------------------------------------------------------------

export function boundsOf(value: unknown): Box | null {
  if (!isRecord(value)) return null;
  const { x, y, w, h } = value;
  return isNumber(x) && isNumber(y) && isNumber(w) && isNumber(h) ? { x, y, w, h } : null;
}

export function text(value: unknown): string {
  return typeof value === "string" ? value : "";
}

export function finite(value: unknown): number | null {
  return isNumber(value) ? value : null;
}
