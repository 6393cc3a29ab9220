/**
 * NAME     shapes: wheels, bands, domes and the passing road of the week's props
 * PURPOSE  Rides and headgear are built from the same parts.
 * SCOPE    Builders over the prop kit. What moves is a group or a scale; no geometry is rebuilt.
 */
import type { Mesh, Object3D } from "three";
import { lerp, smoothstep, TURN } from "../../rig/maths.ts";
import { DIM } from "../../rig/measures.ts";
import type { Triple } from "../../rig/types.ts";
import type { Kit, PartOptions } from "../kit.ts";
import { exactBox, grow } from "../shapes.ts";

const TYRE = "#2E3233";
const MARK = "#C9D4D1";
/** Below this a part is too small to see. */
const LEAST_SHOWN = 0.01;

/** The head's inner box and its rounding. */
const HEAD_R = DIM.head.r;
const HEAD_IN: Triple = [DIM.head.h[0] - HEAD_R, DIM.head.h[1] - HEAD_R, DIM.head.h[2] - HEAD_R];

export function frac(x: number): number {
  return x - Math.floor(x);
}

/** Shows a part at a strength from 0 to 1, or larger than life above 1. */
export function vis(part: Object3D, strength: number): void {
  part.visible = strength > LEAST_SHOWN;
  grow(part, strength);
}

/** A spoked wheel that turns about x. One thick spoke shows the turning. */
export function wheel(
  kit: Kit,
  r: number,
  tube: number,
  rim: string,
  marker: string,
  spokes = 6,
): Object3D {
  const upright = { rot: [0, 90, 0] };
  return kit.group([
    kit.torus(r, tube, TYRE, { ...upright, rough: 0.8 }),
    kit.torus(r - 1.1 * tube, 0.35 * tube, rim, upright),
    kit.cyl(0.16 * r, 0.16 * r, 2.6 * tube, kit.COLORS.silver, { rot: [0, 0, 90], metal: 0.4 }),
    ...Array.from({ length: spokes }, (_, i) => {
      const a = (TURN * i) / spokes;
      const end: Triple = [0, Math.cos(a) * (r - tube), Math.sin(a) * (r - tube)];
      const [thick, color] = i === 0 ? [0.42, marker] : [0.16, kit.COLORS.silver];
      return kit.rod([0, 0, 0], end, thick * tube, color, { seg: 6 });
    }),
  ]);
}

/** A small solid wheel that turns about x. */
export function discWheel(kit: Kit, r: number, w: number, cap: string): Object3D {
  const across = { rot: [0, 0, 90] };
  return kit.group([
    kit.cyl(r, r, w, TYRE, { ...across, rough: 0.8 }),
    kit.cyl(0.55 * r, 0.55 * r, 1.08 * w, cap, { ...across, metal: 0.2 }),
    exactBox(kit, 1.12 * w, 0.5 * r, 0.14 * r, kit.COLORS.white, { r: 0.004, at: [0, r / 2, 0] }),
  ]);
}

export interface LiveRod {
  readonly mesh: Mesh;
  aim(a: Triple, b: Triple): void;
}

/** A bar between two points that move on every frame. Aiming it allocates nothing. */
export function liveRod(kit: Kit, r: number, color: string): LiveRod {
  const mesh = kit.cyl(r, r, 1, color, { seg: 10 });
  const [from, to, up] = [new kit.T.Vector3(), new kit.T.Vector3(), new kit.T.Vector3(0, 1, 0)];
  return {
    mesh,
    aim(a, b) {
      from.set(...a);
      to.set(...b);
      mesh.position.copy(from).lerp(to, 0.5);
      const length = Math.max(0.0001, to.sub(from).length());
      mesh.quaternion.setFromUnitVectors(up, to.divideScalar(length));
      mesh.scale.y = length;
    },
  };
}

const BAND_CORNER = 8;

/** A band that lies `out` above the head's surface between two heights. */
export function headBand(
  kit: Kit,
  [y0, y1]: readonly [number, number],
  out: number,
  color: string,
  rings = 3,
): Mesh {
  const rows = Array.from({ length: rings + 1 }, (_, k) => {
    const y = lerp(y0, y1, k / rings);
    const beyond = Math.max(0, Math.abs(y) - HEAD_IN[1]);
    const r = Math.sqrt(Math.max(0, HEAD_R ** 2 - beyond ** 2)) + out;
    return [0, 1, 2, 3].flatMap((q) =>
      Array.from({ length: BAND_CORNER + 1 }, (_corner, j): Triple => {
        const angle = ((q + j / BAND_CORNER) * TURN) / 4;
        const [sx, sz] = [q === 0 || q === 3 ? 1 : -1, q < 2 ? 1 : -1];
        return [sx * HEAD_IN[0] + r * Math.cos(angle), y, sz * HEAD_IN[2] + r * Math.sin(angle)];
      }),
    );
  });
  return surface(kit, rows, true, color);
}

/** A surface through rows of points. The rows of a closed one run all around. */
function surface(
  kit: Kit,
  rows: readonly (readonly Triple[])[],
  isClosed: boolean,
  color: string,
): Mesh {
  const across = rows[0]?.length ?? 0;
  const faces: number[] = [];
  for (let row = 0; row < rows.length - 1; row++)
    for (let i = 0; i < (isClosed ? across : across - 1); i++) {
      const [a, b] = [row * across + i, row * across + ((i + 1) % across)];
      faces.push(a, b, a + across, b, b + across, a + across);
    }
  const geometry = new kit.T.BufferGeometry();
  geometry.setAttribute("position", new kit.T.Float32BufferAttribute(rows.flat(2), 3));
  geometry.setIndex(faces);
  geometry.computeVertexNormals();
  return new kit.T.Mesh(geometry, kit.mat(color, { double: true }));
}

/** The top half of an ellipsoid, flat below. */
export function dome(
  kit: Kit,
  [rx, ry, rz]: Triple,
  color: string,
  options: PartOptions = {},
): Object3D {
  const { at, rot, ...look } = options;
  const shell = new kit.T.SphereGeometry(1, 24, 8, 0, TURN, 0, TURN / 4);
  return kit.group(
    [
      kit.place(new kit.T.Mesh(shell, kit.mat(color, look)), { scale: [rx, ry, rz] }),
      kit.disc(1, color, { ...look, rot: [90, 0, 0], scale: [rx, rz, 1] }),
    ],
    { ...(at && { at }), ...(rot && { rot }) },
  );
}

/** A rib across a dome, from its front to its back, at a place to the side. */
export function domeRib(
  kit: Kit,
  [rx, ry, rz]: Triple,
  { x, width, color, at }: { x: number; width: number; color: string; at: Triple },
): Mesh {
  const share = Math.sqrt(1 - (x / rx) ** 2);
  const rows = Array.from({ length: 15 }, (_, i) => {
    const a = (25 + (130 * i) / 14) * kit.D2R;
    const point = (side: number, out: number): Triple => [
      x + (side * width) / 2,
      (ry * share + out) * Math.sin(a),
      (rz * share + out) * Math.cos(a),
    ];
    return [point(-1, -0.02), point(-1, 0.01), point(0, 0.016), point(1, 0.01), point(1, -0.02)];
  });
  return kit.place(surface(kit, rows, false, color), { at });
}

/** The loose end of a ribbon. It hangs along -y from its root, and ends in a notch. */
export function tail(
  kit: Kit,
  length: number,
  width: number,
  color: string,
  options: PartOptions = {},
): Mesh {
  const outline = [
    [-0.3 * width, 0],
    [0.3 * width, 0],
    [0.5 * width, -length],
    [0, -length + 0.4 * width],
    [-0.5 * width, -length],
  ] as const;
  return kit.slab(outline, 0.016, color, { r: 0.004, ...options });
}

export interface RoadOptions {
  /** The x of each line of marks. */
  readonly xs?: readonly number[];
  /** How far the road reaches either way. */
  readonly span?: number;
  /** The distance between two marks. */
  readonly gap?: number;
  /** The x and the height of each wind line, where they start, and how far back they stream. */
  readonly lines?: readonly (readonly [x: number, y: number])[];
  readonly z0?: number;
  readonly run?: number;
}

export interface Road {
  readonly object: Object3D;
  /** Shows the road after a distance ridden. It repeats after every second gap. */
  move(distance: number, strength: number): void;
}

const MARK_FADE = 0.3;

/** Marks on the floor and lines in the air that pass a ride. */
export function roadAndWind(kit: Kit, options: RoadOptions = {}): Road {
  const { xs = [-0.6, 0.6], span = 1.5, gap = 0.6, z0 = -0.45, run = 0.75 } = options;
  const {
    lines = [
      [-0.34, 0.62],
      [0.32, 0.84],
      [-0.2, 1.02],
    ],
  } = options;
  const count = Math.max(2, Math.round((2 * span) / gap));
  const length = count * gap;
  const marks = xs.flatMap((x) =>
    Array.from({ length: count }, (_, k) => ({
      k,
      mark: exactBox(kit, 0.05, 0.006, 0.22, MARK, { r: 0.003, at: [x, 0.004, 0] }),
    })),
  );
  const winds = lines.map(([x, y]) =>
    kit.group([kit.capsule(0.007, 0.2, kit.COLORS.white, { rot: [90, 0, 0] })], { at: [x, y, z0] }),
  );
  return {
    object: kit.group([...marks.map(({ mark }) => mark), ...winds]),
    move(distance, strength) {
      for (const { k, mark } of marks) {
        const z = length / 2 - frac((k * gap + distance) / length) * length;
        mark.position.z = z;
        vis(mark, strength * (1 - smoothstep(length / 2 - MARK_FADE, length / 2, Math.abs(z))));
      }
      for (const [i, wind] of winds.entries()) {
        const u = frac(distance / (2 * gap) + 0.37 * i);
        wind.position.z = z0 - run * u;
        vis(wind, strength * Math.sin(Math.PI * u));
      }
    },
  };
}
