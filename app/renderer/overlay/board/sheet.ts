/**
 * NAME     sheet: the drawing of the teaching board
 * PURPOSE  A paper or ink sheet with a close control, and a copy of the user's question in its corner.
 * SCOPE    Exports BOARD_THEMES and the builders of the board's elements. Native pixels.
 */
import type { BoardTheme } from "#bridge/types/overlay.ts";
import {
  type Box,
  boxCenter,
  growBox,
  intersectBoxes,
  type Size,
} from "#page/lib/common/geometry.ts";
import { make, makeSvg } from "#page/lib/dom/make.ts";
import { toPoints } from "../coordinates.ts";

/**
 * `lit` fades into `bg` across the sheet, and `bg` stands alone when the user asks for less
 * transparency. `edgeMore` replaces `edge` for more contrast. `shadow` is an opacity, not a
 * colour.
 */
export const BOARD_THEMES = {
  paper: {
    bg: "#EDE9E0",
    lit: "#F5F2EB",
    edge: "rgba(38,38,36,0.10)",
    edgeMore: "rgba(38,38,36,0.30)",
    closeFill: "rgba(38,38,36,0.07)",
    closeInk: "#57554F",
    ring: "rgba(38,38,36,0.16)",
    slot: "#FFFFFF",
    shadow: 0.55,
  },
  ink: {
    bg: "#262624",
    lit: "#34342F",
    edge: "rgba(247,246,243,0.08)",
    edgeMore: "rgba(247,246,243,0.30)",
    closeFill: "rgba(247,246,243,0.10)",
    closeInk: "rgba(247,246,243,0.78)",
    ring: "rgba(247,246,243,0.16)",
    slot: "#000000",
    shadow: 0.3,
  },
} as const satisfies Record<BoardTheme, unknown>;

const WORDS = { board: "Moxel's board", close: "Close" };
/**
 * The _PT sizes are in points and are multiplied by `k` wherever they are drawn.
 */
const SHEET_RADIUS_PT = 14;
const COPY_RADIUS_PT = 10;
const CROSS_ARM_PT = 5;

/**
 * The boxes and `view` are in native pixels, and `k` is the number of those to a point. A null
 * `close` leaves out the drawn control.
 */
export interface Sheet {
  theme: BoardTheme;
  rect: Box;
  close: Box | null;
  view: Size;
  k: number;
}

export function drawSheet(sheet: Sheet): { svg: SVGSVGElement; copyGroup: SVGGElement } {
  const { theme, rect, close, view, k } = sheet;
  const face = BOARD_THEMES[theme];
  // Both preferences are read once per drawing, so a change shows only on the next board that
  // opens.
  const isFlat = matchMedia("(prefers-reduced-transparency: reduce)").matches;
  const isStark = matchMedia("(prefers-contrast: more)").matches;
  const radius = SHEET_RADIUS_PT * k;
  const surface = isFlat
    ? { fill: face.bg }
    : { fill: "url(#moxel-board-lit)", filter: "url(#moxel-board-lift)" };
  // Returned empty and kept by the caller, which fills it when a copy is asked for and replaces
  // its children each time. It comes after the sheet's face so that the copy lies on top.
  const copyGroup = makeSvg(document, "g", { class: "moxel-board-copy" });
  const svg = makeSvg(
    document,
    "svg",
    {
      class: "moxel-board",
      viewBox: `0 0 ${view.w} ${view.h}`,
      preserveAspectRatio: "none",
      role: "img",
      "aria-label": WORDS.board,
    },
    lightAndLift(sheet),
    makeSvg(document, "rect", { ...rounded(rect, radius), ...surface }),
    outline(growBox(rect, -0.5), radius - 0.5, isStark ? face.edgeMore : face.edge, k),
    copyGroup,
    close && closeControl(close, sheet),
  );
  // The sheet grows out of its close control and folds back into it, or uses its top right corner
  // if there is none. A CSS origin is in points, hence the division: with `k` 2, a control centred
  // at x 1940 gives 970px.
  const origin = close ? boxCenter(close) : { x: rect.x + rect.w, y: rect.y };
  svg.style.transformOrigin = `${origin.x / k}px ${origin.y / k}px`;
  return { svg, copyGroup };
}

function lightAndLift({ theme, k }: Sheet): SVGElement {
  const face = BOARD_THEMES[theme];
  const light = makeSvg(
    document,
    "radialGradient",
    { id: "moxel-board-lit", cx: 0.12, cy: 0.06, r: 1.1 },
    makeSvg(document, "stop", { offset: 0, "stop-color": face.lit }),
    makeSvg(document, "stop", { offset: 0.52, "stop-color": face.bg }),
  );
  // The region starts 10% above the sheet and is 130% high, which leaves 20% below it, where the
  // shadow falls. A shadow that reaches past the region is cut off.
  const region = { x: "-10%", y: "-10%", width: "120%", height: "130%" };
  const shadow = { dx: 0, dy: 18 * k, stdDeviation: 24 * k, "flood-opacity": face.shadow };
  const lift = makeSvg(
    document,
    "filter",
    // The default colour space turns the ink face's dark gradient into visible bands.
    { id: "moxel-board-lift", ...region, "color-interpolation-filters": "sRGB" },
    makeSvg(document, "feDropShadow", shadow),
  );
  return makeSvg(document, "defs", {}, light, lift);
}

/**
 * Only draws the control. Clicks go to the HTML button that closeButton lays over the same box.
 */
function closeControl(close: Box, { theme, k }: Sheet): SVGElement {
  const { closeFill, closeInk } = BOARD_THEMES[theme];
  const { x, y } = boxCenter(close);
  const a = CROSS_ARM_PT * k;
  // Two diagonals through the centre. With `k` 2 and a centre at 1940, 260, the first runs from
  // 1930, 250 to 1950, 270.
  const d = `M${x - a} ${y - a}L${x + a} ${y + a}M${x + a} ${y - a}L${x - a} ${y + a}`;
  const line = { stroke: closeInk, "stroke-width": 1.6 * k, "stroke-linecap": "round" };
  return makeSvg(
    document,
    "g",
    {},
    makeSvg(document, "circle", { cx: x, cy: y, r: close.w / 2, fill: closeFill }),
    makeSvg(document, "path", { d, ...line }),
  );
}

/** An invisible button over the drawn control, for clicks and for the screen reader. */
export function closeButton(close: Box, k: number): HTMLButtonElement {
  const names = { "aria-label": WORDS.close, title: WORDS.close };
  const button = make(document, "button", { type: "button", class: "moxel-board-close", ...names });
  // The button stands outside the SVG and its viewBox, so its box must be turned into points
  // first.
  const { x, y, w, h } = toPoints(close, k);
  Object.assign(button.style, { left: `${x}px`, top: `${y}px`, width: `${w}px`, height: `${h}px` });
  return button;
}

export interface Capture {
  /** A data URL. */
  shot: string;
  /**
   * The picture is laid out at this size, so a box to be copied must be measured in the same
   * pixels.
   */
  image: Size;
}

/** Shows `box` of the capture, in the capture's own pixels, whole and centred in the slot. */
export function drawCopy(sheet: Sheet, slot: Box, capture: Capture, box: Box): SVGElement[] {
  const { theme, k } = sheet;
  const face = BOARD_THEMES[theme];
  const radius = COPY_RADIUS_PT * k;
  const picture = makeSvg(document, "image", {
    href: capture.shot,
    width: capture.image.w,
    height: capture.image.h,
    preserveAspectRatio: "none",
  });
  // With `box` as its viewBox, the nested SVG scales it to fit and centres it, which is SVG's
  // default. Where the proportions differ, the rest of the slot shows what lies around the box in
  // the capture.
  const view = { ...rounded(slot), viewBox: `${box.x} ${box.y} ${box.w} ${box.h}` };
  const shown = pictureIn(slot, capture.image, box);
  const id = "moxel-board-copy-clip";
  // The ring comes last and outside the clipped group, because the clip would cut away the outer
  // half of its stroke.
  return [
    makeSvg(document, "clipPath", { id }, makeSvg(document, "rect", rounded(shown, radius))),
    makeSvg(
      document,
      "g",
      { "clip-path": `url(#${id})` },
      makeSvg(document, "rect", { ...rounded(slot), fill: face.slot }),
      makeSvg(document, "svg", view, picture),
    ),
    outline(shown, radius, face.ring, k),
  ];
}

/** The part of the slot that the picture covers. A question at the edge of the screen would leave a bar beside it. */
function pictureIn(slot: Box, image: Size, box: Box): Box {
  // Repeats the nested SVG's fit by hand, so the two must stay in step. For a slot of 200 by 100
  // at 0, 0 and a box of 100 by 100 at the capture's top left corner, the scale is 1 and the
  // picture starts at x 50. The slot's first 50 pixels are then left out. If the picture misses
  // the slot altogether, the whole slot is used.
  const scale = Math.min(slot.w / box.w, slot.h / box.h);
  const middle = boxCenter(slot);
  const of = boxCenter(box);
  const x = middle.x - of.x * scale;
  const y = middle.y - of.y * scale;
  return intersectBoxes(slot, { x, y, w: image.w * scale, h: image.h * scale }) ?? slot;
}

function outline(box: Box, radius: number, stroke: string, k: number): SVGElement {
  // The line never gets thinner than one native pixel: `k` 1 would give 0.75 and is raised to 1,
  // while `k` 2 gives 1.5.
  const line = { fill: "none", stroke, "stroke-width": Math.max(1, 0.75 * k) };
  return makeSvg(document, "rect", { ...rounded(box, radius), ...line });
}

function rounded({ x, y, w, h }: Box, rx?: number) {
  return { x, y, width: w, height: h, rx };
}
