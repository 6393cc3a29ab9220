/**
 * NAME     acts: acts out each action of a computer-use run before it lands
 * PURPOSE  Moxel's pointer reaches the spot, Moxel stands beside it and presses, and only then does
 *          the main process send the real input.
 * SCOPE    startActs
 * NOTES    The main process must wait longer for an acknowledgement than ACT_FLIGHT_CAP_MS and
 *          ACT_ACK_INTO_TAP_MS together.
 */
import type { ActionBefore, ActionMessage } from "#bridge/types/acts.ts";
import { distanceBetween, type Point, translateBox } from "#page/lib/common/geometry.ts";
import { createLog } from "#page/lib/common/log.ts";
import { sleep } from "#page/lib/dom/sleep.ts";
import { drawnBody } from "#page/lib/moxel/ink/teach-style.ts";
import { api, sendToMain } from "../bridge.ts";
import { runFlight } from "../cursor/flight.ts";
import { cursorPivot, placeCursor } from "../cursor/node.ts";
import { isFinitePoint } from "../geometry/boxes.ts";
import { actStandSpot } from "../geometry/pointing.ts";
import { pieces } from "../registry.ts";
import { topClearOfBand } from "../resident/place.ts";
import { residentSeedNativePx } from "../resident/state.ts";
import { actClear, actEnd, type ActLayer, ensureActLayer, liveActLayer } from "./act-layer.ts";
import { hideOwnPointer, ownPointerTo } from "./own-pointer.ts";

const log = createLog("overlay");

/** A run waits for every flight, so they are quicker than a lesson's. */
const FLIGHT = { minMs: 360, maxMs: 750, msPerPt: 0.6 };
const ACT_FLIGHT_CAP_MS = 900;
const ACT_PARK_MS = 240;
/** Near the lowest point of the press. */
const ACT_ACK_INTO_TAP_MS = 140;
const ACT_TAP_MS = 340;
const ACT_POINTER_PRESS_MS = 220;
/** Where Moxel parks on a display without a home, from the lower right corner. */
const PARK_INSET_PT = 48;
/** Between Moxel and what it must not cover. */
const PARK_GAP_PT = 6;

/** Phases run one after another, in arrival order. */
let chain = Promise.resolve();
/** Counts the ends received. A step is stopped once this has changed since it arrived. */
let ends = 0;
const pressTimers = new WeakMap<Element, ReturnType<typeof setTimeout>>();

export function startActs(): void {
  pieces.actLayerOut = () => liveActLayer() !== null;
  const ov = api();
  ov?.on("overlay:action", onOverlayAction);
  ov?.on("overlay:clear", (clear) => {
    if (!clear?.keepAct) actClear();
  });
  // A lesson or a task may follow within seconds.
  ov?.on("overlay:turn", () => pieces.cursor3d?.warm());
}

function onOverlayAction(action: ActionMessage): void {
  const endsBefore = ends;
  const isStopped = () => ends !== endsBefore;
  switch (action.phase) {
    case "before":
      return enqueue(() => actBefore(action, isStopped));
    case "park":
      return enqueue(() => actPark(isStopped));
    case "end":
      ends++; // outside the chain, so that a flight in progress stops now
      return enqueue(actEnd);
    case "after":
      return;
  }
}

function enqueue(phase: () => void | Promise<void>): void {
  chain = chain.then(phase).catch((error: unknown) => log.error("an action failed:", error));
}

/** Acknowledges the token exactly once, whatever happens. */
async function actBefore(action: ActionBefore, isStopped: () => boolean): Promise<void> {
  try {
    const act = ensureActLayer();
    const isOver = () => isStopped() || liveActLayer() !== act;
    const tip = { x: action.x ?? Number.NaN, y: action.y ?? Number.NaN };
    if (isFinitePoint(tip) && !isOver()) {
      const spot = standSpot(act, tip, action.bounds);
      await Promise.all([
        act.pointer && ownPointerTo(act.pointer, tip, isOver),
        fly(act, spot, flightMs(act, spot), isOver),
      ]);
    }
    if (isOver()) return;
    if (act.pointer?.tip) playPress(act.pointer.shape, "is-pressing", ACT_POINTER_PRESS_MS);
    playPress(act.cursorNode, "moxel-point-cursor--acting", ACT_TAP_MS);
    await sleep(ACT_ACK_INTO_TAP_MS);
  } finally {
    sendToMain((ov) => ov.overlayActionAck({ token: action.token }));
  }
}

/** Takes Moxel and the pointer off the target, so that the agent's screenshot shows it. */
async function actPark(isStopped: () => boolean): Promise<void> {
  const act = liveActLayer();
  if (!act || isStopped()) return;
  if (act.pointer) hideOwnPointer(act.pointer);
  await fly(act, parkSpot(act), ACT_PARK_MS, () => isStopped() || liveActLayer() !== act);
}

/** Moxel's home, or the lower right corner of a display without one, clear of the run's Stop. */
function parkSpot({ viewBox, k }: ActLayer): Point {
  const home = residentSeedNativePx(viewBox);
  if (home) return home;
  const corner = { x: viewBox.w - PARK_INSET_PT * k, y: viewBox.h - PARK_INSET_PT * k };
  const body = drawnBody(corner, k);
  if (!body) return corner;
  const box = { x: body.x / k, y: body.y / k, w: body.w / k, h: body.h / k };
  return { x: corner.x, y: corner.y + (topClearOfBand(box, PARK_GAP_PT) - box.y) * k };
}

/** Without a pointer of its own, Moxel marks the spot with the nib. */
function standSpot({ pointer, k, viewBox }: ActLayer, tip: Point, bounds: ActionBefore["bounds"]) {
  if (!pointer) return tip;
  return actStandSpot({
    tip,
    bounds,
    pointerBox: translateBox(pointer.box, tip),
    body: drawnBody({ x: 0, y: 0 }, k),
    k,
    vbW: viewBox.w,
    vbH: viewBox.h,
  });
}

function flightMs({ pos, k }: ActLayer, to: Point): number {
  return Math.min(FLIGHT.maxMs, FLIGHT.minMs + (distanceBetween(pos, to) / k) * FLIGHT.msPerPt);
}

/** A stopped flight leaves Moxel where it got to. One that outlasts the cap ends at the spot. */
async function fly(act: ActLayer, to: Point, durationMs: number, isStopped: () => boolean) {
  const { cursorNode, pos, k } = act;
  if (distanceBetween(pos, to) < 1) return;
  let isCapped = false;
  let cap: ReturnType<typeof setTimeout> | undefined;
  await Promise.race([
    runFlight({
      startX: pos.x,
      startY: pos.y,
      endX: to.x,
      endY: to.y,
      cursorNode,
      sceneId: null,
      dpr: k,
      durationMs,
      cancelIf: () => isCapped || isStopped(),
    }),
    new Promise((done) => (cap = setTimeout(done, ACT_FLIGHT_CAP_MS))),
  ]);
  isCapped = true;
  clearTimeout(cap);
  if (!isStopped()) placeCursor(cursorNode, to.x, to.y);
  act.pos = cursorPivot(cursorNode) ?? pos;
}

/** Restarts the animation if the previous press is still playing. */
function playPress(element: SVGGElement, className: string, ms: number): void {
  clearTimeout(pressTimers.get(element));
  element.classList.remove(className);
  element.getBoundingClientRect(); // forces the style change to take effect
  element.classList.add(className);
  pressTimers.set(
    element,
    setTimeout(() => element.classList.remove(className), ms),
  );
}
