/**
 * NAME     placed: tracks an item's layout on screen and whether the pointer has entered it
 * PURPOSE  A press is checked against what the page really showed, and for how long.
 * SCOPE    Exports Placed and its functions. The card surface keeps one per card and per job.
 * NOTES    Layouts are in window points; pointer positions and clicks are in global points.
 */
import { SAY_RECT_MAX } from "#main/notch/notch-helper/card-rules.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Point } from "#main/shell/contract.ts";
import {
  containsBox,
  containsPoint,
  growBox,
  translateBox,
  type Box,
} from "#page/lib/common/geometry.ts";
import { hardlyMoved, readBox } from "../boxes.ts";
import { MIN_DWELL_MS } from "../gates/card-answer.ts";

const BTN_MAX = 12;
const BTN_MAX_W = 420;
const BTN_MAX_H = 120;
/** A button that moves no further than this counts as unmoved. */
const MOVE_PX = 2;
/** Extra hit area around a button. */
const TAP_PAD = 4;
/** The overlay takes the mouse a little before the pointer is on the card. */
const HOLD_PAD = 6;
/** A click that comes this soon after the buttons moved was aimed at where they were. */
const AIMED_MS = 400;
/** A pointer within this distance counts as unmoved. */
const MOXEL_SPOT_PT = 4;

export interface Button extends Box {
  id: string;
}
export interface Placed {
  /** When its layout last changed; null until the page has shown it. */
  ackAt: number | null;
  rect: Box | null;
  buttons: Button[];
  /** Where the user last had time to see the buttons, if they have moved since. */
  seen: { buttons: Button[]; ackAt: number; until: number } | null;
  pointer: {
    /** When the pointer entered the item from outside. */
    enteredAt: number | null;
    ptrOn: boolean;
    ptrOutside: boolean;
    /** A position on the item that still counts as outside it. Undefined until the first pointer sample. */
    spot: Point | null | undefined;
  };
}

export function unplaced(): Placed {
  return { ackAt: null, rect: null, buttons: [], seen: null, pointer: notEntered() };
}
function notEntered(): Placed["pointer"] {
  return { enteredAt: null, ptrOn: false, ptrOutside: false, spot: undefined };
}

/** Stores the layout that the page reported. Returns null if the report is invalid. */
export function applyLayoutReport(
  item: Placed,
  ids: readonly string[],
  report: unknown,
  now: number,
): "first" | "moved" | "same" | null {
  const { rect: sentRect, buttons: sentButtons } = isRecord(report) ? report : {};
  const rect = readBox(sentRect, SAY_RECT_MAX);
  if (!rect) return null;
  const buttons = (Array.isArray(sentButtons) ? sentButtons.slice(0, BTN_MAX) : []).flatMap(
    (one: unknown) => {
      const box = readBox(one, { w: BTN_MAX_W, h: BTN_MAX_H });
      const id = isRecord(one) ? one["id"] : null;
      const isOurs = typeof id === "string" && ids.includes(id);
      return box && isOurs && containsBox(rect, box, 1) ? [{ id, ...box }] : [];
    },
  );
  const isFirst = item.ackAt === null;
  const hasMoved = buttons.some((button) => !stands(button, item.buttons));
  if (item.ackAt !== null && hasMoved && now - item.ackAt >= MIN_DWELL_MS) {
    item.seen = { buttons: item.buttons, ackAt: item.ackAt, until: now + AIMED_MS };
  }
  item.rect = rect;
  item.buttons = buttons;
  if (!isFirst && !hasMoved) return "same";
  item.ackAt = now;
  const userIsOnIt = item.pointer.enteredAt !== null && item.pointer.ptrOn;
  if (isFirst || !userIsOnIt) item.pointer = notEntered();
  return isFirst ? "first" : "moved";
}
function stands(button: Button, before: readonly Button[]): boolean {
  const old = before.find(({ id }) => id === button.id);
  return !!old && hardlyMoved(old, button, MOVE_PX);
}

/**
 * `origin` is the window's top left. `spots` are positions where the pointer can be without the user moving it
 * there.
 */
export function followPointer(
  item: Placed,
  at: Point,
  origin: Point,
  now: number,
  spots: readonly (Point | null)[],
): void {
  if (!item.rect) return;
  const { pointer } = item;
  const isOn = containsPoint(translateBox(item.rect, origin), at);
  if (pointer.spot === undefined)
    pointer.spot = isOn && spots.some((spot) => isNear(spot, at)) ? at : null;
  if (!isNear(pointer.spot, at)) pointer.spot = null; // the user moved away, so a return counts as entering
  if (!isOn || pointer.spot) pointer.ptrOutside = true;
  else if (pointer.ptrOutside) pointer.enteredAt ??= now;
  pointer.ptrOn = isOn;
}

function isNear(spot: Point | null, at: Point): boolean {
  return (
    !!spot && Math.abs(spot.x - at.x) <= MOXEL_SPOT_PT && Math.abs(spot.y - at.y) <= MOXEL_SPOT_PT
  );
}

export function buttonAt(item: Pick<Placed, "buttons">, at: Point, origin: Point): Button | null {
  return (
    item.buttons.find((button) =>
      containsPoint(growBox(translateBox(button, origin), TAP_PAD), at),
    ) ?? null
  );
}

/** Returns the button that was at `at` until a moment ago, and since when. */
export function buttonBefore(
  { seen }: Placed,
  at: Point,
  origin: Point,
  now: number,
): { button: Button; ackAt: number } | null {
  const button = seen && now < seen.until ? buttonAt(seen, at, origin) : null;
  return seen && button && { button, ackAt: seen.ackAt };
}

/** Returns the area in which the card takes the mouse, in global points. */
export function hotRect({ rect }: Placed, origin: Point): Box | null {
  return rect && growBox(translateBox(rect, origin), HOLD_PAD);
}
