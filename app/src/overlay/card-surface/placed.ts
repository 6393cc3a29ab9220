/**
 * NAME     placed: where an item stands on the screen, and whether the pointer came onto it
 * PURPOSE  a press is judged against what the page really showed, and how long it has stood there
 * SCOPE    Placed and what changes and reads it; the card surface keeps one for its card and one for each job
 * NOTES    layouts are in the window's own points, pointers and clicks in global ones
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

const BTN_MAX = 12;
const BTN_MAX_W = 420;
const BTN_MAX_H = 120;
/** A button that moved by no more still stands where it was. */
const MOVE_PX = 2;
/** A finger's width of grace around a button. */
const TAP_PAD = 4;
/** The overlay takes the mouse a little before the pointer is on the card. */
const HOLD_PAD = 6;
/** A pointer that nobody has moved stays within this. */
const MOXEL_SPOT_PT = 12;

export interface Button extends Box {
  id: string;
}
export interface Placed {
  /** When its layout last changed; null until the page has shown it. */
  ackAt: number | null;
  rect: Box | null;
  buttons: Button[];
  pointer: {
    /** When it came onto the item from outside. */
    enteredAt: number | null;
    ptrOn: boolean;
    ptrOutside: boolean;
    /** A place that counts as outside, though the item lies there. Undefined until the first look. */
    spot: Point | null | undefined;
  };
}

export function unplaced(): Placed {
  return { ackAt: null, rect: null, buttons: [], pointer: notEntered() };
}
function notEntered(): Placed["pointer"] {
  return { enteredAt: null, ptrOn: false, ptrOutside: false, spot: undefined };
}

/** Takes over what the page says it laid out; null when that can't be true. */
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

/** `origin`: the window's corner. `spots`: where the pointer stands without the user having moved it there. */
export function followPointer(
  item: Placed,
  at: Point,
  origin: Point,
  now: number,
  spots: { left: Point | null; ownClick: Point | null },
): void {
  if (!item.rect) return;
  const { pointer } = item;
  const isOn = containsPoint(translateBox(item.rect, origin), at);
  if (pointer.spot === undefined) pointer.spot = isOn && isNear(spots.ownClick, at) ? at : null;
  if (!isNear(pointer.spot, at)) pointer.spot = null; // the user moved on, and may come back there
  const isOutside = !isOn || isNear(spots.left, at) || isNear(pointer.spot, at);
  if (isOutside) pointer.ptrOutside = true;
  else if (pointer.ptrOutside) pointer.enteredAt ??= now;
  pointer.ptrOn = isOn;
}

function isNear(spot: Point | null, at: Point): boolean {
  return (
    !!spot && Math.abs(spot.x - at.x) <= MOXEL_SPOT_PT && Math.abs(spot.y - at.y) <= MOXEL_SPOT_PT
  );
}

export function buttonAt(item: Placed, at: Point, origin: Point): Button | null {
  return (
    item.buttons.find((button) =>
      containsPoint(growBox(translateBox(button, origin), TAP_PAD), at),
    ) ?? null
  );
}

/** Where the mouse is the card's, in global points; null while it has nothing to press. */
export function hotRect({ rect, buttons }: Placed, origin: Point): Box | null {
  return rect && buttons.length > 0 ? growBox(translateBox(rect, origin), HOLD_PAD) : null;
}
