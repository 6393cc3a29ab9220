/**
 * NAME     overlay-anchor: positions a small overlay beside a meeting's window
 * PURPOSE  Camera, speaker and Moxel stay on one line of sight, without jitter as the window moves.
 * SCOPE    Exports computeAnchor, pickBestEdge and throttleAnchor.
 * NOTES    No caller yet. All values share one coordinate space of the caller's choice.
 */
import { clamp, rectsIntersect, type Rect } from "#page/lib/common/geometry.ts";

export const GAP_PX = 8;
const EDGES = ["right", "left", "above", "below"] as const;
export type Edge = (typeof EDGES)[number];
export interface Anchor {
  /** The top left corner. */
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

/** Returns the first edge with enough room, or the preferred edge if none has. */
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

/** Returns null if every position would cover the meeting. */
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

/** Returns null if the last move was too recent. The caller keeps that time. */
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

/** Returns the room left on each side with the overlay placed flush against the window. */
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
