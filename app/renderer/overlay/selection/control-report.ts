/**
 * NAME     control-report: where the page's own buttons are
 * PURPOSE  A quick press on one of them counts, even when the window still let clicks through.
 * SCOPE    startControlReport; pieces.reportControls for code that adds buttons to the page
 * NOTES    The main process sees every press, including those that also reach the page directly.
 *          Give a button an element id if it is re-rendered, so that it keeps its identity here.
 */
import { type Box, containsBox } from "#page/lib/common/geometry.ts";
import { api, sendToMain } from "../bridge.ts";
import { pieces } from "../registry.ts";
import { layoutBox, viewBoxOf } from "../say/stack.ts";

const MOST = 8;
const CONTROL = "moxel-tape-ctl";
/** A control that shifts no farther has not moved. */
const MOVE_SLACK_PT = 2;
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
const ids = new WeakMap<Element, string>();
let unnamed = 0;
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
    if (takeEcho(id, "relay")) return; // also when the first copy has moved the button
    const element = ctlSettledEl(id);
    if (!element) return;
    pressed = { id, way: "relay", at: performance.now() };
    element.click();
  });
  // A button that the relayed copy replaced gets no click. The next press must not count as that one.
  document.addEventListener("pointerup", () => {
    const released = pressed;
    setTimeout(() => {
      if (pressed === released && released?.way === "relay") pressed = null;
    }, 0);
  });
  document.addEventListener(
    "click",
    (event) => {
      const path = event.isTrusted ? event.composedPath() : [];
      const element = controls().find((it) => path.includes(it));
      if (!element) return;
      const id = idOf(element);
      if (takeEcho(id, "own")) event.stopPropagation();
      else pressed = { id, way: "own", at: performance.now() };
    },
    true,
  );
}

/** Returns true for the second copy of the last accepted press, and forgets that press. */
function takeEcho(id: string, way: Way): boolean {
  const at = performance.now();
  const isSecond = pressed?.id === id && pressed.way !== way && at - pressed.at < SAME_PRESS_MS;
  if (isSecond) pressed = null;
  return isSecond;
}

/** Without those of the main process's own cards, which it judges by other rules. */
function controls(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(`.${CONTROL}:not([data-nonce] *)`)].slice(
    0,
    MOST,
  );
}

function idOf(element: HTMLElement): string {
  const kind = [...element.classList].find((name) => name !== CONTROL) ?? "ctl";
  const id = ids.get(element) ?? (element.id ? `dom:${element.id}` : `${kind}:${++unnamed}`);
  ids.set(element, id);
  return id;
}

/** Batches changes into one report after they settle. */
function scheduleReport(): void {
  if (isScheduled) return;
  isScheduled = true;
  setTimeout(() => {
    isScheduled = false;
    reportCtlBounds();
  }, 0);
}

function reportCtlBounds(): void {
  const before = seen;
  seen = new Map();
  const boxes: (Box & { id: string })[] = [];
  for (const element of controls()) {
    const box = boxOf(element);
    const view = element.closest(".say-stack") && viewBoxOf();
    if (box.w <= 0 || box.h <= 0 || (view && !containsBox(view, box, 1))) continue;
    const id = idOf(element);
    const old = before.get(id);
    const still = old && isSame(old.box, box) ? old : { box, since: performance.now() };
    seen.set(id, { ...still, element });
    boxes.push({ id, ...box });
  }
  const text = JSON.stringify(boxes);
  if (text === lastSent) return;
  lastSent = text;
  sendToMain((ov) => ov.reportCtlBounds(boxes));
}

/** Returns null when the control is no longer at its reported position. */
function ctlSettledEl(id: string): HTMLElement | null {
  const { element, box, since } = seen.get(id) ?? {};
  if (!element?.isConnected || !box || since === undefined) return null;
  const hasSettled = performance.now() - since >= CTL_SETTLE_MS;
  return hasSettled && isSame(box, boxOf(element)) ? element : null;
}

/** In whole window points. A button on a card that is animating in counts at its final position. */
function boxOf(element: HTMLElement): Box {
  if (element.closest(".say-stack")) return layoutBox(element);
  const { left, top, width, height } = element.getBoundingClientRect();
  return {
    x: Math.round(left),
    y: Math.round(top),
    w: Math.round(width),
    h: Math.round(height),
  };
}

function isSame(a: Box, b: Box): boolean {
  const shifts = [a.x - b.x, a.y - b.y, a.w - b.w, a.h - b.h];
  return shifts.every((shift) => Math.abs(shift) <= MOVE_SLACK_PT);
}
