/**
 * NAME     control-report: where the page's own buttons are
 * PURPOSE  A quick press on one of them counts, even when the window still let clicks through.
 * SCOPE    startControlReport; pieces.reportControls for code that adds buttons to the page
 * NOTES    Cards report their own positions. The main process sees every press, including those
 *          that also reach the page directly.
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { api, sendToMain } from "../bridge.ts";
import { pieces } from "../page-state.ts";

const MOST = 8;
/** A press on a button that appeared or moved more recently than this is ignored. */
const CTL_SETTLE_MS = 300;
/** The direct and the relayed copy of one press arrive within this time, in either order. */
const SAME_PRESS_MS = 2000;

type Way = "own" | "relay";
interface Seen {
  element: HTMLElement;
  box: Box;
  since: number;
}
let seen = new Map<string, Seen>();
let lastSent = "[]";
let isScheduled = false;
/**
 * An accepted press whose second copy has not arrived. Kept by id, since the button may be
 * re-rendered.
 */
let pressed: { id: string; way: Way; at: number } | null = null;

export function startControlReport(): void {
  pieces.reportControls = scheduleReport;
  api()?.on("overlay:ctl-click", ({ id }) => {
    const element = _ctlSettledEl(id);
    if (element && !isEcho(id, "relay")) element.click();
  });
  document.addEventListener(
    "click",
    (event) => {
      const element = event.isTrusted ? controls().find((it) => it === event.target) : null;
      if (element && isEcho(idOf(element), "own")) event.stopPropagation();
    },
    true,
  );
}

function isEcho(id: string, way: Way): boolean {
  const at = performance.now();
  const isSecond = pressed?.id === id && pressed.way !== way && at - pressed.at < SAME_PRESS_MS;
  pressed = isSecond ? null : { id, way, at };
  return isSecond;
}

function controls(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(".moxel-tape-ctl")]
    .filter((element) => !element.closest(".say-stack"))
    .slice(0, MOST);
}

function idOf(element: HTMLElement): string {
  return element.id || element.className;
}

/** Batches changes into one report after they settle. */
function scheduleReport(): void {
  if (isScheduled) return;
  isScheduled = true;
  setTimeout(() => {
    isScheduled = false;
    _reportCtlBounds();
  }, 0);
}

function _reportCtlBounds(): void {
  const before = seen;
  seen = new Map();
  for (const element of controls()) {
    const box = boxOf(element);
    if (box.w <= 0 || box.h <= 0) continue;
    const id = idOf(element);
    const old = before.get(id);
    const since = old && isSame(old.box, box) ? old.since : performance.now();
    seen.set(id, { element, box, since });
  }
  const boxes = [...seen].map(([id, { box }]) => ({ id, ...box }));
  const text = JSON.stringify(boxes);
  if (text === lastSent) return;
  lastSent = text;
  sendToMain((ov) => ov.reportCtlBounds(boxes));
}

/** Returns null when the control is no longer at its reported position. */
function _ctlSettledEl(id: string): HTMLElement | null {
  const { element, box, since } = seen.get(id) ?? {};
  if (!element?.isConnected || !box || since === undefined) return null;
  const hasSettled = performance.now() - since >= CTL_SETTLE_MS;
  return hasSettled && isSame(box, boxOf(element)) ? element : null;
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
