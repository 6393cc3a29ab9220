/**
 * NAME     sounds: Moxel's short audio cues
 * PURPOSE  Each cue is one synthesised note, throttled so that a busy handler does not repeat it.
 * SCOPE    Exports MoxelSounds, the page's player, and its class.
 */
import { attempt } from "#page/lib/common/attempt.ts";

const NOTES = {
  greet: { hz: 660, seconds: 0.28, wave: "triangle" },
  click: { hz: 900, seconds: 0.06, wave: "square" },
  "sketch-start": { hz: 520, seconds: 0.14, wave: "sine" },
  "sketch-done": { hz: 840, seconds: 0.22, wave: "triangle" },
  "text-send": { hz: 720, seconds: 0.1, wave: "square" },
  "text-receive": { hz: 620, seconds: 0.14, wave: "sine" },
  "agent-launch": { hz: 560, seconds: 0.32, wave: "sawtooth" },
  "agent-done": { hz: 780, seconds: 0.28, wave: "triangle" },
  error: { hz: 340, seconds: 0.24, wave: "square" },
  surprised: { hz: 990, seconds: 0.16, wave: "triangle" },
  question: { hz: 540, seconds: 0.18, wave: "sine" },
} as const;
export type Cue = keyof typeof NOTES;

export const MIN_INTERVAL_MS = 180;
export const STORAGE_KEY = "moxel.sounds.muted";
const DEFAULT_VOLUME = 0.18;
const ATTACK_S = 0.008;
const TAIL_S = 0.02;

export const MoxelSoundsCUES: readonly Cue[] = Object.keys(NOTES).filter(isCue);

export class MoxelSoundsPlayer {
  readonly #makeOutput: () => AudioContext;
  readonly #firedAt = new Map<Cue, number>();
  /** Read from storage on first need. */
  #isMuted: boolean | null = null;

  constructor(makeOutput = () => new AudioContext()) {
    this.#makeOutput = makeOutput;
  }

  static get CUES(): Cue[] {
    return [...MoxelSoundsCUES];
  }

  /** Returns whether a note was started. Never throws. */
  play(name?: string, { volume }: { volume?: number } = {}): boolean {
    if (this.isMuted() || !isCue(name)) return false;
    const now = Date.now();
    if (now - (this.#firedAt.get(name) ?? 0) < MIN_INTERVAL_MS) return false;
    this.#firedAt.set(name, now);
    const peak = typeof volume === "number" ? volume : DEFAULT_VOLUME;
    return attempt(() => sound(this.#makeOutput(), name, peak)) ?? false;
  }

  isMuted(): boolean {
    return (this.#isMuted ??= attempt(() => localStorage.getItem(STORAGE_KEY)) === "1");
  }

  setMuted(isMuted: boolean): void {
    this.#isMuted = isMuted;
    attempt(() => localStorage.setItem(STORAGE_KEY, isMuted ? "1" : "0"));
  }

  toggleMute(): boolean {
    this.setMuted(!this.isMuted());
    return this.isMuted();
  }
}

export const MoxelSounds = new MoxelSoundsPlayer();

function isCue(name: string | undefined): name is Cue {
  return name !== undefined && Object.hasOwn(NOTES, name);
}

function sound(output: AudioContext, cue: Cue, volume: number): true {
  // If the autoplay rule refuses, the cue is simply not heard.
  if (output.state === "suspended") output.resume().catch(() => undefined);
  const { hz, seconds, wave } = NOTES[cue];
  const t0 = output.currentTime;
  const oscillator = new OscillatorNode(output, { type: wave, frequency: hz });
  const stage = new GainNode(output);
  stage.gain
    .setValueAtTime(0, t0)
    .linearRampToValueAtTime(volume, t0 + ATTACK_S)
    .exponentialRampToValueAtTime(0.0001, t0 + seconds);
  oscillator.connect(stage).connect(output.destination);
  // It would run on in silence, and keep the computer's audio output open.
  oscillator.addEventListener("ended", () => void output.close());
  oscillator.start(t0);
  oscillator.stop(t0 + seconds + TAIL_S);
  return true;
}
