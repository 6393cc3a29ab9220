/**
 * NAME     figure: builds Moxel's solid parts on the rig's nodes
 * PURPOSE  A glossy vinyl toy with the outlines and colours of the 2D drawing.
 * SCOPE    Exports buildFigure and SKINS.
 */
import type { BufferGeometry, Mesh, MeshPhysicalMaterial, Texture } from "three";
import type { MoxelSkin } from "#bridge/types/settings.ts";
import {
  MOXEL_RIG,
  MOXEL_SKINS,
  moxelResolveSkin,
  moxelSkinPalette,
} from "../../moxel/character/index.ts";
import type { Library } from "../library.ts";
import { MoxelRig3D as rig, type NodeName } from "../rig/index.ts";
import { lerp, smoothstep } from "../rig/maths.ts";
import { buildFace } from "./face.ts";
import { clay, PATHS, roundedBox, shapeOf } from "./shapes.ts";

export interface SkinColors {
  readonly shell: string;
  /** Torso and feet. */
  readonly low: string;
  readonly limb: string;
  readonly nub: string;
}

/** The colour of each part in full light. The lamps do the shading that the 2D drawing paints. */
export const SKINS: Readonly<Record<MoxelSkin, SkinColors>> = Object.freeze(
  Object.fromEntries(
    Object.keys(MOXEL_SKINS).map((skin) => {
      const { shell, shellLo, limbL, nubL } = moxelSkinPalette(skin);
      return [skin, { shell: shell[1], low: shellLo[1], limb: limbL[0], nub: nubL }];
    }),
  ) as Record<MoxelSkin, SkinColors>,
);

/** The outline's feet end this far up, under the torso; the cubes above them are as wide. */
const FOOT_TOP = 125;

/** A large flat side would flash when it turns past the softbox. */
const FLAT_SIDES = { envMapIntensity: 0.25, roughness: 0.4 };
const TORSO_EDGE = 0.045;
/** The head shades the top of the torso, down to `to`. Heights are above the trunk's pivot. */
const HEAD_SHADE = { from: 0.25, to: 0.13, darkest: 0.45 };
/** The ears stand a little forward, so that they show whole from the front. */
const EAR_Z = 0.08;

export type Figure = ReturnType<typeof buildFigure>;

/** `room` is what the surfaces reflect. */
export function buildFigure(T: Library, skin: unknown, room: Texture) {
  const { DIM } = rig;
  const nodes = rig.perNode(() => {
    const node = new T.Group();
    node.matrixAutoUpdate = false;
    return node;
  });
  for (const name of rig.NODE_NAMES) {
    const parent = rig.NODE_PARENTS[name];
    if (parent) nodes[parent].add(nodes[name]);
    nodes[name].name = name;
  }

  const vinyl = (options: object = {}) =>
    new T.MeshPhysicalMaterial({
      roughness: 0.24,
      clearcoat: 1,
      clearcoatRoughness: 0.1,
      envMap: room,
      envMapIntensity: 1,
      emissiveIntensity: 0.17,
      ...options,
    });
  const materials = {
    shell: vinyl(),
    torso: vinyl({ ...FLAT_SIDES, vertexColors: true }),
    feet: vinyl(FLAT_SIDES),
    limb: vinyl(FLAT_SIDES),
    nub: vinyl(),
  };
  const solids: Mesh[] = [];
  const add = (node: NodeName, geometry: BufferGeometry, material: MeshPhysicalMaterial) => {
    const mesh = new T.Mesh(geometry, material);
    nodes[node].add(mesh);
    solids.push(mesh);
  };

  const { head, nub } = DIM;
  const [hw, hh, hd] = head.h;
  add("hc", roundedBox(T, 2 * hw, 2 * hh, 2 * hd, head.r, 24), materials.shell);
  const [nw, nh, nd] = nub.h;
  const ear = roundedBox(T, 2 * nw, 2 * nh, 2 * nd, nub.r, 10).translate(0, 0, EAR_Z);
  add("nubL", ear, materials.nub);
  add("nubR", ear, materials.nub);

  const { shoulderR, legL, legR } = MOXEL_RIG;
  const [tw, th, td] = DIM.torso.h;
  const torso = roundedBox(T, 2 * tw, 2 * th, 2 * td, TORSO_EDGE, 14).translate(...DIM.torso.c);
  add("trunk", shadeUnderHead(T, torso), materials.torso);

  const tall = { stretch: DIM.legExtra, stretchAbove: FOOT_TOP };
  const sole = -DIM.legExtra * 100;
  const footL = shapeOf(T, PATHS.footL, legL.x, legL.y + sole, tall);
  const footR = shapeOf(T, PATHS.footR, legR.x, legR.y + sole, tall);
  add("legL", clay(T, footL, 2 * DIM.foot.h[2], 0.04), materials.feet);
  add("legR", clay(T, footR, 2 * DIM.foot.h[2], 0.04), materials.feet);

  for (const mirror of [true, false]) {
    const flipper = shapeOf(T, PATHS.flipperR, shoulderR.x, shoulderR.y, { mirror });
    add(mirror ? "armL" : "armR", clay(T, flipper, 0.11, 0.034), materials.limb);
  }
  const face = buildFace(T, nodes);

  let worn: MoxelSkin | null = null;
  const setSkin = (next: unknown) => {
    const wanted = moxelResolveSkin(next);
    // A host that draws several characters sets the skin many times a frame.
    if (wanted === worn) return;
    worn = wanted;
    const colors = SKINS[worn];
    const { shell, torso, feet, limb, nub } = materials;
    const paint = (color: string, ...parts: MeshPhysicalMaterial[]) => {
      // Some of the colour glows, so that it stays full in the shade.
      for (const material of parts) material.emissive.copy(material.color.set(color));
    };
    paint(colors.shell, shell);
    paint(colors.low, torso, feet);
    paint(colors.limb, limb);
    paint(colors.nub, nub);
  };
  setSkin(skin);
  return {
    nodes,
    solids,
    limb: materials.limb,
    setLids: face.setLids,
    setSkin,
    skin: () => moxelResolveSkin(worn),
  };
}

function shadeUnderHead(T: Library, geometry: BufferGeometry): BufferGeometry {
  const position = geometry.getAttribute("position");
  const { from, to, darkest } = HEAD_SHADE;
  const colors = Array.from({ length: position.count }, (_, i) =>
    lerp(1, darkest, smoothstep(to, from, position.getY(i))),
  );
  const gray = colors.flatMap((value) => [value, value, value]);
  return geometry.setAttribute("color", new T.Float32BufferAttribute(gray, 3));
}
