/**
 * NAME     lanes: the gateway's metered routes other than model streams
 * PURPOSE  One client for sessions, agent runs, voice tokens and batch transcription.
 * SCOPE    createMeteredLanes over the signed-in client, onComputerLanePaused, encodeTerms.
 * NOTES    Refusals pass through as `GatewayError`. Nothing is retried here.
 */
import { randomUUID } from "node:crypto";
import { attempt } from "#main/shared/errors.ts";
import { isRecord, recordOf, type UnknownRecord } from "#main/shared/values.ts";
import type { GatewayClient } from "./client.ts";
import { GatewayError, unreachable } from "./errors.ts";
import { RECORDING, RECORDING_STT } from "./vocabulary.ts";
import type { RunRequest, SessionRequest, VoiceTokenRequest } from "./wire.ts";

/** The metered feature of each kind of transcription. */
export const STT_KIND_FEATURE = {
  talk: "talk-stt",
  dictation: "dictation-stt",
  [RECORDING]: RECORDING_STT,
} as const;
export type SttKind = keyof typeof STT_KIND_FEATURE;

const MAX_TERMS = 100;
const MAX_TERM_LEN = 48;
const MAX_TERMS_BYTES = 2048;
/** Enough for one upstream attempt plus the gateway's margin. */
const MIN_DEADLINE_MS = 2500;
const MAX_DEADLINE_MS = 120_000;

export type SessionKind = "meeting" | "dictation";
export type RunKind = "run" | "plan_only" | "computer";
export type RunOutcome = "succeeded" | "rejected" | "failed" | "aborted";
/** How the user approved. */
export type Via = "click" | "voice";

/** `code`: a numbered refusal (`refusalFor` turns it into one), "expired" or "closed". */
export interface Beat {
  continue: boolean;
  code?: string;
}

export interface MintedToken {
  token: string;
  tokenId: string;
  /** Seconds. */
  expiresIn: number;
  /** The speech vendor that the socket connects to. */
  upstream?: string;
  model?: string;
  url?: string;
  input?: unknown;
  features?: unknown;
}

export interface Transcription {
  text: string;
  language: string | null;
  languageSource: string | null;
  durationS: number | null;
  /** The longest chunk that the gateway takes. */
  maxChunkS: number | null;
  /** Present only if requested. */
  segments?: TranscribedSegment[];
}
export interface TranscribedSegment {
  start_s: number;
  end_s: number;
  text: string;
}

export interface TranscribeOptions {
  wav: Uint8Array<ArrayBuffer>;
  kind: SttKind;
  sessionId?: string | null;
  turnId?: string | null;
  /** The language that the user chose explicitly. */
  language?: string | null;
  /** A hint for a recogniser that cannot detect the language. */
  languagePrior?: string | null;
  /** Spelling hints. */
  terms?: readonly unknown[];
  /** How long the caller will wait. */
  deadlineMs?: number;
  segments?: boolean;
  signal?: AbortSignal;
}

export type MeteredLanes = ReturnType<typeof createMeteredLanes>;

export function createMeteredLanes(gateway: GatewayClient) {
  const session = (body: SessionRequest) => gateway.post("/v1/sessions", body);
  const run = (body: RunRequest) => gateway.post("/v1/agent/runs", body);
  const token = (body: VoiceTokenRequest) => gateway.post("/v1/voice-token", body);

  return {
    sessions: {
      async open(kind: SessionKind, sessionId: string = randomUUID()) {
        await session({ op: "open", kind, session_id: sessionId });
        return { sessionId };
      },
      beat: async (sessionId: string): Promise<Beat> =>
        readBeat(await session({ op: "beat", session_id: sessionId })),
      close: (sessionId: string) => session({ op: "close", session_id: sessionId }),
    },

    runs: {
      /** Returns the run's id with the gateway's other fields, including `budget`. */
      async open(
        options: { runId?: string; kind?: RunKind; onboarding?: boolean } = {},
      ): Promise<UnknownRecord & { runId: string }> {
        const { runId = randomUUID(), kind = "run", onboarding } = options;
        try {
          const answer = await run({
            op: "open",
            run_id: runId,
            kind,
            onboarding: onboarding === true,
          });
          return { ...(isRecord(answer) ? answer : {}), runId };
        } catch (error) {
          const isPaused =
            error instanceof GatewayError &&
            error.status === 503 &&
            error.code === "feature_unavailable";
          if (kind === "computer" && isPaused) noteComputerLanePaused();
          throw error;
        }
      },
      start: (runId: string) => run({ op: "start", run_id: runId }),
      extend: (runId: string, via: Via) => run({ op: "extend", run_id: runId, via }),
      settle: (runId: string, outcome: RunOutcome, steps = 0) =>
        run({ op: "settle", run_id: runId, outcome, steps }),
    },

    voice: {
      async mint(options: {
        purpose: "talk" | "dictation" | "meeting";
        turnId?: string | null;
        sessionId?: string | null;
        language?: string | null;
      }): Promise<MintedToken> {
        const { purpose, turnId = null, sessionId = null, language } = options;
        return readToken(
          await token({
            op: "mint",
            purpose,
            turn_id: turnId,
            session_id: sessionId,
            ...(language && { language }),
          }),
        );
      },
      heartbeat: async (heard: {
        tokenId: string;
        turnId?: string | null;
        sttSeconds: number;
      }): Promise<Beat> =>
        readBeat(
          await token({
            op: "heartbeat",
            token_id: heard.tokenId,
            turn_id: heard.turnId ?? null,
            stt_seconds: wholeSeconds(heard.sttSeconds),
          }),
        ),
      release: ({ tokenId, sttSeconds }: { tokenId: string; sttSeconds: number }) =>
        token({ op: "release", token_id: tokenId, stt_seconds: wholeSeconds(sttSeconds) }),
      /** Returns an unused token to the gateway, which accepts this only shortly after minting. */
      async abort({
        tokenId,
      }: {
        tokenId: string;
      }): Promise<{ aborted: boolean; reason?: string }> {
        const answer = recordOf(await token({ op: "abort", token_id: tokenId }));
        const reason = answer["reason"];
        return {
          aborted: answer["aborted"] === true,
          ...(typeof reason === "string" && { reason }),
        };
      },
    },

    transcribe: (options: TranscribeOptions) => transcribe(gateway, options),

    /** Sends an empty request to learn whether the gateway transcribes talk turns. Returns null if inconclusive. */
    async probeTalkTranscribe({ signal }: { signal?: AbortSignal } = {}): Promise<boolean | null> {
      const turnId = randomUUID();
      try {
        await gateway.send("/v1/transcribe", {
          raw: true,
          body: new Uint8Array(),
          contentType: "audio/wav",
          query: ({ requestId }) => ({
            request_id: requestId,
            feature: STT_KIND_FEATURE.talk,
            turn_id: turnId,
          }),
          signal,
        });
        return true;
      } catch (error) {
        return error instanceof GatewayError ? readProbe(error) : null;
      }
    },
  };
}

async function transcribe(
  gateway: GatewayClient,
  options: TranscribeOptions,
): Promise<Transcription> {
  const { wav, kind, sessionId, turnId, language, languagePrior, signal } = options;
  if (!Object.hasOwn(STT_KIND_FEATURE, kind)) {
    throw new TypeError(`transcribe: unknown kind "${String(kind)}"`);
  }
  const answer = await gateway.send("/v1/transcribe", {
    raw: true,
    body: wav,
    contentType: "audio/wav",
    headers: {
      "x-ottervale-stt-terms": encodeTerms(options.terms) || null,
      "x-ottervale-deadline-ms": deadlineOf(options.deadlineMs),
    },
    query: ({ requestId }) => ({
      request_id: requestId,
      feature: STT_KIND_FEATURE[kind],
      turn_id: kind === "talk" ? turnId : null,
      session_id: kind === "talk" ? null : sessionId,
      language,
      language_prior: language ? null : languagePrior,
      segments: options.segments ? "1" : null,
    }),
    signal,
  });
  const body: unknown = await answer.json().catch((error: unknown) => {
    if (error instanceof SyntaxError || signal?.aborted) return null;
    // The connection was lost in the middle of the body. Callers keep the speech and send it again.
    throw unreachable({ cause: error, stage: "unknown" });
  });
  signal?.throwIfAborted();
  const { text, language: heard, language_source: source, duration_s, segments } = recordOf(body);
  if (typeof text !== "string") {
    throw new GatewayError(
      answer.status,
      "bad_response",
      "The transcription came back empty-handed.",
    );
  }
  const maxChunkS = Number(answer.headers.get("x-stt-max-chunk-s") ?? 0);
  return {
    text,
    language: typeof heard === "string" && heard ? heard : null,
    languageSource: typeof source === "string" ? source : null,
    durationS: typeof duration_s === "number" && Number.isFinite(duration_s) ? duration_s : null,
    maxChunkS: maxChunkS > 0 && Number.isFinite(maxChunkS) ? maxChunkS : null,
    ...(options.segments && { segments: readSegments(segments) }),
  };
}

/**
 * Encodes terms for a header, because URLs end up in logs. Drops terms that the gateway would refuse; may return "".
 */
export function encodeTerms(terms: unknown): string {
  const taken: string[] = [];
  for (const entry of Array.isArray(terms) ? terms : []) {
    const term = String(entry ?? "")
      .replace(/[\u0000-\u001f\u007f]/g, " ") // oxlint-disable-line no-control-regex -- they are what is looked for
      .replace(/\s+/g, " ")
      .trim();
    if (!term || term.length > MAX_TERM_LEN || taken.includes(term)) continue;
    if (Buffer.byteLength(JSON.stringify([...taken, term])) > MAX_TERMS_BYTES) break;
    taken.push(term);
    if (taken.length === MAX_TERMS) break;
  }
  return taken.length > 0 ? Buffer.from(JSON.stringify(taken)).toString("base64url") : "";
}

// ---- the pause of the screen-control lane ---------------------------------------------------------------------------

const pauseListeners = new Set<() => void>();

/** Subscribes to refusals to open a "computer" run because the lane is off. Returns a function that unsubscribes. */
export function onComputerLanePaused(listener: () => void): () => void {
  if (typeof listener !== "function") {
    throw new TypeError("onComputerLanePaused: listener must be a function");
  }
  pauseListeners.add(listener);
  return () => void pauseListeners.delete(listener);
}

function noteComputerLanePaused(): void {
  for (const listener of new Set(pauseListeners)) attempt(listener);
}

// ---- reading answers ------------------------------------------------------------------------------------------------

/** Only an explicit `continue: false` ends the session. */
function readBeat(answer: unknown): Beat {
  const { continue: goesOn, code } = recordOf(answer);
  return { continue: goesOn !== false, ...(typeof code === "string" && { code }) };
}

function readToken(answer: unknown): MintedToken {
  const reply = recordOf(answer);
  const { token, token_id: tokenId, expires_in: expiresIn, input, features } = reply;
  const minted: MintedToken = {
    token: typeof token === "string" ? token : "",
    tokenId: typeof tokenId === "string" ? tokenId : "",
    expiresIn: typeof expiresIn === "number" ? expiresIn : 0,
  };
  for (const name of ["upstream", "model", "url"] as const) {
    const value = reply[name];
    if (typeof value === "string") minted[name] = value;
  }
  if (input !== undefined && input !== null) minted.input = input;
  if (features !== undefined && features !== null) minted.features = features;
  return minted;
}

function readSegments(list: unknown): TranscribedSegment[] {
  return (Array.isArray(list) ? list : []).flatMap((item: unknown) => {
    const { start_s, end_s, text } = recordOf(item);
    const isWhole = typeof text === "string" && Number.isFinite(start_s) && Number.isFinite(end_s);
    if (!isWhole || Number(end_s) < Number(start_s)) return [];
    return [{ start_s: Number(start_s), end_s: Number(end_s), text }];
  });
}

/** A refusal of the empty audio itself shows that the request passed sign-in and limits and reached the lane. */
function readProbe({ status, code }: GatewayError): boolean | null {
  // A gateway that predates talk transcription.
  if (status === 400 && (code === "session_required" || code === "feature_required")) return false;
  const saysNothing = [401, 403, 408, 426, 429].includes(status);
  return status >= 400 && status < 500 && !saysNothing ? true : null;
}

function deadlineOf(ms: number | undefined): number | null {
  if (typeof ms !== "number" || !Number.isFinite(ms) || ms <= 0) return null;
  return Math.min(Math.max(Math.round(ms), MIN_DEADLINE_MS), MAX_DEADLINE_MS);
}

function wholeSeconds(seconds: number): number {
  return Math.max(0, Math.round(seconds) || 0);
}
