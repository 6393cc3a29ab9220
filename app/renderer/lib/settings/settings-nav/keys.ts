/**
 * NAME     keys: the keyboard rules of the Settings window
 * PURPOSE  The sidebar stops at its ends, radio groups and menus wrap, and Esc closes the smallest thing first.
 * SCOPE    Pure. The step functions return the index to move to, or -1 when the key is not theirs.
 */
import { clamp } from "../../common/geometry.ts";

const TEXT_TYPES = new Set(["text", "search", "email", "url", "password", "tel", "number"]);

export function tabStep(key: string, index: number, count: number): number {
  if (!(count > 0)) return -1;
  const at = inList(index, count);
  if (key === "ArrowDown") return Math.min(at + 1, count - 1);
  if (key === "ArrowUp") return Math.max(at - 1, 0);
  return endStep(key, count);
}

export function radioStep(key: string, index: number, count: number): number {
  if (!(count > 0)) return -1;
  const at = inList(index, count);
  if (key === "ArrowRight" || key === "ArrowDown") return (at + 1) % count;
  if (key === "ArrowLeft" || key === "ArrowUp") return (at + count - 1) % count;
  return endStep(key, count);
}

/** An index outside the list means that no item is highlighted. */
export function menuStep(key: string, index: number, count: number): number {
  if (!(count > 0)) return -1;
  const highlighted = isIndex(index, count);
  if (key === "ArrowDown") return highlighted ? (index + 1) % count : 0;
  if (key === "ArrowUp") return highlighted ? (index + count - 1) % count : count - 1;
  return endStep(key, count);
}

export function menuOpenFocus(key: string): "first" | "last" | null {
  if (key === "ArrowDown") return "first";
  return key === "ArrowUp" ? "last" : null;
}

/** One letter moves on to the next match; a longer buffer keeps the current item while it still matches. */
export function typeSelect(labels: readonly string[], buffer: string, from: number): number {
  if (buffer === "") return -1;
  const typed = buffer.toLowerCase();
  const start = isIndex(from, labels.length) ? from + (buffer.length === 1 ? 1 : 0) : 0;
  for (let step = 0; step < labels.length; step++) {
    const index = (start + step) % labels.length;
    if (labels[index]?.toLowerCase().startsWith(typed)) return index;
  }
  return -1;
}

export function isTextField(element: Element | null | undefined): boolean {
  if (!element) return false;
  if ("isContentEditable" in element && element.isContentEditable === true) return true;
  if (element.tagName === "TEXTAREA") return true;
  const type = element.getAttribute("type") ?? "text";
  return element.tagName === "INPUT" && TEXT_TYPES.has(type.toLowerCase());
}

export interface EscPress {
  key: string;
  defaultPrevented: boolean;
  modifiers: boolean;
  /** A menu, select or confirmation was open when the key went down. */
  menuOpen: boolean;
  active: Element | null;
  settingsOpen: boolean;
  settingsOnly: boolean;
}

export function escClosesSettings(press: EscPress): boolean {
  if (press.key !== "Escape" || press.defaultPrevented || press.modifiers) return false;
  return !press.menuOpen && !isTextField(press.active) && press.settingsOpen && press.settingsOnly;
}

function endStep(key: string, count: number): number {
  if (key === "Home") return 0;
  return key === "End" ? count - 1 : -1;
}

function inList(index: number, count: number): number {
  return Number.isInteger(index) ? clamp(index, 0, count - 1) : 0;
}

function isIndex(index: number, count: number): boolean {
  return Number.isInteger(index) && index >= 0 && index < count;
}
