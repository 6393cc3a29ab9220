/**
 * NAME     voice-layer: takes voice messages, and adds the live line's motion to each tick
 * PURPOSE  Only the current line moves Moxel, and a line that ends eases out instead of snapping.
 * SCOPE    Exports VoiceLayer, for the core.
 * NOTES    Messages are read leniently: a page that plays a scripted line may leave fields out.
 */
import type { VoiceLane } from "#bridge/types/speech.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import { isLane } from "../../audio/voice-envelope/messages.ts";
import type { Mixer } from "./channels.ts";
import { smooth } from "./curves.ts";
import { finite } from "./gesture-run.ts";
import type { EnvelopeLibrary } from "./voice-levels.ts";
import { SPEECH, VoiceLine } from "./voice-line.ts";
import { type VoiceBody, VoiceMotion, type VoiceOffsets } from "./voice-motion.ts";

export interface SpeakingOptions {
  /** Sound is really playing, so a line opens. */
  audible?: boolean | undefined;
  gen?: number | undefined;
}

interface Deps extends VoiceBody {
  seed: number;
  now: () => number;
  wall: () => number;
  envelope: EnvelopeLibrary | null;
}
interface Header {
  gen: number | null;
  lane: VoiceLane | null;
  at: number | undefined;
}

const EASE_OUT_MS = 150;
/** A `clock` that moves the line further is taken for a mistake. */
const MAX_CLOCK_MOVE_MS = 2_000;

export class VoiceLayer {
  readonly #deps: Deps;
  #motion: VoiceMotion | null = null;
  #offsets: VoiceOffsets | null = null;
  #isPastLevels = false;
  #easingOut: { offsets: VoiceOffsets; since: number }[] = [];

  constructor(deps: Deps) {
    this.#deps = deps;
  }

  get isSounding(): boolean {
    return this.#motion !== null;
  }

  get isActive(): boolean {
    return this.#motion !== null || this.#easingOut.length > 0;
  }

  /** The last tick's offsets. Null without a line, and once its levels are over. */
  get output(): VoiceOffsets | null {
    return this.#isPastLevels ? null : this.#offsets;
  }

  /** Returns false if the message is refused, which changes nothing. */
  take(message: unknown): boolean {
    if (typeof message !== "object" || message === null) return false;
    const { v = 1, kind, gen, lane, at, hopMs, env }: Partial<Record<string, unknown>> = message;
    if (v !== 1) return false;
    const header = { gen: finite(gen) ?? null, lane: isLane(lane) ? lane : null, at: finite(at) };
    if (kind === "start") return this.#start(header);
    if (kind === "env") return this.#levels(header, env, finite(hopMs));
    if (kind === "clock") return this.#clock(header);
    return kind === "end" && this.#end(header.gen);
  }

  speaking(isOn: boolean, { audible, gen }: SpeakingOptions = {}): void {
    if (!isOn) this.#end(finite(gen) ?? null);
    else if (audible) this.#start({ gen: finite(gen) ?? null, lane: "native", at: undefined });
  }

  step(t: number, dtMs: number, mixer: Mixer): void {
    const motion = this.#motion;
    if (motion?.line.advance(t, this.#deps.seed, this.#deps.envelope)) {
      this.#offsets = motion.step(t, dtMs);
      this.#isPastLevels = t - motion.line.t0 > motion.line.durMs + SPEECH.doneMs;
      addOffsets(mixer, this.#offsets, 1);
      mixer.addGoals({ "trunk.r": motion.trunkTurn });
    } else this.#end(null);

    this.#easingOut = this.#easingOut.filter(({ since }) => t < since + EASE_OUT_MS);
    for (const { offsets, since } of this.#easingOut)
      addOffsets(mixer, offsets, 1 - smooth(clamp((t - since) / EASE_OUT_MS, 0, 1)));
  }

  #start(header: Header): true {
    const line = this.#lineOf(header.gen);
    if (!line || (line.isStarted && header.gen === null)) {
      this.#open(header).start(this.#deps.now());
      return true;
    }
    const { at = this.#deps.wall(), lane } = header;
    line.t0 = this.#onCoreClock(at);
    // The page's speech hook may have opened the line with a rough stamp and no real lane.
    if (!line.hasLevels) line.stamp = at;
    if (lane && (!line.isStarted || line.lane === "native")) line.lane = lane;
    if (!line.isStarted) line.start(this.#deps.now());
    return true;
  }

  #levels(header: Header, env: unknown, hopMs: number | undefined): boolean {
    if (!(env instanceof Uint8Array || Array.isArray(env))) return false;
    const line = this.#motion ? this.#lineOf(header.gen) : this.#open(header);
    if (line && this.#deps.envelope) line.addLevels(env, this.#deps.now(), header.at, hopMs);
    return line !== null;
  }

  #clock({ gen, at }: Header): boolean {
    const line = this.#motion?.line;
    if (!line || line.gen !== gen || at === undefined) return false;
    const t0 = this.#onCoreClock(at);
    if (Math.abs(t0 - line.t0) > MAX_CLOCK_MOVE_MS) return false;
    line.t0 = t0;
    return true;
  }

  #end(gen: number | null): boolean {
    if (!this.#lineOf(gen)) return false;
    if (this.#offsets) this.#easingOut.push({ offsets: this.#offsets, since: this.#deps.now() });
    this.#motion = this.#offsets = null;
    return true;
  }

  #open({ gen, lane, at = this.#deps.wall() }: Header): VoiceLine {
    this.#end(null);
    const line = new VoiceLine({ gen, lane, stamp: at, t0: this.#onCoreClock(at) });
    this.#motion = new VoiceMotion(line, this.#deps);
    return line;
  }

  /** Returns the live line if the generations are equal, or either is missing. */
  #lineOf(gen: number | null): VoiceLine | null {
    const line = this.#motion?.line;
    return line && (gen === null || line.gen === null || line.gen === gen) ? line : null;
  }

  #onCoreClock(stamp: number): number {
    return this.#deps.now() + stamp - this.#deps.wall();
  }
}

function addOffsets(mixer: Mixer, offsets: VoiceOffsets, weight: number): void {
  for (const [key, offset] of Object.entries(offsets)) mixer.addDirect(key, offset * weight);
}
