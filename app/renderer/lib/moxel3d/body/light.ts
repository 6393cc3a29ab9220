/**
 * NAME     light: the lamps and the room that Moxel reflects
 * PURPOSE  Light falls from the upper left, as in the 2D drawing, and draws one soft streak on the crown.
 * SCOPE    Exports addLight.
 */
import type { BufferGeometry, Scene, Texture, WebGLRenderer } from "three";
import type { Library } from "../library.ts";
import { D2R } from "../rig/maths.ts";

const WALLS = "#1c2021";
/** A curved softbox from above the figure round to its left. The crown reflects it as a streak. */
const ARC = { radius: 6, width: 2.2, from: -97, to: 4, light: 6 };
/** A faint edge on the shaded side. */
const RIM = { at: [6, -1, -1.5], size: [1.4, 6], light: 1 } as const;

/** Returns the reflected room. Each material takes it with a strength of its own. */
export function addLight(T: Library, scene: Scene, renderer: WebGLRenderer): Texture {
  const key = new T.DirectionalLight("#ffffff", 1.8);
  key.position.set(-1.8, 2.4, 2.4);
  scene.add(key, new T.HemisphereLight("#ffffff", "#c4d0d0", 1.35));

  const room = new T.Scene();
  const add = (geometry: BufferGeometry, color: string, light: number) => {
    const material = new T.MeshBasicMaterial({ color, side: T.DoubleSide, toneMapped: false });
    material.color.multiplyScalar(light);
    const mesh = new T.Mesh(geometry, material);
    room.add(mesh);
    return mesh;
  };
  const { radius, width, from, to, light } = ARC;
  const sweep = [from * D2R, (to - from) * D2R] as const;
  const arc = new T.CylinderGeometry(radius, radius, width, 24, 1, true, ...sweep);
  const parts = [
    add(new T.SphereGeometry(12, 16, 12), WALLS, 1),
    add(arc, "#ffffff", light),
    add(new T.PlaneGeometry(...RIM.size), "#ffffff", RIM.light),
  ];
  parts[1]?.rotation.set(-90 * D2R, 0, 0);
  parts[2]?.position.set(...RIM.at);
  parts[2]?.lookAt(0, 0.6, 0);
  const generator = new T.PMREMGenerator(renderer);
  const { texture } = generator.fromScene(room, 0.01);
  generator.dispose();
  for (const { geometry, material } of parts) {
    geometry.dispose();
    material.dispose();
  }
  return texture;
}
