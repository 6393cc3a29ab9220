/**
 * NAME     gesture-run: plays gestures, and decides which one gets a channel
 * PURPOSE  Gestures on different parts play together; on the same part the more important one wins.
 * SCOPE    Exports GesturePlayer, for the core.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import { isArmKey, type Mixer } from "./channels.ts";
import { outBack, smooth } from "./curves.ts";
import { type Gesture, GESTURES, type Track } from "./gestures.ts";
import type { Feeling } from "./tables.ts";

export interface GestureOptions {
  /** The start on the core's clock. Without it, `delay` ms from now. */
  at?: number | undefined;
  delay?: number | undefined;
  /** -1 mirrors the gesture. */
  dir?: number | undefined;
  /** Up to 1.5. Zero counts as 1. */
  strength?: number | undefined;
  prio?: number | undefined;
  noFeel?: boolean | undefined;
}

interface KeyTrack {
  key: string;
  at: (ms: number) => number;
}
interface Compiled extends Gesture {
  keys: KeyTrack[];
  /** The tracks that need no arms. */
  freeKeys: KeyTrack[];
}
interface Running {
  token: number;
  id: string;
  dur: number;
  prio: number;
  t0: number;
  tracks: (KeyTrack & { gain: number })[];
  fadingSince: number | null;
}

interface Deps {
  now: () => number;
  ownsArms: () => boolean;
  feelUntil: (name: Feeling, until: number) => void;
}

const FADE_MS = 160;
/** A gesture's feeling outlasts it by this much. */
const FEEL_AFTER_MS = 400;
const MAX_STRENGTH = 1.5;

const COMPILED: ReadonlyMap<string, Compiled> = new Map(
  Object.entries<Gesture>(GESTURES).map(([id, gesture]) => {
    const keys = Object.entries(gesture.tracks).map(([key, track]) => ({
      key,
      at: (ms: number) => sample(track, ms),
    }));
    return [id, { ...gesture, keys, freeKeys: keys.filter(({ key }) => !isArmKey(key)) }];
  }),
);

export class GesturePlayer {
  readonly #deps: Deps;
  #running: Running[] = [];
  #lastToken = 0;

  constructor(deps: Deps) {
    this.#deps = deps;
  }

  get isActive(): boolean {
    return this.#running.length > 0;
  }

  /** The ids of the gestures that are not fading. */
  get playing(): string[] {
    return this.#running.filter(({ fadingSince }) => fadingSince === null).map(({ id }) => id);
  }

  /** Returns the gesture's token, or null if it is refused. */
  start(id: string, options: GestureOptions = {}): number | null {
    const gesture = COMPILED.get(id);
    if (!gesture) return null;
    const { dur, feel, fallback, keys, freeKeys } = gesture;
    const now = this.#deps.now();
    const strength = finite(options.strength) || 1;
    const lacksArms = freeKeys.length < keys.length && !this.#deps.ownsArms();
    if (lacksArms && fallback) {
      if (fallback.feel && !options.noFeel)
        this.#deps.feelUntil(fallback.feel, now + dur + FEEL_AFTER_MS);
      const weaker = strength * (fallback.strength ?? 1);
      return this.start(fallback.id, { ...options, strength: weaker, noFeel: true });
    }
    if (lacksArms && (fallback === null || freeKeys.length === 0)) return null;

    const gain = clamp(strength, 0, MAX_STRENGTH);
    const tracks = (lacksArms ? freeKeys : keys).map(({ key, at }) =>
      options.dir === -1
        ? { key: mirrorKey(key), at, gain: /\.(r|tx)$/.test(key) ? -gain : gain }
        : { key, at, gain },
    );
    const prio = finite(options.prio) ?? gesture.prio;
    const locked = new Set(tracks.map(({ key }) => key));
    const rivals = this.#running.filter(
      (other) => other.fadingSince === null && other.tracks.some(({ key }) => locked.has(key)),
    );
    if (rivals.some((other) => other.prio > prio)) return null;
    for (const other of rivals) other.fadingSince = now;

    const t0 = finite(options.at) ?? now + (finite(options.delay) ?? 0);
    const token = ++this.#lastToken;
    this.#running.push({ token, id, dur, prio, t0, tracks, fadingSince: null });
    if (feel && !options.noFeel) this.#deps.feelUntil(feel, t0 + dur + FEEL_AFTER_MS);
    return token;
  }

  /** Fades a gesture out. Returns false if it is not playing. */
  cancel(token: number | null | undefined): boolean {
    const gesture = this.#running.find((it) => it.token === token && it.fadingSince === null);
    if (gesture) gesture.fadingSince = this.#deps.now();
    return gesture !== undefined;
  }

  cancelAll(): void {
    for (const gesture of this.#running) gesture.fadingSince ??= this.#deps.now();
  }

  /** Drops every gesture at once. */
  clear(): void {
    this.#running = [];
  }

  step(t: number, mixer: Mixer): void {
    this.#running = this.#running.filter(({ t0, dur, fadingSince }) =>
      fadingSince === null ? t < t0 + dur : t < fadingSince + FADE_MS,
    );
    for (const { t0, tracks, fadingSince } of this.#running) {
      // A fading gesture stays frozen at the values it had.
      const ms = (fadingSince ?? t) - t0;
      const left = 1 - smooth(clamp((t - (fadingSince ?? t)) / FADE_MS, 0, 1));
      for (const { key, at, gain } of tracks) mixer.addDirect(key, at(ms) * gain * left);
    }
  }
}

/** Returns the value if it is a finite number. */
export function finite(value: unknown): number | undefined {
  return typeof value === "number" && Number.isFinite(value) ? value : undefined;
}

function sample(track: Track, ms: number): number {
  const next = track.findIndex(([at]) => at > ms);
  const [from, to] = [track[next - 1], track[next]];
  if (!from || !to) return (to ?? track.at(-1))?.[1] ?? 0;
  const share = (ms - from[0]) / Math.max(1, to[0] - from[0]);
  return from[1] + (to[1] - from[1]) * (to[2] === "b" ? outBack : smooth)(share);
}

const OTHER_SIDE: Readonly<Record<string, string>> = { "-l": "-r", "-r": "-l", L: "R", R: "L" };

function mirrorKey(key: string): string {
  return key.replace(/(-[lr]|[LR])(?=\.)/, (side) => OTHER_SIDE[side] ?? side);
}
