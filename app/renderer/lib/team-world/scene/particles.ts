/**
 * NAME     particles: the confetti of a finished task and the paper of a posted one
 * PURPOSE  A short, cheap celebration that settles on the floor.
 * SCOPE    Particles. Pure.
 * NOTES    The order of random draws is behaviour.
 */
import type { Random } from "../sim/prng.ts";
import type { MoxelId } from "../sim/tasks.ts";
import { C, type Rgb, SKIN_RGB } from "./colours.ts";

export const MAX_PARTS = 420;
export const PART_REALS = 8;

export type BurstKind = "confetti" | "mail";

interface Particle {
  x: number;
  y: number;
  z: number;
  /** The height that it bounces on. */
  floor: number;
  vx: number;
  vy: number;
  vz: number;
  colour: Rgb;
  /** Seconds lived. */
  life: number;
  /** Seconds that it lives. */
  max: number;
  /** In pixels. */
  size: number;
}

const CONFETTI = [C.coral, C.yellow, C.purple, C.turquoise, C.white];
const FADE_S = 0.5;

export class Particles {
  readonly #random: Random;
  readonly #alive: Particle[] = [];

  constructor(random: Random) {
    this.#random = random;
  }

  get count(): number {
    return this.#alive.length;
  }

  burst(kind: BurstKind, x: number, y: number, z: number, skin?: MoxelId | null): void {
    const random = this.#random;
    const isMail = kind === "mail";
    for (let i = 0; i < (isMail ? 18 : 70) && this.#alive.length < MAX_PARTS; i++) {
      const angle = 2 * Math.PI * random();
      const vy = isMail ? 1.2 + random() : 2.6 + 2.2 * random();
      const speed = isMail ? 0.5 + 0.6 * random() : 0.8 + 1.6 * random();
      const colour = isMail ? C.cream : this.#confettiColour(i, skin);
      const max = 1.6 + 1.1 * random();
      const size = isMail ? 7 : 5 + 4 * random();
      const [vx, vz] = [Math.cos(angle) * speed, Math.sin(angle) * speed];
      const floor = Math.max(0, y - 1.3);
      this.#alive.push({ x, y, z, floor, vx, vy, vz, colour, life: 0, max, size });
    }
  }

  clear(): void {
    this.#alive.length = 0;
  }

  step(dt: number): void {
    for (let i = this.#alive.length - 1; i >= 0; i--) {
      const it = this.#alive[i];
      if (!it) continue;
      it.life += dt;
      if (it.life >= it.max) {
        this.#alive.splice(i, 1);
        continue;
      }
      it.vy -= 5.2 * dt;
      it.vx *= 0.985;
      it.vz *= 0.985;
      it.x += it.vx * dt;
      it.y += it.vy * dt;
      it.z += it.vz * dt;
      if (it.y >= it.floor + 0.02) continue;
      it.y = it.floor + 0.02;
      it.vy *= -0.25;
      it.vx *= 0.6;
      it.vz *= 0.6;
    }
  }

  /** Writes position, colour with opacity, and size. */
  write(into: Float32Array): void {
    this.#alive.forEach(({ x, y, z, colour, life, max, size }, i) => {
      const opacity = Math.min(1, (max - life) / FADE_S);
      into.set([x, y, z, ...colour, opacity, size], i * PART_REALS);
    });
  }

  #confettiColour(index: number, skin?: MoxelId | null): Rgb {
    if (skin && this.#random() < 0.3) return SKIN_RGB[skin];
    return CONFETTI[index % CONFETTI.length] ?? C.white;
  }
}
