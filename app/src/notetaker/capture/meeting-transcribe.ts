/**
 * NAME     meeting-transcribe: transcribes one piece of a recording through the gateway
 * PURPOSE  Every piece is metered on the meeting's session, and waits for it to open.
 * SCOPE    createMeetingTranscribe, for the meeting's speech engine.
 */
import type { LaneSessions } from "#main/services/gateway/lane-sessions.ts";
import { RECORDING } from "#main/services/gateway/vocabulary.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { errorCode } from "#main/shared/errors.ts";
import { type BatchLanes, transcribePcm } from "#main/speech/backends/gateway-batch.ts";
import type { HostedSeam } from "#main/speech/engine/hosted-tier.ts";
import type { SpokenLanguage } from "#main/speech/language-memory.ts";

const SESSION_WAIT_MS = 10_000;

interface Deps {
  clock: Clock;
  /** Null when signed out. */
  lanes: () => BatchLanes | null;
  meeting: Pick<LaneSessions["meeting"], "ensure" | "wanted" | "forget">;
  /** The language that the user pinned. */
  language: () => string | null;
  languagePrior: () => string | null;
  terms: () => readonly string[];
  spokenLanguage: Pick<SpokenLanguage, "observe">;
}

/** The engine tries the piece again after this. */
const pending = () =>
  Object.assign(new Error("The recording session is not open yet."), {
    status: 503,
    code: "session_pending",
  });
/** The engine gives the recording up after this. */
const refused = () =>
  Object.assign(new Error("The recording session could not be opened."), {
    status: 400,
    code: "session_required",
  });

export function createMeetingTranscribe(deps: Deps): HostedSeam["transcribe"] {
  const { clock, meeting } = deps;
  return async function _meetingTranscribe(pcm, { channel, signal }) {
    const lanes = deps.lanes();
    const sessionId = lanes && (await withTimeout(clock, SESSION_WAIT_MS, meeting.ensure()));
    if (lanes && !sessionId) throw meeting.wanted() ? pending() : refused();
    const heard = await transcribePcm({
      clock,
      lanes,
      pcm,
      signal,
      sessionId,
      lane: RECORDING,
      language: deps.language(),
      languagePrior: deps.languagePrior(),
      terms: deps.terms(),
      segments: true, // several people can speak in one piece, and the loudspeakers into the microphone
    }).catch((error: unknown) => {
      if (errorCode(error) !== "session_required" || !meeting.wanted()) throw error;
      // The gateway ends a session that missed its heartbeats, for example while the network was down.
      meeting.forget(sessionId);
      throw pending();
    });
    if (channel === "you") {
      const { language, languageSource: source, durationS } = heard;
      deps.spokenLanguage.observe({ language, source, durationMs: (durationS ?? 0) * 1000 });
    }
    return heard;
  };
}
