/**
 * NAME     control-report: where the page's own buttons are
 * PURPOSE  a quick press on one of them counts, even when the window still let clicks through
 * SCOPE    startControlReport; pieces.reportControls for whoever puts buttons on the page
 * NOTES    cards tell their own places. The main process hears every press, also those that reached the page by themselves
 */
import type { Box } from "#bridge/types/overlay.ts";
import { api, tell } from "../bridge.ts";
import { pieces } from "../page-state.ts";

const MOST = 8;
/** A button that has only just come, or moved, wasn't meant. */
const CTL_SETTLE_MS = 300;
/** One press that arrives both ways. */
const SAME_PRESS_MS = 600;

interface Seen {
  element: HTMLElement;
  box: Box;
  since: number;
}
let seen = new Map<string, Seen>();
let lastSent = "[]";
let isScheduled = false;
let pressed: { element: EventTarget | null; at: number } = { element: null, at: -Infinity };

export function startControlReport(): void {
  pieces.reportControls = scheduleReport;
  api()?.on("overlay:ctl-click", ({ id }) => _ctlSettledEl(id)?.click());
  document.addEventListener(
    "click",
    ({ target, isTrusted }) => {
      if (isTrusted) pressed = { element: target, at: performance.now() };
    },
    true,
  );
}

/** Several changes at once are told once, when they have come to rest. */
function scheduleReport(): void {
  if (isScheduled) return;
  isScheduled = true;
  setTimeout(() => {
    isScheduled = false;
    _reportCtlBounds();
  }, 0);
}

function _reportCtlBounds(): void {
  const found = [...document.querySelectorAll<HTMLElement>(".moxel-tape-ctl")]
    .filter((element) => !element.closest(".say-stack"))
    .slice(0, MOST);
  const before = seen;
  seen = new Map();
  for (const element of found) {
    const box = boxOf(element);
    if (box.w <= 0 || box.h <= 0) continue;
    const id = element.id || element.className;
    const old = before.get(id);
    const since = old && isSame(old.box, box) ? old.since : performance.now();
    seen.set(id, { element, box, since });
  }
  const boxes = [...seen].map(([id, { box }]) => ({ id, ...box }));
  const text = JSON.stringify(boxes);
  if (text === lastSent) return;
  lastSent = text;
  tell((ov) => ov.reportCtlBounds(boxes));
}

/** Null when it isn't where the main process saw it, or has heard of the press already. */
function _ctlSettledEl(id: string): HTMLElement | null {
  const { element, box, since } = seen.get(id) ?? {};
  if (!element?.isConnected || !box || since === undefined) return null;
  const now = performance.now();
  const isKnown = pressed.element === element && now - pressed.at < SAME_PRESS_MS;
  return !isKnown && now - since >= CTL_SETTLE_MS && isSame(box, boxOf(element)) ? element : null;
}

/** Whole window points. */
function boxOf(element: HTMLElement): Box {
  const { left, top, width, height } = element.getBoundingClientRect();
  return {
    x: Math.round(left),
    y: Math.round(top),
    w: Math.round(width),
    h: Math.round(height),
  };
}

function isSame(a: Box, b: Box): boolean {
  return a.x === b.x && a.y === b.y && a.w === b.w && a.h === b.h;
}
