/**
 * NAME     stt-contract: the facts that every lane of speech input shares
 * PURPOSE  The hold, dictation, the conversation and meetings ask here which recogniser to use, and with what.
 * SCOPE    Types only; the `stt` feature, implemented by `stt-facts.ts`. `settings` defaults to the live ones.
 */
import type { MeteredLanes } from "#main/services/gateway/lanes.ts";
import type { Settings } from "#main/services/settings/types.ts";
import type { SttEngine, SttLane, SttRoute } from "#main/speech/gates/stt-route.ts";
import type { SpokenLanguage } from "#main/speech/language-memory.ts";
import type { SttSession } from "#main/speech/stt-session.ts";
import type { TalkStt } from "#main/speech/talk-stt/index.ts";
import type { TalkSupport } from "#main/speech/talk-support.ts";
import type { Parts } from "../core/parts.ts";

export interface Stt {
  readonly spokenLanguage: SpokenLanguage;
  readonly talkSupport: TalkSupport;
  readonly sttRoute: (lane: SttLane, settings?: Settings) => SttRoute;
  /** Null when signed out. Call it at every use. */
  readonly sttLanes: () => MeteredLanes | null;
  readonly sttSignedIn: () => boolean;
  /** Reads the `sttLanguage` setting. Returns null for "auto". */
  readonly sttPin: (language?: string) => string | null;
  /** The language that the user has been speaking, else the system's. */
  readonly languagePrior: () => string | null;
  /** Always null in a packaged build. */
  readonly devCartesiaKey: (settings?: Settings) => string | null;
  /** Spelling hints for batch transcription and for the live stream. */
  readonly batchTerms: (settings?: Settings) => string[];
  readonly streamKeyterms: (settings?: Settings) => string[];
  readonly dictationSessionId: () => Promise<string | null>;
  /** The engine for the next hold; null if nothing can transcribe until the user signs in. */
  readonly talkEngine: () => SttEngine | null;
  readonly openHoldStt: (engine: SttEngine, turnId: string) => TalkStt;
  readonly parts: Parts<SttParts>;
}

export interface SttParts {
  /** The terms that dictation has learned from the user's corrections. */
  learnedTerms: () => readonly string[];
  /** Whether `openDevice` has a decoder to open. */
  deviceReady: () => boolean;
  /** Opens a session of the on-device decoder, in a development run. */
  openDevice?: () => Promise<SttSession | null>;
}
