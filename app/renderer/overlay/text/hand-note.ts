/**
 * NAME     hand-note: a handwritten note
 * PURPOSE  A few words are written stroke by stroke beside what they explain, without covering
 *          other text.
 * SCOPE    paintHandText; place, for notes in a font as well
 */
import { growBox, unionOf, type Box } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import {
  inkFor,
  inkPath,
  inkWidths,
  layout,
  type Note,
  sizeFor,
} from "#page/lib/moxel/ink/handwriting/index.ts";
import { placeNote, type Spot } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { run } from "#page/lib/moxel/ink/teach-play/index.ts";
import { plan } from "#page/lib/moxel/ink/writer/index.ts";
import { page, reducedMotion } from "../page-state.ts";
import { skinOfColor } from "../paint/ink-palette.ts";
import { measuredWords, pageClutter, pageLumUnder, pageWords } from "../paint/page-words.ts";
import { characterBoundsPx } from "../resident/state.ts";
import { inkOf, type SceneLayer } from "../scene/layer.ts";
import type { PaintedText } from "./index.ts";

/** How wide a note may grow before it wraps, in writing sizes. */
const WIDEST_EM = 16;

/** Returns null when the alphabet lacks one of the characters. */
export function paintHandText(scene: SceneLayer, beat: TextBeat): PaintedText | null {
  const { k, viewBox } = scene;
  const figure = page.showLane.startsWith("teach") ? unionOf(scene.strokeBoxes) : null;
  const size = sizeFor({ k, vbW: viewBox.w, ...(figure ? { figure } : {}) });
  const room = viewBox.w - beat.x - 12 * k;
  const maxWidth = Math.max(5 * size, Math.min(WIDEST_EM * size, room));
  const laid = layout(beat.text, { x: beat.x, y: beat.y, size, maxWidth });
  if (!laid.ok) return null;

  const { dx, dy } = place(scene, laid.box);
  const box = { ...laid.box, x: laid.box.x + dx, y: laid.box.y + dy };
  scene.chipBoxes.push(box);
  const { hex } = inkFor(skinOfColor(beat.color), pageLumUnder(box));
  const group = makeSvg(document, "g", {
    class: "moxel-hand-note",
    transform: `translate(${dx} ${dy})`,
    fill: hex,
  });
  scene.svg.append(group);
  return { box, show: (at) => (at === "once" ? whole(group, laid, k) : write(group, laid, k)) };
}

/** Where the reply put it, unless something is there. */
export function place(scene: SceneLayer, box: Box): Spot {
  const { k, viewBox } = scene;
  const character = characterBoundsPx(k);
  const words = measuredWords() ?? [];
  const busy = words.length > 0 ? [] : pageWords(); // words not measured yet: avoid every busy area
  return placeNote(box, {
    bounds: growBox({ x: 0, y: 0, ...viewBox }, -8 * k),
    k,
    words,
    blocks: [...inkOf(scene), ...busy, ...(character ? [character] : [])],
    clutter: pageClutter(),
  });
}

async function whole(group: SVGGElement, note: Note, k: number): Promise<void> {
  for (const { pts } of note.strokes) {
    group.append(makeSvg(document, "path", { d: inkPath(pts, inkWidths(pts, note.pen, k)) }));
  }
}

/** Reveals the ink at handwriting speed, without showing the pencil. */
async function write(group: SVGGElement, note: Note, k: number): Promise<void> {
  if (reducedMotion()) return whole(group, note, k);
  const pen = plan(note, { k });
  const strokes = note.strokes.map(({ pts }) => {
    const path = makeSvg(document, "path");
    return { pts, widths: inkWidths(pts, note.pen, k), path };
  });
  group.append(...strokes.map(({ path }) => path));
  const ink = (i: number, upto?: number) => {
    const stroke = strokes[i];
    stroke?.path.setAttribute("d", inkPath(stroke.pts, stroke.widths, upto));
  };
  let done = 0;
  const inkBefore = (i: number) => {
    while (done < i) ink(done++);
  };
  await run({
    total: pen.T,
    alive: () => group.isConnected,
    step(ms) {
      const { i, s, down } = pen.nibAt(ms);
      inkBefore(down ? i : i + 1);
      if (down) ink(i, s);
    },
    end: () => inkBefore(strokes.length),
  });
}
