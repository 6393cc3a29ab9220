/**
 * NAME     effects: puffs, steam, smoke, drops, splashes and confetti
 * PURPOSE  Short particle effects that clips start at a point on or near the character.
 * SCOPE    Exports FX_LOOK and createEffects. The prop layer owns one and supplies the anchor points.
 * NOTES    Lengths are rig units, times seconds. Sprites come from a pool, so a running effect
 *          allocates nothing. The order of the random numbers is fixed, for replays.
 */
import type { CanvasTexture, Scene, Sprite, Vector3 } from "three";
import type { Library } from "../library.ts";
import type { Clip, Effect, EffectKind, Range } from "../rig/index.ts";
import { lerp, TURN } from "../rig/maths.ts";
import { softTexture } from "../soft-texture.ts";
import { COLORS } from "./colors.ts";

interface FxLook {
  /** A stream gives `rate` particles a second for `dur`; a burst has rate 0 and gives `n` at once. */
  readonly emit: { dur: number; rate: number; n: number };
  /** `a0` is the opacity at the start. One colour is picked for each particle. */
  readonly look: { colors: readonly string[]; a0: number; size: Range; life: Range };
  /** `flat` is the speed along x and z, or with `ring` the speed away from the middle. */
  readonly move: { flat: Range; up: Range; gravity: number; drag: number; ring?: boolean };
}

const WHITE = ["#FFFFFF"];
const WATER = [COLORS.sky];
const SKIN_COLORS = [COLORS.coral, COLORS.yellow, COLORS.purple, COLORS.turquoise, COLORS.white];

export const FX_LOOK: Readonly<Record<EffectKind, FxLook>> = Object.freeze({
  puff: {
    emit: { dur: 0.3, rate: 0, n: 7 },
    look: { colors: WHITE, a0: 0.6, size: [0.06, 0.2], life: [0.5, 0.8] },
    move: { flat: [-0.5, 0.5], up: [0.1, 0.6], gravity: 0, drag: 4 },
  },
  steam: {
    emit: { dur: 1.6, rate: 9, n: 0 },
    look: { colors: WHITE, a0: 0.32, size: [0.04, 0.16], life: [1.1, 1.6] },
    move: { flat: [-0.05, 0.05], up: [0.22, 0.34], gravity: -0.04, drag: 0.6 },
  },
  smoke: {
    emit: { dur: 1, rate: 12, n: 0 },
    look: { colors: ["#A39F98"], a0: 0.42, size: [0.08, 0.34], life: [1.3, 1.9] },
    move: { flat: [-0.12, 0.12], up: [0.28, 0.42], gravity: -0.05, drag: 0.8 },
  },
  drops: {
    emit: { dur: 1, rate: 18, n: 0 },
    look: { colors: WATER, a0: 0.9, size: [0.032, 0.026], life: [0.45, 0.65] },
    move: { flat: [-0.06, 0.06], up: [-0.3, -0.15], gravity: 3.2, drag: 0 },
  },
  splash: {
    emit: { dur: 0.2, rate: 0, n: 14 },
    look: { colors: WATER, a0: 0.9, size: [0.034, 0.026], life: [0.55, 0.8] },
    move: { flat: [0.35, 0.8], up: [1.1, 1.9], gravity: 6, drag: 0, ring: true },
  },
  confetti: {
    emit: { dur: 0.2, rate: 0, n: 26 },
    look: { colors: SKIN_COLORS, a0: 1, size: [0.05, 0.045], life: [1.3, 1.9] },
    move: { flat: [0.3, 0.9], up: [1.6, 2.6], gravity: 3.2, drag: 1.4, ring: true },
  },
});

const POOL = 72;
const REDUCED_SHARE = 0.4;
const MAX_POWER = 1.6;
const MIN_STREAM_S = 0.2;
const JITTER = 0.02;

interface Emitter {
  clip: Clip;
  look: FxLook;
  at: Effect["at"];
  t: number;
  dur: number;
  n: number | undefined;
  power: number;
  /** The fraction of a particle carried to the next step. */
  rest: number;
  spent: boolean;
}

interface Particle {
  sprite: Sprite;
  on: boolean;
  life: number;
  lifetime: number;
  velocity: Vector3;
  look: FxLook;
}

export interface EffectsOptions {
  scene: Scene;
  random: () => number;
  reduce: () => boolean;
  /** Writes the scene point of an anchor into `out`. */
  anchorAt: (clip: Clip, at: Effect["at"], out: Vector3) => void;
}

export type Effects = ReturnType<typeof createEffects>;

export function createEffects(T: Library, { scene, random, reduce, anchorAt }: EffectsOptions) {
  const particles: Particle[] = [];
  const emitters: Emitter[] = [];
  const anchor = new T.Vector3();
  let texture: CanvasTexture | null | undefined;
  let next = 0;
  let shown = true;
  const draw = ([low, high]: Range) => lerp(low, high, random());

  function emit(clip: Clip, { kind, at, power, dur, n }: Effect): void {
    // The body draws the dust at the feet itself.
    if (kind === "land" || kind === "step" || (kind === "puff" && at === "feet")) return;
    const look = FX_LOOK[kind];
    if (!look) return;
    const fresh = { t: 0, rest: 0, spent: false, power: power || 1 };
    emitters.push({ clip, look, at, n, dur: dur ?? look.emit.dur, ...fresh });
  }

  function step(d: number): boolean {
    const share = reduce() ? REDUCED_SHARE : 1;
    for (const emitter of emitters) {
      emitter.t += d;
      const count = due(emitter, d, share);
      if (count > 0) anchorAt(emitter.clip, emitter.at, anchor);
      for (let i = 0; i < count; i++) start(emitter.look);
    }
    for (let i = emitters.length - 1; i >= 0; i--)
      if ((emitters[i]?.t ?? 0) >= (emitters[i]?.dur ?? 0)) emitters.splice(i, 1);
    const flying = moveParticles(d);
    return emitters.length > 0 || flying;
  }

  /** Starts one particle at the anchor. */
  function start(look: FxLook): void {
    const particle = take();
    const { sprite, velocity } = particle;
    const { flat, up, ring } = look.move;
    if (ring) {
      const angle = random() * TURN;
      const speed = draw(flat);
      velocity.set(speed * Math.cos(angle), draw(up), speed * Math.sin(angle));
    } else velocity.set(draw(flat), draw(up), draw(flat));
    const jitter: Range = [-JITTER, JITTER];
    sprite.position.set(draw(jitter), draw(jitter), draw(jitter)).add(anchor);
    const { colors, a0, size, life } = look.look;
    Object.assign(particle, { on: true, life: 0, lifetime: draw(life), look });
    const pick = colors.length > 1 ? Math.floor(random() * (colors.length - 0.001)) : 0;
    sprite.material.color.set(colors[pick] ?? "#FFFFFF");
    sprite.material.opacity = a0;
    sprite.scale.setScalar(size[0]);
    sprite.visible = shown;
  }

  /** Reuses the oldest sprite once the pool is full, even if it is still flying. */
  function take(): Particle {
    const used = particles.length < POOL ? undefined : particles[next++ % POOL];
    if (used) return used;
    texture ??= softTexture(T, 32);
    const material = new T.SpriteMaterial({
      map: texture,
      transparent: true,
      depthWrite: false,
      opacity: 0,
    });
    const sprite = new T.Sprite(material);
    sprite.renderOrder = 4;
    scene.add(sprite);
    const velocity = new T.Vector3();
    const made = { sprite, velocity, on: false, life: 0, lifetime: 1, look: FX_LOOK.puff };
    particles.push(made);
    return made;
  }

  function moveParticles(d: number): boolean {
    let flying = false;
    for (const particle of particles) {
      if (!particle.on) continue;
      particle.life += d;
      const { sprite, velocity, look, lifetime } = particle;
      const u = particle.life / lifetime;
      if (u >= 1) {
        particle.on = sprite.visible = false;
        continue;
      }
      flying = true;
      velocity.y -= look.move.gravity * d;
      velocity.multiplyScalar(Math.exp(-look.move.drag * d));
      sprite.position.addScaledVector(velocity, d);
      sprite.scale.setScalar(lerp(look.look.size[0], look.look.size[1], u));
      sprite.material.opacity = look.look.a0 * (1 - u) ** 1.4;
    }
    return flying;
  }

  return {
    emit,
    step,
    show(on: boolean): void {
      shown = on;
      for (const { sprite, on: flying } of particles) sprite.visible = on && flying;
    },
    /** The particles that show now. */
    sprites: () =>
      particles
        .filter(({ on, sprite }) => on && sprite.visible)
        .map(({ sprite: { position, scale } }) => ({
          x: position.x,
          y: position.y,
          z: position.z,
          r: scale.x / 2,
        })),
    dispose(): void {
      for (const { sprite } of particles) {
        scene.remove(sprite);
        sprite.material.dispose();
      }
      texture?.dispose();
      particles.length = 0;
      emitters.length = 0;
    },
  };
}

/** How many particles the emitter starts in a step of `d` seconds. */
function due(emitter: Emitter, d: number, share: number): number {
  const { look, n, power, dur } = emitter;
  if (look.emit.rate === 0) {
    if (emitter.spent) return 0;
    emitter.spent = true;
    return Math.round((n ?? look.emit.n) * share * Math.min(MAX_POWER, power));
  }
  const rate = n ? n / Math.max(MIN_STREAM_S, dur) : look.emit.rate;
  emitter.rest += d * rate * share;
  const whole = Math.floor(emitter.rest);
  emitter.rest -= whole;
  return whole;
}
