/**
 * NAME     overlay-anchor: a place for something small beside a meeting's window
 * PURPOSE  from the camera over the speaker to him the eye follows one line, and he doesn't jitter as the window moves
 * SCOPE    computeAnchor, pickBestEdge, throttleAnchor
 * NOTES    all in one space of the caller's choosing; nothing calls it yet
 */
import { clamp, rectsIntersect, type Rect } from "#page/lib/common/geometry.ts";

export const GAP_PX = 8;
const EDGES = ["right", "left", "above", "below"] as const;
export type Edge = (typeof EDGES)[number];
export interface Anchor {
  /** Of its top left corner. */
  x: number;
  y: number;
  edge: Edge;
}

type Size = Pick<Rect, "width" | "height">;
interface Scene {
  meetingBounds: Rect;
  overlaySize: Size;
  screenBounds: Rect;
}

/** The first edge with room for it; the preferred one when there is none. */
export function pickBestEdge(
  meetingBounds: Rect,
  overlaySize: Size,
  screenBounds: Rect,
  preferred?: Edge,
): Edge {
  const room = roomAt({ meetingBounds, overlaySize, screenBounds });
  const order = preferred ? [preferred, ...EDGES] : EDGES;
  return order.find((edge) => room[edge] >= GAP_PX) ?? order[0] ?? "right";
}

/** Null when it would cover the meeting wherever it stood. */
export function computeAnchor(scene: Partial<Scene> & { preferred?: Edge }): Anchor | null {
  const { meetingBounds, overlaySize, screenBounds, preferred = "right" } = scene;
  if (!meetingBounds || !overlaySize || !screenBounds) return null;
  const whole = { meetingBounds, overlaySize, screenBounds };
  const edge = pickBestEdge(meetingBounds, overlaySize, screenBounds, preferred);
  const at = placeAt(edge, whole);
  const onScreen = {
    x: clamp(at.x, screenBounds.x, screenBounds.x + screenBounds.width - overlaySize.width),
    y: clamp(at.y, screenBounds.y, screenBounds.y + screenBounds.height - overlaySize.height),
  };
  if (!rectsIntersect({ ...onScreen, ...overlaySize }, meetingBounds)) return { ...onScreen, edge };

  const room = roomAt(whole);
  const widest = Math.max(...Object.values(room));
  const way = (["right", "left", "below", "above"] as const).find((side) => room[side] === widest);
  if (widest < 0 || !way) return null;
  const out = placeAt(way, whole);
  const isBeside = way === "right" || way === "left";
  return isBeside ? { x: out.x, y: onScreen.y, edge: way } : { x: onScreen.x, y: out.y, edge: way };
}

/** Null when it moved too lately; the caller keeps the time of its last move. */
export function throttleAnchor({
  lastMoveAt = 0,
  minIntervalMs = 2_000,
  now = Date.now(),
  computed,
}: {
  lastMoveAt?: number;
  minIntervalMs?: number;
  now?: number;
  computed: Anchor | null;
}): Anchor | null {
  return now - lastMoveAt < minIntervalMs ? null : computed;
}

/** What is left of the screen on each side, once it stands there without a gap. */
function roomAt({
  meetingBounds: m,
  overlaySize: o,
  screenBounds: s,
}: Scene): Record<Edge, number> {
  return {
    right: s.x + s.width - (m.x + m.width) - o.width,
    left: m.x - s.x - o.width,
    above: m.y - s.y - o.height,
    below: s.y + s.height - (m.y + m.height) - o.height,
  };
}

/** Centred along that edge. */
function placeAt(
  edge: Edge,
  { meetingBounds: m, overlaySize: o }: Scene,
): { x: number; y: number } {
  const x = m.x + Math.round(m.width / 2 - o.width / 2);
  const y = m.y + Math.round(m.height / 2 - o.height / 2);
  switch (edge) {
    case "right":
      return { x: m.x + m.width + GAP_PX, y };
    case "left":
      return { x: m.x - GAP_PX - o.width, y };
    case "above":
      return { x, y: m.y - GAP_PX - o.height };
    case "below":
      return { x, y: m.y + m.height + GAP_PX };
  }
}
