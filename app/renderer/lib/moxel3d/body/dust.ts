/**
 * NAME     dust: the puff at Moxel's feet after a jump
 * PURPOSE  A landing has weight.
 * SCOPE    Exports createDust.
 */
import type { CanvasTexture, Scene, Sprite, Vector3 } from "three";
import type { Library } from "../library.ts";
import { lerp, TURN } from "../rig/maths.ts";
import { softTexture } from "../soft-texture.ts";

const MOST = 16;

interface Speck {
  sprite: Sprite;
  velocity: Vector3;
  life: number;
  max: number;
}

export type Dust = ReturnType<typeof createDust>;

export function createDust(T: Library, scene: Scene, random: () => number = Math.random) {
  const specks: Speck[] = [];
  let texture: CanvasTexture | null | undefined;

  function take(): Speck | undefined {
    const idle = specks.find(({ sprite }) => !sprite.visible);
    if (idle || specks.length === MOST) return idle;
    texture ??= softTexture(T, 64);
    const material = new T.SpriteMaterial({
      map: texture,
      color: "#B9B2A6",
      transparent: true,
      depthWrite: false,
    });
    const speck = { sprite: new T.Sprite(material), velocity: new T.Vector3(), life: 0, max: 1 };
    scene.add(speck.sprite);
    specks.push(speck);
    return speck;
  }

  return {
    /** `power` is the landing's, 0 to 1. */
    puff(x: number, power: number): void {
      const n = Math.round(lerp(4, 12, power));
      const force = lerp(0.5, 1.1, power);
      for (let i = 0; i < n; i++) {
        const speck = take();
        if (!speck) return;
        const angle = (i / n) * TURN;
        const speed = lerp(0.5, 1.1, random()) * force;
        const [across, ahead] = [Math.cos(angle), Math.sin(angle)];
        speck.sprite.position.set(x + 0.18 * across, 0.03, 0.14 * ahead);
        speck.velocity.set(speed * across, lerp(0.15, 0.45, random()) * force, speed * ahead);
        speck.life = 0;
        speck.max = lerp(0.45, 0.7, random());
        speck.sprite.visible = true;
      }
    },
    /** Returns true while any dust shows. */
    step(dt: number): boolean {
      let isFlying = false;
      for (const speck of specks) {
        const { sprite, velocity } = speck;
        if (!sprite.visible) continue;
        speck.life += dt;
        const u = speck.life / speck.max;
        sprite.visible = u < 1;
        if (!sprite.visible) continue;
        isFlying = true;
        velocity.multiplyScalar(Math.exp(-4.5 * dt));
        sprite.position.addScaledVector(velocity, dt);
        sprite.scale.setScalar(lerp(0.07, 0.26, u));
        sprite.material.opacity = 0.42 * (1 - u) ** 1.4;
      }
      return isFlying;
    },
    dispose: () => texture?.dispose(),
  };
}
