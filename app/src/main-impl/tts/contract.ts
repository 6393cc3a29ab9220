/**
 * NAME     contract: text-to-speech
 * PURPOSE  Every feature speaks through one pump, so one utterance plays at a time.
 * SCOPE    Types only; the `tts` feature. Whether a reply would be audible is `core.status.willSpeak()`.
 */
import type { Narration } from "#main/tts/playback/narration.ts";
import type { Pump, PumpDeps } from "#main/tts/playback/pump.ts";
import type { Band, OverlaySpeech } from "#main/tts/playback/relay.ts";
import type { Subscribe } from "../core/events.ts";
import type { Parts } from "../core/parts.ts";

export interface Tts {
  readonly speech: Speech;
  /** The status band should show this phase. */
  readonly onBandChanged: Subscribe<Parameters<Band["set"]>>;
  readonly parts: Parts<TtsParts>;
}

export interface Speech extends Omit<Pump, "state"> {
  _overlaySpeech: OverlaySpeech;
  /** Drops the queued lines of a lesson. */
  supersedeNarration: Narration["supersede"];
  _speakNarrateLine: Narration["_speakNarrateLine"];
  /** Stops all speech at once, including a lesson. */
  hush(): void;
  /** The status band. A feature that takes it over clears `isVoice`. */
  readonly band: Band;
}

export interface TtsParts {
  /** Knows which talk keys are held. */
  speechHold?: NonNullable<ReturnType<NonNullable<PumpDeps["hold"]>>>;
  releaseThinkingHold: () => void;
}
