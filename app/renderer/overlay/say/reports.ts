/**
 * NAME     reports: reports the positions of cards to the main process
 * PURPOSE  A click counts only where the user saw the button and, briefly, where it just was.
 * SCOPE    sayAck, holdPreviousBounds, forgetAck
 */
import type { SayShown } from "#bridge/types/say.ts";
import { unionOf, type Box } from "#page/lib/common/geometry.ts";
import { SAY_RECT_MAX } from "#page/lib/moxel/say-card/index.ts";
import { sendToMain } from "../bridge.ts";
import { layoutBox, nonceOf, viewBoxOf } from "./stack.ts";

/**
 * How long a card that jumped still counts at its old position, so that a click on its way does not
 * fall through.
 */
export const SAY_MOVE_GUARD_MS = 700;
const REMEMBERED = 40;

interface Hold {
  until: number;
  rect: Box;
}
const sent = new Map<string, { text: string; shown: SayShown }>();
const holds = new Map<string, Hold>();

export function sayAck(item: HTMLElement): void {
  const nonce = nonceOf(item);
  if (!nonce) return;
  const view = viewBoxOf();
  const buttons = [...item.querySelectorAll<HTMLElement>(".say-btn, .say-toggle")]
    .filter((button) => button.dataset["action"])
    .sort((a, b) => Number(a.matches(".say-toggle")) - Number(b.matches(".say-toggle")))
    .map((button) => ({ id: button.dataset["action"] ?? "", ...layoutBox(button) }))
    .filter((button) => !view || isWithin(button, view));
  const fullWords = item.querySelector<HTMLElement>(".say-detail:not([hidden])");
  const card = layoutBox(item);
  const own = fullWords ? reaching(layoutBox(fullWords), card) : card;
  const rect = (view && cutTo(own, view)) ?? own;

  const hold = holds.get(nonce);
  if (hold && hold.until <= performance.now()) holds.delete(nonce);
  const held = holds.get(nonce);
  const shown: SayShown = {
    nonce,
    rect: held ? reaching(held.rect, rect) : rect,
    buttons,
    ...(fullWords && { isReading: true }),
  };
  const text = JSON.stringify(shown);
  if (sent.get(nonce)?.text === text) return;
  sent.delete(nonce);
  sent.set(nonce, { text, shown });
  for (const oldest of sent.keys()) {
    if (sent.size <= REMEMBERED) break;
    sent.delete(oldest);
  }
  sendToMain((ov) => ov.sayShown(shown));
}

/** Returns whether any hold was set. If so, the position must be reported again when it expires. */
export function holdPreviousBounds(items: readonly HTMLElement[]): boolean {
  let isHeld = false;
  for (const item of items) {
    const last = sent.get(nonceOf(item))?.shown;
    if (!last) continue;
    const now = performance.now();
    const running = holds.get(last.nonce);
    const rect = running && running.until > now ? running.rect : last.rect;
    holds.set(last.nonce, { until: now + SAY_MOVE_GUARD_MS, rect });
    isHeld = true;
  }
  return isHeld;
}

export function forgetAck(nonce: string): void {
  sent.delete(nonce);
  holds.delete(nonce);
}

/**
 * Returns the union of both positions, limited to the largest size that the main process accepts.
 */
function reaching(old: Box, now: Box): Box {
  const both = unionOf([old, now]) ?? now;
  if (both.w <= SAY_RECT_MAX.w && both.h <= SAY_RECT_MAX.h) return both;
  const [x, w] = stretch(old.x, old.w, now.x, now.w, SAY_RECT_MAX.w);
  const [y, h] = stretch(old.y, old.h, now.y, now.h, SAY_RECT_MAX.h);
  const box = { x, y, w, h };
  const meetsOld = cutTo(box, old) !== null;
  return meetsOld && w >= now.w && h >= now.h ? box : now;
}

function stretch(
  from: number,
  size: number,
  to: number,
  own: number,
  max: number,
): [number, number] {
  const start = Math.min(from, to);
  const end = Math.max(from + size, to + own);
  if (end - start <= max) return [start, end - start];
  return from < to ? [to + own - max, max] : [to, max];
}

function isWithin(box: Box, view: Box): boolean {
  return (
    box.x >= view.x &&
    box.y >= view.y &&
    box.x + box.w <= view.x + view.w &&
    box.y + box.h <= view.y + view.h
  );
}

function cutTo(box: Box, view: Box): Box | null {
  const [x, y] = [Math.max(box.x, view.x), Math.max(box.y, view.y)];
  const w = Math.min(box.x + box.w, view.x + view.w) - x;
  const h = Math.min(box.y + box.h, view.y + view.h) - y;
  return w > 0 && h > 0 ? { x, y, w, h } : null;
}
