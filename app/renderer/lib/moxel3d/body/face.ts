/**
 * NAME     face: lays the face of the 2D drawing onto the curved front of the head
 * PURPOSE  Moxel has the same face in 3D: a dark glass, a soft highlight and two eyes with lids.
 * SCOPE    Exports buildFace.
 */
import type { BufferGeometry, Mesh, MeshBasicMaterial, Object3D, Shape } from "three";
import type { Library } from "../library.ts";
import type { NodeName } from "../rig/index.ts";
import { clamp, D2R, lerp, smoothstep } from "../rig/maths.ts";
import { DIM, headFrontZ } from "../rig/measures.ts";
import { PATHS, roundedShape, shapeOf } from "./shapes.ts";

type Paint = (x: number, y: number) => readonly number[];
interface Lids {
  top: number;
  bottom: number;
  angle: number;
}

const EYE_COLOR = "#F4F6F6";
const BEZEL_COLOR = "#0A1413";
const BEZEL = { w: 0.75, h: 0.5754, r: 0.244 };
const EYE_H = DIM.eyes.h[1];
/** The glass's gradient, from its lit corner to its dark one. */
const SCREEN = {
  a: { x: -0.28, y: 0.262 },
  b: { x: 0.21, y: -0.262 },
  stops: [
    { at: 0, color: "#2E3A38" },
    { at: 0.5, color: "#182726" },
    { at: 1, color: "#0A1413" },
  ],
} as const;
/** The highlight's opacity, from its lower left end to its upper right one. */
const GLOSS = {
  from: { x: -0.32, y: 0 },
  to: { x: 0.07, y: 0.23 },
  ends: [0.06, 0.03],
  middle: 0.26,
} as const;
/** The middle of the head in the 2D drawing. */
const HEAD_CENTRE = { x: 62, y: 66.41 };

export function buildFace(T: Library, nodes: Readonly<Record<NodeName, Object3D>>) {
  const flat = (options: object) => new T.MeshBasicMaterial({ toneMapped: false, ...options });
  const bezel = roundedShape(T, BEZEL.w, BEZEL.h, BEZEL.r);
  const glass = roundedShape(T, 2 * DIM.glass.h[0], 2 * DIM.glass.h[1], DIM.glass.r);
  const gloss = shapeOf(T, PATHS.gloss, HEAD_CENTRE.x, HEAD_CENTRE.y);
  nodes.hc.add(
    new T.Mesh(onHead(T, bezel, 0.004), flat({ color: BEZEL_COLOR })),
    new T.Mesh(onHead(T, glass, 0.007, screenPaint(T)), flat({ vertexColors: true })),
    new T.Mesh(
      highlight(T, gloss, 0.01),
      flat({ vertexColors: true, transparent: true, side: T.DoubleSide }),
    ),
  );
  const shape = roundedShape(T, 2 * DIM.eyes.h[0], 2 * EYE_H, DIM.eyes.r);
  const geometry = new T.ShapeGeometry(shape, 12);
  // A positive lid angle lowers the outer corner of either eye.
  const eyes = ([-1, 1] as const).map((side) => {
    const eye = new T.Mesh(geometry, eyeMaterial(T));
    eye.renderOrder = 1;
    nodes[side < 0 ? "eyeL" : "eyeR"].add(eye);
    return { side, eye };
  });
  return { setLids: (lids: Lids) => eyes.forEach(({ side, eye }) => setLids(eye, side, lids)) };
}

/** A flat outline laid on the front of the head, `lift` above it. */
function onHead(T: Library, shape: Shape, lift: number, paint?: Paint): BufferGeometry {
  const [points, rings] = [160, 20];
  const outline = shape.getSpacedPoints(points).slice(0, points);
  const centre = outline
    .reduce((sum, point) => sum.add(point), new T.Vector2())
    .divideScalar(points);
  const positions: number[] = [];
  const colors: number[] = [];
  const index: number[] = [];
  const add = (x: number, y: number) => {
    positions.push(x, y, headFrontZ(x, y) + lift);
    if (paint) colors.push(...paint(x, y));
  };
  add(centre.x, centre.y);
  for (let ring = 1; ring <= rings; ring++)
    for (const { x, y } of outline)
      add(lerp(centre.x, x, ring / rings), lerp(centre.y, y, ring / rings));
  for (let i = 0; i < points; i++) {
    const next = (i + 1) % points;
    index.push(0, 1 + i, 1 + next);
    for (let ring = 1; ring < rings; ring++) {
      const [inner, outer] = [1 + (ring - 1) * points, 1 + ring * points];
      index.push(inner + i, outer + i, outer + next, inner + i, outer + next, inner + next);
    }
  }
  const geometry = new T.BufferGeometry();
  geometry.setAttribute("position", new T.Float32BufferAttribute(positions, 3));
  if (paint) geometry.setAttribute("color", new T.Float32BufferAttribute(colors, 3));
  geometry.setIndex(index);
  geometry.computeVertexNormals();
  return geometry;
}

function screenPaint(T: Library): Paint {
  const { a, b, stops } = SCREEN;
  const [first, middle, last] = stops.map(({ color }) => new T.Color(color));
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const mixed = new T.Color();
  return (x, y) => {
    const t = clamp(((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy), 0, 1);
    const half = stops[1].at;
    if (!first || !middle || !last) return [0, 0, 0];
    if (t < half) mixed.lerpColors(first, middle, t / half);
    else mixed.lerpColors(middle, last, (t - half) / (1 - half));
    return mixed.toArray();
  };
}

/** The outline is a thin crescent: its two edges run from end to end, with rows of points between. */
function highlight(T: Library, shape: Shape, lift: number): BufferGeometry {
  const [steps, rows] = [60, 4];
  const outline = shape.getSpacedPoints(2 * steps);
  const { from, to, ends, middle } = GLOSS;
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const positions: number[] = [];
  const colors: number[] = [];
  const index: number[] = [];
  for (let i = 0; i <= steps; i++) {
    const [outer, inner] = [outline[i], outline[2 * steps - i]];
    if (!outer || !inner) continue;
    for (let row = 0; row <= rows; row++) {
      const x = lerp(outer.x, inner.x, row / rows);
      const y = lerp(outer.y, inner.y, row / rows);
      positions.push(x, y, headFrontZ(x, y) + lift);
      const t = clamp(((x - from.x) * dx + (y - from.y) * dy) / (dx * dx + dy * dy), 0, 1);
      const alpha =
        t < 0.4 ? lerp(ends[0], middle, t / 0.4) : lerp(middle, ends[1], (t - 0.4) / 0.6);
      colors.push(1, 1, 1, alpha);
      const at = i * (rows + 1) + row;
      if (i < steps && row < rows)
        index.push(at, at + 1, at + rows + 1, at + 1, at + rows + 2, at + rows + 1);
    }
  }
  const geometry = new T.BufferGeometry();
  geometry.setAttribute("position", new T.Float32BufferAttribute(positions, 3));
  geometry.setAttribute("color", new T.Float32BufferAttribute(colors, 4));
  return geometry.setIndex(index);
}

const LID_PARAMETERS = `
  uniform float lidTop, lidBottom, lidSlope, lidCurve;
  varying vec2 lidPoint;`;
const LID_CUT = `
  float bend = lidCurve * lidPoint.x * lidPoint.x;
  float below = lidTop + lidSlope * lidPoint.x - bend - lidPoint.y;
  float above = lidPoint.y - (lidBottom - bend);
  // Capped, or an eye that a blink has squeezed to a line would fade away.
  float blur = 1.1 * clamp(fwidth(lidPoint.y), 0.0001, 0.024);
  diffuseColor.a *= smoothstep(0.0, blur, below) * smoothstep(0.0, blur, above);`;

/** Cuts the eye along two lid lines. Both eyes share one shader program. */
function eyeMaterial(T: Library): MeshBasicMaterial {
  const lids = {
    lidTop: { value: 1 },
    lidBottom: { value: -1 },
    lidSlope: { value: 0 },
    lidCurve: { value: 0 },
  };
  const material = new T.MeshBasicMaterial({
    color: EYE_COLOR,
    transparent: true,
    toneMapped: false,
    userData: { lids },
  });
  material.customProgramCacheKey = () => "moxel-eye";
  material.onBeforeCompile = (shader) => {
    Object.assign(shader.uniforms, lids);
    shader.vertexShader = shader.vertexShader
      .replace("void main() {", "varying vec2 lidPoint;\nvoid main() {\n  lidPoint = position.xy;")
      .toString();
    shader.fragmentShader = shader.fragmentShader
      .replace("void main() {", `${LID_PARAMETERS}\nvoid main() {`)
      .replace("#include <alphatest_fragment>", `${LID_CUT}\n#include <alphatest_fragment>`);
  };
  return material;
}

/** A full lower lid bends both lines into the happy squint. */
function setLids({ material }: Mesh<BufferGeometry, MeshBasicMaterial>, side: 1 | -1, lids: Lids) {
  const { lidTop, lidBottom, lidSlope, lidCurve } = material.userData["lids"];
  const squint = smoothstep(0, 0.6, lids.bottom);
  lidTop.value = EYE_H + 0.012 - lids.top * (2 * EYE_H + 0.012);
  lidSlope.value = -side * Math.tan(lids.angle * D2R) * Math.min(1, 4 * lids.top);
  lidBottom.value = EYE_H + 0.004 - lerp(2 * EYE_H + 0.016, 0.036, squint);
  lidCurve.value = 13 * squint;
}
