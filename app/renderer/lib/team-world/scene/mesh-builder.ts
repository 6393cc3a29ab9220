/**
 * NAME     mesh-builder: collects the office's flat-shaded faces
 * PURPOSE  The whole office is one buffer, built once.
 * SCOPE    Builder and VERTEX_REALS. Pure.
 * NOTES    A vertex is position, normal, colour and glow. Glow is how strongly the face shines after dark.
 */
import { normalize, type Point3 } from "../math.ts";
import type { Rgb } from "./colours.ts";

/**
 * Three numbers each for position, normal and colour, and one for glow. Whoever reads `vertices`
 * steps through it by this count, so it must change together with the push in `tri`.
 */
export const VERTEX_REALS = 10;

export class Builder {
  readonly vertices: number[] = [];

  tri(a: Point3, b: Point3, c: Point3, colour: Rgb, glow = 0): void {
    const [ux, uy, uz] = [b[0] - a[0], b[1] - a[1], b[2] - a[2]];
    const [vx, vy, vz] = [c[0] - a[0], c[1] - a[1], c[2] - a[2]];
    // The cross product of two edges points to the side from which a, b, c run anticlockwise. With
    // a at the origin, b at (1, 0, 0) and c at (0, 0, -1) it is (0, 1, 0), so the face looks up.
    const normal = normalize([uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx]);
    // Corners are not shared between triangles, because each face needs its own normal; a triangle
    // adds 30 numbers.
    for (const corner of [a, b, c]) this.vertices.push(...corner, ...normal, ...colour, glow);
  }

  /** Corners anticlockwise, as seen from outside. */
  quad(a: Point3, b: Point3, c: Point3, d: Point3, colour: Rgb, glow = 0): void {
    this.tri(a, b, c, colour, glow);
    this.tri(a, c, d, colour, glow);
  }

  /** An upright solid over a floor outline, which goes from +x towards -z. */
  prism(outline: readonly Point3[], height: number, colour: Rgb, top = colour, glow = 0): void {
    const raised = outline.map(([x, y, z]): Point3 => [x, y + height, z]);
    // The top is a fan around the mean of its corners, which suits convex outlines. No bottom is
    // added here.
    const middle = middleOf(raised);
    outline.forEach((corner, i) => {
      const j = (i + 1) % outline.length;
      const [next, above, aboveNext] = [outline[j], raised[i], raised[j]];
      if (!next || !above || !aboveNext) return;
      this.quad(corner, next, aboveNext, above, colour, glow);
      this.tri(middle, above, aboveNext, top, glow);
    });
  }

  /**
   * The corners may come in any order: sorting them keeps the sizes from turning negative, which
   * could turn the faces inside out.
   */
  cube(from: Point3, to: Point3, colour: Rgb, top = colour, glow = 0): void {
    const [x0, x1] = [Math.min(from[0], to[0]), Math.max(from[0], to[0])];
    const [y0, y1] = [Math.min(from[1], to[1]), Math.max(from[1], to[1])];
    const [z0, z1] = [Math.min(from[2], to[2]), Math.max(from[2], to[2])];
    const [w, d] = [x1 - x0, z1 - z0];
    this.obox((x0 + x1) / 2, y0, (z0 + z1) / 2, w, y1 - y0, d, 0, colour, top, glow);
  }

  /** A box on the floor, turned about its middle. */
  obox(
    cx: number,
    y: number,
    cz: number,
    width: number,
    height: number,
    depth: number,
    yaw: number,
    colour: Rgb,
    top = colour,
    glow = 0,
  ): void {
    const [cos, sin] = [Math.cos(yaw), Math.sin(yaw)];
    const corner = (u: number, v: number): Point3 => [
      cx + u * cos + v * sin,
      y,
      cz - u * sin + v * cos,
    ];
    const [w, d] = [width / 2, depth / 2];
    const outline = [corner(-w, d), corner(w, d), corner(w, -d), corner(-w, -d)];
    this.prism(outline, height, colour, top, glow);
    const [a, b, c, e] = outline;
    // The prism leaves the bottom open. Going through the outline backwards makes this face look
    // down.
    if (a && b && c && e) this.quad(e, c, b, a, colour, glow);
  }

  /** A box with rounded upright edges. */
  slab(
    from: readonly [x: number, z: number],
    to: readonly [x: number, z: number],
    y: number,
    height: number,
    radius: number,
    colour: Rgb,
    top = colour,
    glow = 0,
  ): void {
    // Moves the centres of the corner arcs inwards, so that the arcs touch the given bounds. Both
    // sides must measure at least twice the radius, or the centres cross over.
    const [x0, x1] = [Math.min(from[0], to[0]) + radius, Math.max(from[0], to[0]) - radius];
    const [z0, z1] = [Math.min(from[1], to[1]) + radius, Math.max(from[1], to[1]) - radius];
    const corners = [
      [x1, z0],
      [x0, z0],
      [x0, z1],
      [x1, z1],
    ] as const;
    const outline = corners.flatMap(([x, z], corner) =>
      Array.from({ length: 8 }, (_, i): Point3 => {
        // Eight points make a quarter turn, from 0 to 90 degrees for corner 0. Corner 1 begins at
        // 90, where corner 0 ended, so the line between the two is a straight side.
        const angle = ((corner + i / 7) * Math.PI) / 2;
        return [x + Math.cos(angle) * radius, y, z - Math.sin(angle) * radius];
      }),
    );
    this.prism(outline, height, colour, top, glow);
  }

  /** A cylinder or a cone. It has no bottom. */
  cyl(
    [x, y, z]: Point3,
    radius: number,
    height: number,
    colour: Rgb,
    segments = 12,
    top = colour,
    topRadius = radius,
    glow = 0,
  ): void {
    const ring = (i: number, r: number, up: number): Point3 => {
      // The minus sign runs the ring from +x towards -z, like the outline of a prism, so that the
      // walls face outwards.
      const angle = -(i / segments) * 2 * Math.PI;
      return [x + Math.cos(angle) * r, y + up, z + Math.sin(angle) * r];
    };
    for (let i = 0; i < segments; i++) {
      const [a, b] = [ring(i, radius, 0), ring(i + 1, radius, 0)];
      const [c, d] = [ring(i + 1, topRadius, height), ring(i, topRadius, height)];
      this.quad(a, b, c, d, colour, glow);
      if (topRadius > 0.001) this.tri([x, y + height, z], d, c, top, glow);
    }
  }

  /** A low-poly ball. `tall` stretches it upwards. */
  sphere(
    [x, y, z]: Point3,
    radius: number,
    colour: Rgb,
    around = 10,
    up = 7,
    tall = 1,
    glow = 0,
  ): void {
    const at = (i: number, j: number): Point3 => {
      const [turn, rise] = [-(i / around) * 2 * Math.PI, (j / up - 0.5) * Math.PI];
      const r = Math.cos(rise) * radius;
      return [x + Math.cos(turn) * r, y + Math.sin(rise) * radius * tall, z + Math.sin(turn) * r];
    };
    for (let j = 0; j < up; j++)
      for (let i = 0; i < around; i++) {
        // At the poles two corners of one triangle fall together, so that triangle is left out.
        // The default ball has 10 × (2 × 7 - 2) = 120 triangles.
        if (j > 0) this.tri(at(i, j), at(i + 1, j), at(i + 1, j + 1), colour, glow);
        if (j < up - 1) this.tri(at(i, j), at(i + 1, j + 1), at(i, j + 1), colour, glow);
      }
  }
}

function middleOf(points: readonly Point3[]): Point3 {
  const sum = (i: 0 | 1 | 2) => points.reduce((total, point) => total + point[i], 0);
  return [sum(0) / points.length, sum(1) / points.length, sum(2) / points.length];
}
