/**
 * NAME     movie-text: the titles and captions over the player's picture
 * PURPOSE  The export's own painter draws them, so the player shows what the movie will.
 * NOTES    Drawn at their size on the screen instead of the movie's, which keeps the letters sharp.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { isRecord, type UnknownRecord } from "#page/lib/common/records.ts";
import { bundledFonts } from "#page/lib/render-engine/engine/fonts.ts";
import type { StandIns } from "#page/lib/render-engine/graphics/fonts.ts";
import {
  canvasMeasure,
  createGraphics,
  type DrawnSpec,
  type Graphics,
  withStandIns,
} from "#page/lib/render-engine/graphics/index.ts";
import { readLook } from "#page/lib/render-engine/spec/looks.ts";
import { Node } from "#page/lib/render-engine/spec/node.ts";
import { readCue, readTitle } from "#page/lib/render-engine/spec/sections.ts";
import type { Cue } from "#page/lib/render-engine/spec/types.ts";
import type { EditLayout } from "../edited/index.ts";
import { el } from "../shell/elements.ts";

export interface MovieText {
  node: HTMLCanvasElement;
  /** `standIns`: the fonts drawn for those that this computer lacks. */
  show(edit: EditLayout, spec: object, frame: number, standIns?: StandIns): void;
}

export function createMovieText(): MovieText {
  const node = el("canvas", { class: "ws-movie-text", "aria-hidden": "true" });
  const context = node.getContext("2d");
  let shown: { spec: object; text: DrawnSpec; frame: number } | null = null;
  let painter: Graphics | null = null;
  let fonts: Promise<void> | null = null;

  new ResizeObserver(([entry]) => {
    const [size] = entry?.devicePixelContentBoxSize ?? [];
    if (!size?.inlineSize || !size.blockSize) return; // a redraw is moving it
    node.width = size.inlineSize;
    node.height = size.blockSize;
    drawAnew();
  }).observe(node, { box: "device-pixel-content-box" });

  function drawAnew(): void {
    painter = null;
    draw();
  }

  function draw(): void {
    if (!context || !shown) return;
    painter ??= createGraphics(scaledTo(node.height, shown.text), {
      measure: canvasMeasure(context),
      makeCanvas: (width, height) => new OffscreenCanvas(width, height),
      image: () => null,
    });
    painter.draw(context, shown.frame);
  }

  return {
    node,
    show(edit, spec, frame, standIns = {}) {
      fonts ??= bundledFonts(standIns).then(drawAnew);
      if (shown?.spec !== spec) {
        shown = { spec, text: withStandIns(textOf(edit, spec), standIns), frame };
        drawAnew();
      } else if (shown.frame !== frame) {
        shown.frame = frame;
        draw();
      }
    },
  };
}

/** Keeps the movie's exact shape, which decides how much room a caption has. */
function scaledTo(height: number, text: DrawnSpec): DrawnSpec {
  const { output } = text;
  return { ...text, output: { ...output, width: (output.width / output.height) * height, height } };
}

/** Leaves out what can't be read. */
function textOf({ shape, fps, frames }: EditLayout, spec: object): DrawnSpec {
  const { captions, titles }: UnknownRecord = { ...spec };
  const { look, cues }: UnknownRecord = isRecord(captions) ? captions : {};
  const readable = <T>(items: unknown, read: (node: Node, duration: number) => T): T[] =>
    (Array.isArray(items) ? items : []).flatMap(
      (item) => attempt(() => read(new Node(item), frames)) ?? [],
    );
  const drawnLook = isRecord(look) && attempt(() => readLook(new Node(look)));
  return {
    output: { width: shape.w, height: shape.h, captions: "burned" },
    rate: fps,
    captions: !drawnLook ? null : { look: drawnLook, cues: readable(cues, readSaidCue) },
    titles: readable(titles, readTitle),
    logo: null,
  };
}

/** The main process has taken out every text that looks like a path, such as the word "/". */
function readSaidCue(node: Node, duration: number): Cue {
  const { value } = node;
  if (!isRecord(value) || !Array.isArray(value["words"])) return readCue(node, duration);
  const words = value["words"].filter((word) => isRecord(word) && "text" in word);
  return readCue(new Node({ ...value, words }), duration);
}
