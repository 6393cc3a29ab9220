/**
 * NAME     node: the small Moxel that flies over the screen
 * PURPOSE  The node's pivot is the pencil's nib, so placing it puts the nib on the spot.
 * SCOPE    makeMoxelCursorNode, placeCursor, cursorPivot, cursorHalf, setCursorPencil, setCursorWriting
 * NOTES    Only the transform attribute moves a node. It never rotates or changes size.
 */
import type { Point } from "#page/lib/common/geometry.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import {
  type Attribute,
  attributesOf,
  classesOf,
  type GlyphNode,
  glyphSpec,
  gradientElement,
  type GradientSpec,
  MOXEL_CURSOR_PT,
  MOXEL_GLYPH_VB,
  MOXEL_NIB,
  MOXEL_SHELL_W,
} from "#page/lib/moxel/character/index.ts";
import { page } from "../page-state.ts";

const HALF_PT = 62;
const DRAWING = "moxel-point-cursor--drawing";
const WRITING = "moxel-point-cursor--writing";

let nodesMade = 0;

/** Returns a detached node in the resident's skin, with both pencils stowed. */
export function makeMoxelCursorNode(inkScale: number): SVGGElement {
  const k = Number.isFinite(inkScale) && inkScale > 0 ? inkScale : 1;
  const scale = (MOXEL_CURSOR_PT * k) / MOXEL_SHELL_W;
  const half = HALF_PT * k;
  const { x, y } = MOXEL_GLYPH_VB;
  const left = half - (MOXEL_NIB.x - x) * scale;
  const top = half - (MOXEL_NIB.y - y) * scale;
  const transform = `translate(${left} ${top}) scale(${scale}) translate(${-x} ${-y})`;
  const { defs, body } = glyphSpec(++nodesMade, page.residentSkin);
  return makeSvg(
    document,
    "g",
    { class: "moxel-point-cursor", "data-half": half },
    makeSvg(document, "defs", {}, ...defs.map(buildGradient)),
    makeSvg(document, "g", { transform }, ...body.map(buildPart)),
  );
}

function buildGradient(spec: GradientSpec): SVGElement {
  const { tag, attributes, stops } = gradientElement(spec);
  return build(tag, attributes, ...stops.map((stop) => build("stop", stop)));
}

function buildPart(part: GlyphNode): SVGElement {
  if (!("g" in part)) return build(part.tag, attributesOf(part));
  const attributes = { class: classesOf(part), transform: part.transform };
  return makeSvg(document, "g", attributes, ...part.children.map(buildPart));
}

function build(tag: keyof SVGElementTagNameMap, attributes: Attribute[], ...children: Node[]) {
  return makeSvg(document, tag, Object.fromEntries(attributes), ...children);
}

/** Half the side of the square around the nib that holds the drawing, in native pixels. */
export function cursorHalf(node: SVGGElement): number {
  return Number(node.dataset["half"] ?? HALF_PT);
}

export function placeCursor(node: SVGGElement, x: number, y: number): void {
  const half = cursorHalf(node);
  node.setAttribute("transform", `translate(${x} ${y}) scale(1) translate(${-half} ${-half})`);
}

/** Where the nib is now, also in mid-flight. Null for a node that was never placed. */
export function cursorPivot(node: SVGGElement): Point | null {
  const [, x, y] = /^translate\((\S+) (\S+)\)/.exec(node.getAttribute("transform") ?? "") ?? [];
  return x === undefined ? null : { x: Number(x), y: Number(y) };
}

/** Brings the drawing pencil out, or stows it. Either way the writing pencil is stowed. */
export function setCursorPencil(node: SVGGElement, isOut: boolean): void {
  node.classList.toggle(DRAWING, isOut);
  setCursorWriting(node, false);
}

export function setCursorWriting(node: SVGGElement, isOut: boolean): void {
  if (isOut) {
    node.classList.remove(DRAWING);
    node.classList.add(WRITING);
  } else if (node.classList.contains(WRITING)) {
    node.classList.remove(WRITING);
    // The pen turns these with inline styles. Without them the arm eases home.
    for (const part of node.querySelectorAll<SVGElement>(".moxel-arm-l, .moxel-hand-l")) {
      part.style.transform = "";
    }
  }
}
