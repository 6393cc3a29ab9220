/**
 * NAME     stt-route: chooses the speech engine of a lane
 * PURPOSE  The live stream hears only English, so it is used only for a user who is known to speak it.
 * SCOPE    routeStt
 * NOTES    A packaged build gets a hosted engine or none.
 */
import type { LanguageSnapshot } from "../language-memory.ts";

const STT_ENGINES = ["hosted-batch", "hosted-stream", "direct-stream", "on-device"] as const;
export type SttEngine = (typeof STT_ENGINES)[number];
export type SttLane = "talk" | "conversation" | "dictation" | "meeting";

/** After this many holds on the stream, one goes through batch so that the language is detected again. */
const VERIFY_AFTER_HOLDS = 4;

export interface SttRouteFacts {
  lane: SttLane;
  packaged: boolean;
  signedIn: boolean;
  /** The language pinned in Settings. */
  pin: string | null;
  mem: LanguageSnapshot;
  /** The system's preferred language. */
  prior: string | null;
  /** The gateway transcribes talk turns. */
  talkBatch: boolean;
  devCartesiaKey: boolean;
  envOverride?: string | null | undefined;
}

export interface SttRoute {
  /** "unavailable": nothing can transcribe until the user signs in. */
  engine: SttEngine | "unavailable";
}

export function routeStt(facts: SttRouteFacts): SttRoute {
  const canStream = facts.lane === "talk" || facts.lane === "conversation";
  const forDevelopment = facts.packaged ? null : developmentEngine(facts, canStream);
  if (forDevelopment) return { engine: forDevelopment };
  if (!facts.signedIn) return { engine: "unavailable" };
  const streams = canStream && (!facts.talkBatch || expectsEnglish(facts));
  return { engine: streams ? "hosted-stream" : "hosted-batch" };
}

function developmentEngine(facts: SttRouteFacts, canStream: boolean): SttEngine | null {
  const { signedIn, devCartesiaKey, pin, mem } = facts;
  const usable: Record<SttEngine, boolean> = {
    "hosted-batch": signedIn,
    "hosted-stream": signedIn && canStream,
    "direct-stream": devCartesiaKey && canStream,
    "on-device": true,
  };
  const named = STT_ENGINES.find((engine) => engine === facts.envOverride);
  if (named && usable[named]) return named;
  if (signedIn) return null;
  const isEnglish = (pin ?? mem.language ?? "en") === "en";
  return usable["direct-stream"] && isEnglish ? "direct-stream" : "on-device";
}

function expectsEnglish({ lane, pin, mem, prior }: SttRouteFacts): boolean {
  if (pin) return pin === "en";
  // A user whose system is in another language may switch to it in any sentence.
  if (!mem.confident || mem.language !== "en" || (prior ?? "en") !== "en") return false;
  // After a sentence in Hindi, the next one is probably in Hindi too.
  if (mem.latest !== "en") return false;
  return lane !== "talk" || mem.sinceVerify < VERIFY_AFTER_HOLDS;
}
