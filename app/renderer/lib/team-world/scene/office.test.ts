/*
 * Checks the built office against the places where Moxels stand and walk. On loading, it turns the
 * vertices of one office back into triangles and gathers the stretches between the spots; the
 * tests share both. The first two tests sample places along the stretches and hold them against
 * the triangles, once with rays towards the camera and once with bounding boxes. The other two
 * leave the furniture out and compare the spots with the stretches and with each other on the
 * screen. Offenders are collected as text, so a failure names them.
 */
import { expect, test } from "vitest";
import { PLATFORM_Z, UP } from "../floor-plan.ts";
import { boxArea, overlapArea } from "../../common/geometry.ts";
import { CAMERA, cameraMatrices, MOXEL_H, type Point3, project } from "../math.ts";
import { pathTo } from "../sim/paths.ts";
import { type Place, SPOTS } from "../sim/spots.ts";
import { VERTEX_REALS } from "./mesh-builder.ts";
import { buildOffice } from "./office.ts";

/** Half the width of the body. The wider head is above the furniture. */
const HALF_BODY = 0.27;
/** Up to here the feet may overlap something low. */
const LEAST_HEIGHT = 0.2;
/** The feet may pass over rugs. */
const STEP_OVER = 0.06;

type Triangle = readonly [Point3, Point3, Point3];
/** Without the balustrade, whose thin rail may cross a Moxel on the stairs. */
const triangles = readTriangles().filter((corners) =>
  corners.some(([, y, z]) => y < UP || Math.abs(z - PLATFORM_Z) > 0.05),
);

const walks = SPOTS.flatMap((from) =>
  SPOTS.map((to) => [from, ...pathTo(from, to, from.hub)] as readonly Place[]),
);
/** Every line that a Moxel can walk, once. */
const lines = new Map(
  walks.flatMap((places) =>
    places.slice(1).map((to, i) => {
      const from = places[i] ?? to;
      const ends = [from, to].map(({ x, y, z }) => [x, y, z].join()).toSorted(); // both ways are one
      return [ends.join(" "), { from, to }] as const;
    }),
  ),
);

test.each([0, CAMERA.yawLimit, -CAMERA.yawLimit])(
  "no furniture stands in front of a Moxel with the camera turned by %d",
  (yaw) => {
    // `flat` is the horizontal part of a unit vector. One direction serves all places, as if the
    // rays to the camera were parallel.
    const [angle, flat] = [CAMERA.yaw0 + yaw, Math.cos(CAMERA.pitch)];
    const toCamera: Point3 = [
      Math.sin(angle) * flat,
      Math.sin(CAMERA.pitch),
      Math.cos(angle) * flat,
    ];
    const across: Point3 = [Math.cos(angle), 0, -Math.sin(angle)];
    const hidden = standingPlaces().filter(({ x, y, z }) =>
      [-1, 0, 1].some((side) =>
        [LEAST_HEIGHT, 0.6, MOXEL_H - 0.1].some((height) => {
          // Up high the probes reach 0.6 to the sides, lower down just to the edge of the body.
          // That makes nine rays for a place, and one hit is enough to fail it.
          const aside = side * (height > 0.5 ? 0.6 : HALF_BODY);
          const from: Point3 = [x + across[0] * aside, y + height, z + across[2] * aside];
          return triangles.some((it) => isHit(from, toCamera, it));
        }),
      ),
    );
    expect(hidden.map(label)).toEqual([]);
  },
);

test("nobody stands in or walks through furniture", () => {
  // The bounding box of a triangle can be larger than the triangle itself, so a slanted face may
  // count although it is clear of the body.
  const near = triangles.map((corners) => ({
    low: lowest(corners),
    high: highest(corners),
  }));
  const inside = standingPlaces().filter(({ x, y, z }) =>
    near.some(
      ({ low, high }) =>
        high[1] > y + STEP_OVER &&
        low[1] < y + MOXEL_H &&
        gap(x, low[0], high[0]) ** 2 + gap(z, low[2], high[2]) ** 2 < HALF_BODY ** 2,
    ),
  );
  // On the stairs the sampled height runs along a straight slope, so a step can rise above the
  // feet without being in the way.
  expect(inside.filter(({ isOnStairs }) => !isOnStairs).map(label)).toEqual([]);
});

test("places are apart, and no walk leads through a Moxel at another place", () => {
  const crossed = [...lines.values()].flatMap(({ from, to }) =>
    SPOTS.filter(
      (spot) => ![from, to].some((end) => Math.hypot(end.x - spot.x, end.z - spot.z) < 0.01),
    )
      .filter((spot) => distanceToLine(spot, from, to) < 0.62)
      .map((spot) => `${spot.id} on ${label(from)} to ${label(to)}`),
  );
  expect(crossed).toEqual([]);
});

test("no place hides the Moxel at another", () => {
  const { viewProj } = cameraMatrices(0, 1, 1.4, [0, 0]);
  const at = (point: Point3) => project(viewProj, point, 1400, 1000);
  const drawn = SPOTS.map(({ id, x, y, z }) => {
    const [feet, crown] = [at([x, y, z]), at([x, y + MOXEL_H, z])];
    const h = feet.y - crown.y;
    return { id, box: { x: feet.x - h / 2, y: crown.y, w: h, h } };
  });
  const hiding = drawn.flatMap(({ id, box }, i) =>
    drawn
      .slice(i + 1)
      .filter((other) => overlapArea(box, other.box) > 0.2 * boxArea(box))
      .map((other) => `${id} and ${other.id}`),
  );
  expect(hiding).toEqual([]);
});

interface Standing extends Place {
  isOnStairs: boolean;
}

function standingPlaces(): Standing[] {
  const walked = [...lines.values()].flatMap(({ from, to }) => {
    // Takes the middles of parts at most 0.25 long: a stretch of 1 gives 4 samples, at 0.125,
    // 0.375, 0.625 and 0.875. Two places at the same x and z give none.
    const count = Math.ceil(Math.hypot(to.x - from.x, to.z - from.z) / 0.25);
    return Array.from({ length: count }, (_, i) => {
      const at = (key: "x" | "y" | "z") => from[key] + ((to[key] - from[key]) * (i + 0.5)) / count;
      return { x: at("x"), y: at("y"), z: at("z"), isOnStairs: from.y !== to.y };
    });
  });
  return [...SPOTS.map(({ x, y, z }) => ({ x, y, z, isOnStairs: false })), ...walked];
}

function readTriangles(): Triangle[] {
  const { vertices } = buildOffice();
  const corner = (i: number): Point3 => [
    vertices[i] ?? 0,
    vertices[i + 1] ?? 0,
    vertices[i + 2] ?? 0,
  ];
  return Array.from({ length: vertices.length / VERTEX_REALS / 3 }, (_, i) => {
    // A triangle takes 30 numbers, so the second one has its corners at 30, 40 and 50.
    const at = i * 3 * VERTEX_REALS;
    return [corner(at), corner(at + VERTEX_REALS), corner(at + 2 * VERTEX_REALS)];
  });
}

/** Whether a ray meets the triangle. */
function isHit(from: Point3, way: Point3, [a, b, c]: Triangle): boolean {
  const minus = (p: Point3, q: Point3): Point3 => [p[0] - q[0], p[1] - q[1], p[2] - q[2]];
  const cross = (p: Point3, q: Point3): Point3 => [
    p[1] * q[2] - p[2] * q[1],
    p[2] * q[0] - p[0] * q[2],
    p[0] * q[1] - p[1] * q[0],
  ];
  const dot = (p: Point3, q: Point3) => p[0] * q[0] + p[1] * q[1] + p[2] * q[2];
  const [ab, ac, away] = [minus(b, a), minus(c, a), minus(from, a)];
  const p = cross(way, ac);
  const size = dot(ab, p);
  if (Math.abs(size) < 1e-9) return false;
  const u = dot(away, p) / size;
  if (u < 0 || u > 1) return false;
  const q = cross(away, ab);
  const v = dot(way, q) / size;
  // `u` and `v` are the hit's shares along `ab` and `ac`, and the last term is the distance along
  // the ray. It must exceed 0.02, so that a face touching the start does not count.
  return v >= 0 && u + v <= 1 && dot(ac, q) / size > 0.02;
}

function lowest(corners: Triangle): Point3 {
  const of = (i: 0 | 1 | 2) => Math.min(...corners.map((corner) => corner[i]));
  return [of(0), of(1), of(2)];
}
function highest(corners: Triangle): Point3 {
  const of = (i: 0 | 1 | 2) => Math.max(...corners.map((corner) => corner[i]));
  return [of(0), of(1), of(2)];
}
function gap(at: number, from: number, to: number): number {
  return Math.max(0, from - at, at - to);
}
function distanceToLine(at: Place, from: Place, to: Place): number {
  // A stretch that changes height, as on the stairs, counts as crossing nobody.
  if (at.y !== from.y || at.y !== to.y) return Infinity;
  const [dx, dz] = [to.x - from.x, to.z - from.z];
  // For a stretch without length, `|| 1` avoids 0 / 0, which would give NaN.
  const share = ((at.x - from.x) * dx + (at.z - from.z) * dz) / (dx * dx + dz * dz || 1);
  const t = Math.min(1, Math.max(0, share));
  return Math.hypot(at.x - from.x - dx * t, at.z - from.z - dz * t);
}
function label({ x, z, y }: Place): string {
  return `${x.toFixed(2)},${z.toFixed(2)}${y > 0 ? " up" : ""}`;
}
