/**
 * NAME     move: moves a beat's ink
 * PURPOSE  Ink is placed on one picture and drawn where its surroundings are now.
 * SCOPE    moveBeat
 */
import type { Pair, Point } from "../../../common/geometry.ts";
import type { ShapeBeat } from "./beat.ts";

export function moveBeat<T extends { kind: string }>(beat: T, by: Point): T {
  if (isShape(beat)) {
    const isRadii = (index: number) => beat.shape === "ellipse" && index === 1;
    const coords = beat.coords.map(([x, y], i): Pair =>
      isRadii(i) ? [x, y] : [x + by.x, y + by.y],
    );
    return { ...beat, coords };
  }
  return isPlaced(beat) ? { ...beat, x: beat.x + by.x, y: beat.y + by.y } : beat;
}

function isShape(beat: { kind: string }): beat is ShapeBeat {
  return beat.kind === "shape";
}
function isPlaced(beat: object): beat is Point {
  return "x" in beat;
}
