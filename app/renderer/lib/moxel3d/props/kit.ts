/**
 * NAME     kit: the shapes and materials that every prop is built from
 * PURPOSE  Props share one look, few sides and few materials.
 * SCOPE    Exports makeKit and SEG. Props reach the 3D library only through the kit's `T`.
 * NOTES    Lengths are rig units, angles degrees. A hand prop is designed for the right hand: the
 *          palm is the origin, +y runs up the arm, +z forward, +x outward. An item stands on y 0.
 */
import type {
  BufferGeometry,
  EulerOrder,
  Material,
  Mesh,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  Object3D,
  Shape,
  Texture,
} from "three";
import type { Library } from "../library.ts";
import { clamp, D2R } from "../rig/maths.ts";
import type { Triple } from "../rig/types.ts";
import { smoothNormals } from "../smooth-normals.ts";
import { COLORS } from "./colors.ts";

/** The most sides that a shape gets; also what it gets when none are asked for. */
export const SEG = Object.freeze({ round: 16, ring: 20, tube: 8, lathe: 16, curve: 6 });
const ROD_SIDES = 10;

export interface LookOptions {
  /** Unlit. */
  basic?: boolean;
  /** Giving any value makes the material transparent. */
  opacity?: number;
  /** Draws both faces. */
  double?: boolean;
  rough?: number;
  metal?: number;
  coat?: number;
  /** Emitted colour, and its strength. */
  glow?: string;
  glowK?: number;
  /** Strength of the reflections. */
  env?: number;
  /** Any value. Gives a prop that recolours its material one that no other prop shares. */
  tag?: string;
}

export interface PlaceOptions {
  at?: readonly number[];
  rot?: readonly number[];
  order?: EulerOrder;
  scale?: number | Triple;
  name?: string;
}

export interface PartOptions extends LookOptions, PlaceOptions {
  /** Used as it is, in place of one from the cache. */
  material?: Material;
  /** A box's corner radius or a slab's bevel. */
  r?: number;
  seg?: number;
  /** Leaves off a cylinder's caps. */
  open?: boolean;
  /** Degrees of a torus. */
  arc?: number;
}

/** What the body lends its props. */
export interface KitExtras {
  /** The colours of the character's skin. */
  skin: { readonly limb: string } | null;
  /** The material of the character's own arms. */
  limb: Material | null;
  /** What shiny surfaces reflect. */
  room: Texture | null;
}

type Color = string | null | undefined;
export type PartMaterial = MeshBasicMaterial | MeshPhysicalMaterial;

export interface Kit extends KitExtras {
  readonly T: Library;
  readonly COLORS: typeof COLORS;
  readonly D2R: number;
  mat(color?: Color, options?: LookOptions): PartMaterial;
  /** Every material handed out so far. They are shared, so a prop never frees one. */
  materials(): Iterable<Material>;
  place<T extends Object3D>(object: T, options?: PlaceOptions): T;
  group(children: readonly (Object3D | null | undefined)[], options?: PlaceOptions): Object3D;
  box(w: number, h: number, d: number, color?: Color, options?: PartOptions): Mesh;
  cyl(rTop: number, rBottom: number, h: number, color?: Color, options?: PartOptions): Mesh;
  sphere(r: number, color?: Color, options?: PartOptions): Mesh;
  /** A ring in the xy plane. */
  torus(ring: number, tube: number, color?: Color, options?: PartOptions): Mesh;
  cone(r: number, h: number, color?: Color, options?: PartOptions): Mesh;
  /** `len` is the straight middle. */
  capsule(r: number, len: number, color?: Color, options?: PartOptions): Mesh;
  disc(r: number, color?: Color, options?: PartOptions): Mesh;
  panel(w: number, h: number, color?: Color, options?: PartOptions): Mesh;
  /** A round bar between two points. */
  rod(a: Triple, b: Triple, r: number, color?: Color, options?: PartOptions): Mesh;
  /** An outline in the xy plane made solid, `d` thick. */
  slab(
    points: readonly (readonly [x: number, y: number])[],
    d: number,
    color?: Color,
    options?: PartOptions,
  ): Mesh;
  /** A profile of [radius, height] pairs turned about y. */
  lathe(
    profile: readonly (readonly [r: number, y: number])[],
    color?: Color,
    options?: PartOptions,
  ): Mesh;
}

export function makeKit(T: Library, extras: Partial<KitExtras> = {}): Kit {
  const materials = new Map<string, PartMaterial>();

  function mat(asked: Color, options: LookOptions = {}): PartMaterial {
    const color = asked ?? COLORS.white;
    const { basic, opacity, double, rough, metal, coat, glow, glowK, env, tag } = options;
    const look = [color, basic, opacity, double, rough, metal, coat, glow, glowK, env, tag];
    const key = look.map(String).join("|");
    const material = materials.get(key) ?? makeMaterial(T, color, options, extras.room ?? null);
    materials.set(key, material);
    return material;
  }

  function part(geometry: BufferGeometry, color: Color, options: PartOptions = {}): Mesh {
    return place(new T.Mesh(geometry, options.material ?? mat(color, options)), options);
  }

  return {
    T,
    COLORS,
    D2R,
    mat,
    materials: () => materials.values(),
    place,
    group(children, options) {
      const group = new T.Group();
      for (const child of children) if (child) group.add(child);
      return place(group, options);
    },
    box: (w, h, d, color, options) =>
      part(boxGeometry(T, w, h, d, options?.r ?? 0.12 * Math.min(w, h, d)), color, options),
    cyl: (rTop, rBottom, h, color, options) =>
      part(
        new T.CylinderGeometry(
          rTop,
          rBottom,
          h,
          sides(options?.seg, SEG.round),
          1,
          options?.open === true,
        ),
        color,
        options,
      ),
    sphere(r, color, options) {
      const around = sides(options?.seg, SEG.round);
      const rings = Math.max(3, Math.round(0.75 * around));
      return part(new T.SphereGeometry(r, around, rings), color, options);
    },
    torus: (ring, tube, color, options) =>
      part(
        new T.TorusGeometry(
          ring,
          tube,
          SEG.tube,
          sides(options?.seg, SEG.ring),
          (options?.arc ?? 360) * D2R,
        ),
        color,
        options,
      ),
    cone: (r, h, color, options) =>
      part(new T.ConeGeometry(r, h, sides(options?.seg, SEG.round)), color, options),
    capsule: (r, len, color, options) => part(new T.CapsuleGeometry(r, len, 3, 10), color, options),
    disc: (r, color, options) =>
      part(new T.CircleGeometry(r, sides(options?.seg, SEG.ring)), color, options),
    panel: (w, h, color, options) => part(new T.PlaneGeometry(w, h), color, options),
    rod(a, b, r, color, { at: _at, rot: _rot, ...options } = {}) {
      const [from, to] = [new T.Vector3(...a), new T.Vector3(...b)];
      const length = Math.max(0.0001, from.distanceTo(to));
      const geometry = new T.CylinderGeometry(r, r, length, sides(options.seg, ROD_SIDES));
      const mesh = part(geometry, color, options);
      mesh.position.copy(from).lerp(to, 0.5);
      mesh.quaternion.setFromUnitVectors(new T.Vector3(0, 1, 0), to.sub(from).normalize());
      return mesh;
    },
    slab: (points, d, color, options) =>
      part(slabGeometry(T, points, d, options?.r ?? 0.006), color, options),
    lathe: (profile, color, options) =>
      part(
        new T.LatheGeometry(
          profile.map(([x, y]) => new T.Vector2(x, y)),
          sides(options?.seg, SEG.lathe),
        ),
        color,
        { double: true, ...options },
      ),
    skin: null,
    limb: null,
    room: null,
    ...extras,
  };
}

function makeMaterial(
  T: Library,
  color: string,
  options: LookOptions,
  room: Texture | null,
): PartMaterial {
  const { opacity } = options;
  const common = {
    color,
    transparent: opacity !== undefined,
    opacity: opacity ?? 1,
    side: options.double ? T.DoubleSide : T.FrontSide,
  };
  if (options.basic) return new T.MeshBasicMaterial({ ...common, toneMapped: false });
  return new T.MeshPhysicalMaterial({
    ...common,
    roughness: options.rough ?? 0.5,
    metalness: options.metal ?? 0,
    clearcoat: options.coat ?? 0.15,
    clearcoatRoughness: 0.4,
    emissive: options.glow ?? "#000000",
    emissiveIntensity: options.glow ? (options.glowK ?? 1) : 0,
    envMap: room,
    envMapIntensity: options.env ?? 0.5,
  });
}

function place<T extends Object3D>(object: T, options: PlaceOptions = {}): T {
  const { at, rot, order = "XYZ", scale, name } = options;
  if (at) object.position.set(at[0] ?? 0, at[1] ?? 0, at[2] ?? 0);
  if (rot) {
    const [x = 0, y = 0, z = 0] = rot;
    object.rotation.set(x * D2R, y * D2R, z * D2R, order);
  }
  if (typeof scale === "number") object.scale.setScalar(scale);
  else if (scale) object.scale.set(...scale);
  if (name) object.name = name;
  return object;
}

function sides(asked: number | undefined, cap: number): number {
  return asked ? Math.min(cap, Math.max(3, asked)) : cap;
}

/** The rounding adds its radius to the width and height. The sizes of the props allow for it. */
function boxGeometry(T: Library, w: number, h: number, d: number, asked: number): BufferGeometry {
  if (asked === 0) return new T.BoxGeometry(w, h, d);
  const edge = 0.0001;
  const r = Math.max(0.0005, Math.min(asked, w / 2 - edge, h / 2 - edge, d / 2 - edge));
  const [x, y] = [w / 2 - r, h / 2 - r];
  const outline = new T.Shape();
  outline.absarc(x, y, r, 0, 90 * D2R, false);
  outline.absarc(-x, y, r, 90 * D2R, 180 * D2R, false);
  outline.absarc(-x, -y, r, 180 * D2R, 270 * D2R, false);
  outline.absarc(x, -y, r, 270 * D2R, 360 * D2R, false);
  outline.closePath();
  const bevel = { thickness: r, size: 0.999 * r, offset: 0, curveSegments: 4 };
  return roundNormals(extrude(T, outline, d, bevel), [x, y, d / 2 - r], r);
}

/**
 * Points each normal away from the flat core of a rounded box. A clip's things are mostly boxes, and
 * smoothNormals would take many times as long.
 */
function roundNormals(
  geometry: BufferGeometry,
  [coreX, coreY, coreZ]: Triple,
  r: number,
): BufferGeometry {
  const position = geometry.getAttribute("position");
  const normal = geometry.getAttribute("normal");
  const beyond = (value: number, core: number) => value - clamp(value, -core, core);
  for (let i = 0; i < position.count; i++) {
    const x = beyond(position.getX(i), coreX);
    const y = beyond(position.getY(i), coreY);
    const z = clamp(beyond(position.getZ(i), coreZ) / r, -1, 1);
    const across = Math.sqrt(1 - z * z) / (Math.hypot(x, y) || 1);
    normal.setXYZ(i, x * across, y * across, z);
  }
  return geometry;
}

function slabGeometry(
  T: Library,
  points: readonly (readonly [number, number])[],
  d: number,
  r: number,
): BufferGeometry {
  const outline = new T.Shape(points.map(([x, y]) => new T.Vector2(x, y)));
  // The bevel stays inside the outline.
  const bevel = { thickness: r, size: r, offset: -r, curveSegments: SEG.curve };
  return smoothNormals(T, extrude(T, outline, d, bevel));
}

interface Bevel {
  thickness: number;
  size: number;
  offset: number;
  curveSegments: number;
}

/** Extrudes to `d` in all, centred on z 0. */
function extrude(T: Library, outline: Shape, d: number, bevel: Bevel): BufferGeometry {
  const depth = Math.max(0.0001, d - 2 * bevel.thickness);
  const geometry = new T.ExtrudeGeometry(outline, {
    depth,
    curveSegments: bevel.curveSegments,
    bevelEnabled: bevel.thickness > 0,
    bevelThickness: bevel.thickness,
    bevelSize: bevel.size,
    bevelOffset: bevel.offset,
    bevelSegments: 2,
  });
  return geometry.translate(0, 0, -depth / 2);
}
