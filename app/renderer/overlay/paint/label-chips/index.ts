/**
 * NAME     label-chips: a few words beside a mark
 * PURPOSE  Names a mark with a small pill that covers no text, ink or neighbouring element.
 * SCOPE    paintLabelChip
 */
import { growBox, overlapArea, type Box } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { regionOf } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { workArea } from "../../coordinates.ts";
import { inkOf, type InkBeat, type SceneLayer } from "../../scene/layer.ts";
import { textWidth } from "../../text/measure.ts";
import { inkTextColor } from "../ink-palette.ts";
import { measuredWords, pageClutter, pageWords } from "../page-words.ts";

/** In points. */
const CHIP = { size: 13, height: 24, pad: 10, gap: 5 };

/** `mark`: the box of what was drawn; `fill`: the ink it was drawn in. */
export function paintLabelChip(
  scene: SceneLayer,
  beat: InkBeat,
  mark: Box | null,
  fill: string,
): void {
  const label = beat.label.trim();
  if (!label || !mark || showsOwnLabel(beat)) return;
  const { k } = scene;
  const width = textWidth(label, CHIP.size, 600) + 2 * CHIP.pad;
  const size = { w: width * k, h: CHIP.height * k };
  const at = { ...chipPlace(scene, beat, mark, size), ...size };
  scene.chipBoxes.push(at);

  const pill = makeSvg(document, "rect", {
    x: at.x,
    y: at.y,
    width: at.w,
    height: at.h,
    rx: at.h / 2,
    fill,
  });
  const words = makeSvg(
    document,
    "text",
    {
      x: at.x + at.w / 2,
      y: at.y + at.h / 2,
      dy: "0.35em",
      "text-anchor": "middle",
      "font-size": CHIP.size * k,
      fill: inkTextColor(fill),
    },
    label,
  );
  scene.svg.append(makeSvg(document, "g", { class: "moxel-ink-chip" }, pill, words));
}

/** A control that shows its own text needs no label. */
function showsOwnLabel({ __grounded, box }: InkBeat): boolean {
  if (!__grounded || !box) return false;
  const words = measuredWords();
  return words ? words.some((word) => overlapArea(word, box) > 0) : box.w > 1.6 * box.h;
}

/** A drawn figure contains no page content, so its label may go inside it. */
function isFigureAround(beat: InkBeat, { x, y, w, h }: Box): boolean {
  const inside = beat.shape === "polygon" ? regionOf(beat)?.inside : undefined;
  return !!inside && [x, x + w].every((across) => inside(across, y) && inside(across, y + h));
}

/** In a figure's own middle, else off the mark's upper right corner, or wherever it covers least. */
function chipPlace(
  scene: SceneLayer,
  beat: InkBeat,
  mark: Box,
  { w, h }: { w: number; h: number },
): { x: number; y: number } {
  const { k, viewBox } = scene;
  const gap = CHIP.gap * k;
  const [left, right] = [mark.x - gap - w, mark.x + mark.w + gap];
  const [over, under] = [mark.y - gap - h, mark.y + mark.h + gap];
  const middle = { x: mark.x + (mark.w - w) / 2, y: mark.y + (mark.h - h) / 2 };
  const places = [
    ...(isFigureAround(beat, growBox({ ...middle, w, h }, gap)) ? [middle] : []),
    { x: right, y: mark.y - 0.55 * h },
    { x: middle.x, y: over },
    { x: left, y: mark.y - 0.55 * h },
    { x: right, y: middle.y },
    { x: left, y: middle.y },
    { x: middle.x, y: under },
    { x: mark.x + mark.w - w, y: over },
    { x: mark.x, y: over },
    { x: mark.x, y: under },
  ];
  const top = workArea().top * k;
  const isOnScreen = ({ x, y }: { x: number; y: number }) =>
    x >= 4 * k && x + w <= viewBox.w - 4 * k && y >= top + 2 * k && y + h <= viewBox.h - 4 * k;
  const words = pageWords().map((word) => growBox(word, 2 * k));
  const [ink, clutter] = [inkOf(scene), pageClutter()];
  const cost = (at: { x: number; y: number }) => {
    const box = { ...at, w, h };
    const sum = (boxes: readonly Box[]) =>
      boxes.reduce((total, other) => total + overlapArea(box, other), 0);
    return 4 * sum([...words, ...ink]) + sum(clutter) + (isOnScreen(at) ? 0 : 100 * w * h);
  };
  let best = places[0] ?? { x: right, y: over };
  let least = Infinity;
  for (const place of places) {
    const covered = cost(place);
    if (covered < least) [best, least] = [place, covered];
  }
  return best;
}
