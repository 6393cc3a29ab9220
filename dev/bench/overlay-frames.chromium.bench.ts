/**
 * NAME     overlay-frames.bench: the script time of one frame while Moxel flies and draws
 * PURPOSE  A frame's script may take at most 1 ms.
 * SCOPE    npm run bench -- overlay-frames. `dev/previews/drawing/films.ts cost` measures the running app.
 */
import { bench, describe } from "vitest";
import "#page/lib/moxel/character/moxel.css";
import "#page/overlay/overlay.css";
import { makeSvg } from "#page/lib/dom/make.ts";
import { runFlight } from "#page/overlay/cursor/flight.ts";
import { makeMoxelCursorNode } from "#page/overlay/cursor/node.ts";
import { armStrokesHidden, traceStrokes } from "#page/overlay/cursor/trace.ts";
import { mountScene } from "#page/overlay/scene/layer.ts";

const BUDGET_MS = 1;

const layer = mountScene(document.body, 0, { w: 2880, h: 1800 });
const cursorNode = makeMoxelCursorNode(2);
const ring = Array.from({ length: 200 }, (_, i) => {
  const angle = (i / 199) * 2 * Math.PI;
  return `${900 + 400 * Math.cos(angle)} ${900 + 300 * Math.sin(angle)}`;
});
layer.svg.append(
  makeSvg(document, "path", { class: "moxel-target-shape", d: `M ${ring.join(" L ")}` }),
  cursorNode,
);
const strokes = armStrokesHidden(layer);

/** Returns a function that runs the animation's next frame, and restarts it when it has ended. */
function framesOf(start: () => unknown): () => void {
  let next: (() => void) | null = null;
  const capture = (callback: FrameRequestCallback) => {
    next = () => callback(0);
    return 0;
  };
  return () => {
    const [frame, real] = [next ?? start, window.requestAnimationFrame.bind(window)];
    next = null;
    window.requestAnimationFrame = capture;
    frame();
    window.requestAnimationFrame = real;
  };
}

describe(`one frame, within ${BUDGET_MS} ms`, () => {
  const trip = { startX: 100, startY: 1500, endX: 2600, endY: 300, sceneId: 0, dpr: 2 };
  bench(
    "in flight",
    framesOf(() => runFlight({ ...trip, cursorNode })),
  );
  bench(
    "tracing a ring of 200 points",
    framesOf(() => traceStrokes(strokes, cursorNode, layer)),
  );
});
