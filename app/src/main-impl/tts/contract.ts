/**
 * NAME     contract: text-to-speech
 * PURPOSE  Every feature speaks through one pump, so one utterance plays at a time.
 * SCOPE    Types only; the `tts` feature. Whether a reply would be audible is `core.status.ttsWillSpeak()`.
 */
import type { TtsRefusalGate } from "#main/tts/gates/tts-failure.ts";
import type { Narration } from "#main/tts/playback/narration.ts";
import type { WarmingPrefetcher } from "#main/tts/playback/prefetch.ts";
import type { Pump, PumpDeps } from "#main/tts/playback/pump.ts";
import type { Band, OverlaySpeech, SpeechPhase } from "#main/tts/playback/relay.ts";
import type { SinkDoor } from "#main/tts/playback/sink-door.ts";
import type { SpeakFields } from "#main/tts/playback/speak-fields.ts";
import type { Subscribe } from "../core/events.ts";
import type { Parts } from "../core/parts.ts";

export interface Tts {
  readonly speech: Speech;
  /** For code that renders audio outside the pump. */
  readonly voices: SpeakFields & Pick<PumpDeps, "settings" | "languageOf">;
  /** Renders lines before their turn comes. */
  readonly prefetch: WarmingPrefetcher;
  /** The player. Everything that Moxel says goes through `speech`. */
  readonly sink: Pick<SinkDoor, "speaker" | "liveGen">;
  /** Pass it a refusal that was reported elsewhere, so that speech does not report it again. */
  readonly refusals: TtsRefusalGate;
  /** The status band should show this phase. */
  readonly onBandChanged: Subscribe<Parameters<Band["set"]>>;
  /** A line is about to be heard. Gives its words. */
  readonly onLine: Subscribe<[text: string]>;
  /** A line has started or ended, also within a lesson. */
  readonly onSpeech: Subscribe<[channel: SpeechPhase]>;
  readonly parts: Parts<TtsParts>;
}

export interface Speech
  extends Pump, Pick<Narration, "isNarrating" | "sayClosingLine" | "skipLines"> {
  overlaySpeech: OverlaySpeech;
  /** Drops the queued lines of a lesson. */
  supersedeNarration: Narration["supersede"];
  /** Says nothing more of the current answer. Returns whether anything was being said. */
  silenceAnswer(): boolean;
  /** Stops all speech at once, including a lesson. */
  hush(): void;
  /** Resolves true if a line would go unspoken because the speakers are muted. */
  readonly readOutputSilent: () => Promise<boolean>;
  /** Call when an answer is on its way. Reads the volume and wakes the output, so its first line need not. */
  readonly warmUp: () => void;
  /** The status band. A feature that takes it over clears `isVoice`. */
  readonly band: Band;
}

export interface TtsParts {
  releaseThinkingHold: () => void;
  /** The language that the user has been speaking. */
  settledLanguage: () => string | null;
}
