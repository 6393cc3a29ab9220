/**
 * NAME     speech-engine: turns both sides of a meeting into labelled turns of text
 * PURPOSE  Chooses the tier at each start, and owns the capture that is running.
 * SCOPE    SpeechEngine. The Notetaker builds one and starts it for each recording.
 * NOTES    Turns arrive in the order in which their texts return; sort them by `startedAt`.
 */
import type { Embedder } from "#main/audio/embedding.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { MERGE_IDLE_MS, MERGE_MAX_MS } from "../gates/utterance-merge.ts";
import { Capture } from "./capture.ts";
import { createHostedTier, HOSTED_BACKOFF_MS, type HostedSeam } from "./hosted-tier.ts";
import type {
  Channel,
  EngineMode,
  EngineSettings,
  MeetingTurn,
  Tier,
  TierHost,
  Utterance,
} from "./types.ts";

const FINISH_TIMEOUT_MS = 30_000;

/** What a development run adds: decoding, neural voices and training samples on this computer. See local-tier.ts. */
export interface MeetingDevice {
  /** Returns null, having said why, when the decoder is not ready. */
  selectTier(request: {
    settings: EngineSettings;
    bias: string;
    host: TierHost;
    isIdle: () => boolean;
  }): Tier | null;
  readonly embedder: Embedder | null;
  preloadEmbedder(settings: EngineSettings, onStatus: (message: string) => void): Promise<void>;
  collect(settings: EngineSettings, turn: MeetingTurn, pcm: Buffer): void;
}

export interface SpeechEngineOptions {
  clock: Clock;
  /** Absent in a packaged build, which transcribes through the gateway or not at all. */
  device?: MeetingDevice;
  onTurn?: (turn: MeetingTurn) => void;
  /** Provisional text while the channel still speaks. An empty text clears it. */
  onInterim?: (channel: Channel, text: string) => void;
  onSpeech?: (channel: Channel, speaking: boolean) => void;
  /** A sentence for the user. */
  onStatus?: (message: string) => void;
  /** Nothing more is transcribed until the next start. Called after the sentence that says why. */
  onDisabled?: () => void;
  hostedBackoffMs?: readonly number[];
  /** The longest piece that the hosted tier joins utterances into. Without it each is sent alone. */
  mergeUtterancesMs?: number;
  mergeIdleMs?: () => number;
}

export class SpeechEngine {
  /** The user's key terms for the running capture. */
  keyterms: readonly string[] = [];
  readonly #options: SpeechEngineOptions;
  #capture: Capture | null = null;

  constructor(options: SpeechEngineOptions) {
    this.#options = options;
  }

  get mode(): EngineMode {
    return this.#capture?.mode ?? "idle";
  }

  /** `bias` is a vocabulary prompt for the on-device decoder. Returns the tier that started. */
  start(
    settings: EngineSettings,
    bias = "",
    keyterms: readonly string[] = [],
    { hosted }: { hosted?: HostedSeam | null } = {},
  ): EngineMode {
    this.stop();
    this.keyterms = keyterms;
    const { clock, device, onTurn, onInterim, onSpeech, onDisabled } = this.#options;
    const {
      hostedBackoffMs = [],
      mergeUtterancesMs = 0,
      mergeIdleMs = () => MERGE_IDLE_MS,
    } = this.#options;
    const embedder = device?.embedder ?? null;
    if (!embedder) void this.preloadEmbedder(settings);

    let capture: Capture | undefined;
    const host: TierHost = {
      say: (message) => this.#say(message),
      disable: (message) => {
        if (!capture?.disable()) return;
        this.#say(message);
        attempt(() => onDisabled?.());
      },
      interim: (channel, text) => attempt(() => onInterim?.(channel, text)),
    };
    const tier = hosted
      ? createHostedTier(
          hosted,
          host,
          hostedBackoffMs.length > 0 ? hostedBackoffMs : HOSTED_BACKOFF_MS,
        )
      : device?.selectTier({ settings, bias, host, isIdle: () => this.mode === "idle" });
    if (tier === undefined) this.#say("Sign in to take notes.");
    if (!tier) return "idle";

    capture = new Capture({
      tier,
      settings,
      clock,
      embedder,
      merge: { maxMs: hosted ? Math.min(mergeUtterancesMs, MERGE_MAX_MS) : 0, idleMs: mergeIdleMs },
      onTurn(turn, pcm) {
        attempt(() => device?.collect(settings, turn, pcm));
        onTurn?.(turn);
      },
      onInterim: (channel, text) => host.interim(channel, text),
      onSpeech: (channel, speaking) => attempt(() => onSpeech?.(channel, speaking)),
    });
    this.#capture = capture;
    return tier.mode;
  }

  /** Takes one frame of 16 kHz mono PCM. The caller keeps its buffer. */
  push(channel: Channel, frame: Uint8Array): void {
    this.#capture?.push(channel, frame);
  }

  /** Returns when the channel's utterances were said that wait for their text. In an outage, they can be many. */
  waiting(channel: Channel): readonly Pick<Utterance, "startedAt" | "endedAt">[] {
    return this.#capture?.waiting(channel) ?? [];
  }

  /** Transcribes nothing more, and says nothing about it. What is on its way still arrives. */
  disable(): void {
    this.#capture?.disable();
  }

  /** Applies an edit of the registered names to the running capture. */
  setSpeakerNames(names: readonly string[]): void {
    this.#capture?.speakers.setSpeakerNames(names);
  }

  /** Ends the capture once its last words are transcribed, or after `timeoutMs`. */
  async finish({ timeoutMs = FINISH_TIMEOUT_MS } = {}): Promise<void> {
    const capture = this.#capture;
    const isWhole = capture?.mode !== "hosted" || (await capture.drain(timeoutMs));
    if (!isWhole) this.#say("Ottervale couldn’t be reached, so your notes miss the last words.");
    if (capture === this.#capture) this.stop();
  }

  /** Ends the capture at once and wipes its audio. */
  stop(): void {
    const capture = this.#capture;
    this.#capture = null;
    capture?.stop();
  }

  /** A model that loads during a capture serves the next one. */
  async preloadEmbedder(settings: EngineSettings): Promise<void> {
    await this.#options.device?.preloadEmbedder(settings, (message) => this.#say(message));
  }

  #say(message: string): void {
    attempt(() => this.#options.onStatus?.(message));
  }
}
