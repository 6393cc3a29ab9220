/**
 * NAME     shapes: the solids that the 3D figure is made of
 * PURPOSE  The figure keeps the outlines of the 2D drawing and gains depth.
 * SCOPE    Pure functions over the 3D library. Lengths are rig units.
 */
import type { BufferGeometry, Shape } from "three";
import { type GlyphNode, glyphSpec, type GroupNode } from "../../moxel/character/index.ts";
import type { Library } from "../library.ts";
import { smoothNormals } from "../smooth-normals.ts";

/** The outlines of the 2D drawing, as path data in its units. */
export const PATHS = Object.freeze(glyphPaths());

function glyphPaths() {
  const { body } = glyphSpec("b3d");
  const outline = (part: string) => {
    const group = find(body, (node) => "g" in node && node.g === part) as GroupNode | undefined;
    return pathOf(group?.children.find((child) => pathOf(child) !== ""));
  };
  return {
    footL: outline("leg-l"),
    footR: outline("leg-r"),
    flipperR: outline("reach-r"),
    gloss: pathOf(find(body, (node) => "fill" in node && /gloss/.test(node.fill ?? ""))),
  };
}

function pathOf(node: GlyphNode | undefined): string {
  return node && "tag" in node && node.tag === "path" ? (node.d ?? "") : "";
}

function find(
  nodes: readonly GlyphNode[],
  matches: (node: GlyphNode) => boolean,
): GlyphNode | undefined {
  for (const node of nodes) {
    const found = matches(node) ? node : "g" in node ? find(node.children, matches) : undefined;
    if (found) return found;
  }
  return undefined;
}

/**
 * Draws path data as a shape about a pivot in the 2D drawing's units. `stretch` moves points above
 * `stretchAbove` further up.
 */
export function shapeOf(
  T: Library,
  d: string,
  px: number,
  py: number,
  { mirror = false, stretch = 0, stretchAbove = 0 } = {},
): Shape {
  const shape = new T.Shape();
  for (const [, command, numbers = ""] of d.matchAll(/([MLCZ])([^MLCZ]*)/g)) {
    const values = numbers
      .split(/[\s,]+/)
      .filter(Boolean)
      .map(Number);
    const at = (i: number): [number, number] => {
      const [x = 0, y = 0] = values.slice(2 * i, 2 * i + 2);
      const up = (py - y) / 100 + (y < stretchAbove ? stretch : 0);
      return [((x - px) / 100) * (mirror ? -1 : 1), up];
    };
    if (command === "M") shape.moveTo(...at(0));
    else if (command === "L") shape.lineTo(...at(0));
    else if (command === "C") shape.bezierCurveTo(...at(0), ...at(1), ...at(2));
    else shape.closePath();
  }
  return shape;
}

/** Centred on the origin. */
export function roundedShape(T: Library, w: number, h: number, r: number): Shape {
  const [x, y] = [w / 2 - r, h / 2 - r];
  const quarter = Math.PI / 2;
  return new T.Shape()
    .absarc(x, -y, r, -quarter, 0)
    .absarc(x, y, r, 0, quarter)
    .absarc(-x, y, r, quarter, 2 * quarter)
    .absarc(-x, -y, r, 2 * quarter, 3 * quarter);
}

/** Extrudes a shape to `depth`, centred on `z`, with rounded edges inside its outline. */
export function clay(T: Library, shape: Shape, depth: number, edge: number, z = 0): BufferGeometry {
  const straight = Math.max(0.001, depth - 2 * edge);
  const geometry = new T.ExtrudeGeometry(shape, {
    depth: straight,
    bevelThickness: edge,
    bevelSize: edge,
    bevelOffset: -edge,
    bevelSegments: 5,
    curveSegments: 20,
  });
  return smoothNormals(T, geometry.translate(0, 0, z - straight / 2));
}

/** A box whose edges are quarter cylinders of radius `r`, divided `n` times along each axis. */
export function roundedBox(
  T: Library,
  w: number,
  h: number,
  d: number,
  r: number,
  n: number,
): BufferGeometry {
  const geometry = new T.BoxGeometry(w, h, d, n, n, n);
  const position = geometry.getAttribute("position");
  const normal = geometry.getAttribute("normal");
  const core = new T.Vector3(w / 2 - r, h / 2 - r, d / 2 - r);
  const point = new T.Vector3();
  const inner = new T.Vector3();
  for (let i = 0; i < position.count; i++) {
    point.fromBufferAttribute(position, i);
    inner.copy(point).clamp(core.clone().negate(), core);
    const out = point.sub(inner).normalize();
    normal.setXYZ(i, out.x, out.y, out.z);
    inner.addScaledVector(out, r);
    position.setXYZ(i, inner.x, inner.y, inner.z);
  }
  return geometry;
}
