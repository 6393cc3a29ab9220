/**
 * NAME     relayout: positions the cards beside Moxel
 * PURPOSE  Cards follow Moxel, avoid the drawing, and never move from under the pointer unreported.
 * SCOPE    sayRelayout, placeDetail; noteMenuBar and keepOff for what they keep off
 * NOTES    Runs on every change and three times a second while a card shows, so results are cached
 *          until their inputs change.
 */
import { boxesIntersect, type Box, type Size } from "#page/lib/common/geometry.ts";
import {
  detailPlace,
  place,
  PLACE,
  type Placed,
  type Tail,
} from "#page/lib/moxel/say-card/index.ts";
import { workArea } from "../coordinates.ts";
import { pieces } from "../registry.ts";
import { reducedMotion } from "../page-state.ts";
import { reportResidentPainted } from "../resident/painted.ts";
import { returnOnceFree } from "../resident/place.ts";
import { resident, residentBox, residentHome } from "../resident/state.ts";
import { cardObstacles } from "../paint/placed-boxes.ts";
import { avoidBoxes } from "./avoid-boxes.ts";
import { holdPreviousBounds, SAY_MOVE_GUARD_MS, sayAck } from "./reports.ts";
import { itemFor, layoutBox, sayItems, stackElement, viewBoxOf } from "./stack.ts";

const AGAIN_MS = 300;
/** A larger move in one step counts as a jump. */
const JUMP_PT = 32;
const TAILS: readonly Tail[] = ["br", "bl", "tr", "tl"];

/** As sent with the last card. */
let sentMenuBar: number | null = null;
const ownWindows = new Map<string, Box>();
let hangs = false;
let last: { x: number; y: number } | null = null;
let timer: ReturnType<typeof setInterval> | undefined;

export function noteMenuBar(height: number): void {
  sentMenuBar = Math.max(0, height);
}
function menuBarHeight(): number {
  return sentMenuBar ?? workArea().top;
}

/**
 * Records the area of the screen-control pill or another of the app's windows. A card there
 * would hide a button or be hidden itself.
 */
export function keepOff(which: "panel" | "ask-box" | "studio" | "pill", at: Box | null): void {
  if (at) ownWindows.set(which, at);
  else ownWindows.delete(which);
  sayRelayout();
}

export function sayRelayout(): void {
  const stack = stackElement();
  const items = sayItems();
  if (!stack || items.length === 0) {
    if (stack) stack.hidden = true;
    clearInterval(timer);
    timer = undefined;
    last = null;
    return changed();
  }
  timer ??= setInterval(sayRelayout, AGAIN_MS);
  stack.hidden = false;

  const room = workArea().bottom - menuBarHeight() - 2 * PLACE.gutter;
  const isTall = stack.scrollHeight > room;
  stack.classList.toggle("is-tall", isTall);
  stack.style.maxHeight = isTall ? `${room}px` : "";
  const anchor = sayAnchor();
  const at = placeStack(anchor.box, { w: stack.offsetWidth, h: stack.offsetHeight });
  hangs = at.tail.startsWith("t") || (at.tail === "" && at.y > anchor.box.y);
  stack.classList.toggle("hangs", hangs);
  stack.style.left = `${at.x}px`;
  stack.style.top = `${at.y}px`;
  const nearest = items.at(-1);
  const tail = anchor.hasTail && !isTall ? at.tail : "";
  for (const item of items)
    for (const corner of TAILS)
      item.classList.toggle(`tail-${corner}`, item === nearest && corner === tail);

  const hasJumped = last !== null && Math.hypot(at.x - last.x, at.y - last.y) > JUMP_PT;
  last = { x: at.x, y: at.y };
  if (hasJumped) {
    if (holdPreviousBounds(items)) setTimeout(sayRelayout, SAY_MOVE_GUARD_MS + 10);
    if (!resident.held) popAgain(items);
  }
  for (const item of items) {
    placeDetail(item);
    sayAck(item);
  }
  changed();
}

function changed(): void {
  pieces.placeSubtitle?.();
  pieces.reportControls?.();
  reportResidentPainted();
  returnOnceFree();
}

/** Moxel's box, or the home box while away. On other displays, the lower right corner. */
function sayAnchor(): { box: Box; hasTail: boolean } {
  const elsewhere = itemFor("local:note") ? pieces.characterAwayBox?.() : null;
  const here = elsewhere ?? residentBox();
  if (here) return { box: here, hasTail: true };
  const corner = { x: window.innerWidth - 24, y: window.innerHeight - 26, w: 0, h: 0 };
  return { box: residentHome() ?? corner, hasTail: false };
}

const NOTHING: readonly Box[] = [];
const placements = new Map<string, { key: string; avoid: unknown; at: Placed }>();

/** Caches the last placement per `slot`. */
function placeOnce(
  slot: string,
  moxel: Box,
  size: Size,
  avoid: readonly Box[],
  marks = "",
): Placed {
  const viewport = { w: window.innerWidth, h: workArea().bottom }; // above the Dock or the taskbar
  const menuBar = menuBarHeight();
  const taken = [...ownWindows.values()];
  const key = JSON.stringify([viewport, moxel, size, menuBar, taken, marks]);
  const known = placements.get(slot);
  if (known?.key === key && known.avoid === avoid) return known.at;
  const all = [...avoid, ...taken, ...(marks ? cardObstacles() : [])];
  const at = place({ viewport, moxel, ...size, menuBar, avoid: all });
  placements.set(slot, { key, avoid, at });
  return at;
}

function placeStack(moxel: Box, size: Size): Placed {
  const avoid = itemFor("local:note") ? avoidBoxes() : NOTHING;
  const at = placeOnce("plain", moxel, size, avoid);
  const marks = cardObstacles();
  if (!marks.some((mark) => boxesIntersect(mark, { ...at, ...size }))) return at;
  const rounded = marks.map(({ x, y, w, h }) => [x, y, w, h].map(Math.round));
  return placeOnce("marks", moxel, size, avoid, JSON.stringify(rounded));
}

/** The full text opens outside its card, on the side with room. */
export function placeDetail(item: HTMLElement): void {
  const detail = item.querySelector<HTMLElement>(".say-detail");
  if (!detail || detail.hidden) return;
  const { side, maxH } = detailPlace({
    viewport: { w: window.innerWidth, h: window.innerHeight },
    card: layoutBox(item),
    menuBar: menuBarHeight(),
    hangs,
    moxel: residentBox(),
    view: viewBoxOf(),
  });
  if (detail.dataset["side"] !== side) detail.dataset["side"] = side;
  if (detail.style.maxHeight !== `${maxH}px`) detail.style.maxHeight = `${maxH}px`;
}

function popAgain(items: readonly HTMLElement[]): void {
  if (reducedMotion()) return;
  for (const item of items) {
    item.style.animation = "none";
    item.getBoundingClientRect(); // forces a reflow, which restarts the animation
    item.style.animation = "say-in 220ms cubic-bezier(0.2, 0.9, 0.3, 1.15) both";
    const done = () => {
      item.style.animation = "";
      item.classList.add("is-steady");
      changed();
    };
    item.addEventListener("animationend", done, { once: true });
  }
}
