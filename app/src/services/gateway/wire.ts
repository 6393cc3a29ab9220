/**
 * NAME     wire: the wire format between the app and the gateway
 * PURPOSE  Both ends are built from these types, so their field names cannot drift apart.
 * SCOPE    Used by the app's providers, metered lanes and account session, and by `dev/gateway`.
 * NOTES    Responses are still outside input and must be validated field by field.
 */

/** Routes and limits that both ends must agree on. */
export const CHAT_ROUTE = "/v1/chat";
export const DECISION_ROUTE = "/v1/decide";
export const SCREEN_CONTROL_ROUTE = "/v1/agent/step";
export const SPEECH_ROUTE = "/v1/tts";
/** Version of the named prompts' data. A newer gateway refuses older versions. */
export const PROMPT_CONTRACT = 3;

/** The prompts that the gateway writes from data. */
export type PromptId =
  | "agent.plan"
  | "answer.ask"
  | "answer.brief"
  | "answer.cue"
  | "answer.moxel"
  | "dictation.cleanup"
  | "dictation.edit-selection"
  | "dictation.intent"
  | "dictation.rewrite"
  | "notetaker.captions"
  | "notetaker.commitments"
  | "notetaker.digest"
  | "notetaker.meeting-qa"
  | "notetaker.notes"
  | "notetaker.roster"
  | "talk.companion"
  | "talk.conversation"
  | "talk.do-or-ask"
  | "talk.locate"
  | "talk.plan"
  | "talk.turn"
  | "talk.typed-plan";

/** The body of a refusal. The headers `retry-after` and `x-request-id` are fallbacks for their fields. */
export interface ErrorEnvelope {
  error?: string;
  message?: string;
  /** Seconds. */
  retry_after?: number;
  bucket?: string;
  resets_at?: string;
  request_id?: string;
  run_id?: string;
  extend_by?: number;
  /** "x.y.z", with a 426. */
  min_client?: string;
  problems?: string[];
  cap?: "cost";
  reason?: string;
}

// ---- POST /v1/chat: one streamed answer -------------------------------------------------------------------------

export interface WireMessage {
  role: "user" | "assistant";
  content: string;
}

interface ChatCommon {
  /** Fresh for every attempt. */
  request_id: string;
  /** The metered lane. */
  feature: string;
  max_tokens: number;
  effort?: "low" | "medium" | "high";
  web_search?: true;
  /** One data URL. */
  image?: string;
  turn_id?: string;
  run_id?: string;
  session_id?: string;
}

/** The gateway builds the prompt text from the data. */
export interface NamedPromptRequest extends ChatCommon {
  contract: typeof PROMPT_CONTRACT;
  prompt: string;
  input: Record<string, unknown>;
  history?: WireMessage[];
}

/** The caller supplies the prompt text. */
export interface OwnTextRequest extends ChatCommon {
  messages: WireMessage[];
  system?: string;
  /** UTF-16 units of `system` that stay the same from call to call. */
  system_stable_chars?: number;
}

export type ChatRequest = NamedPromptRequest | OwnTextRequest;

/**
 * The response is a stream of lines, one record per line after `data: `. Blank lines and lines starting with ":" are
 * keep-alives. The header `x-fair-use` gives the account's state.
 */
export type ChatFrame = ChatToken | ChatDone | ChatFailure;

export interface ChatToken {
  type: "token";
  text: string;
}

/** The last record of the stream. */
export interface ChatDone {
  type: "done";
  usage: ChatUsage;
  /** "max_tokens": the answer was cut at its token limit. "refusal": the model declined, and `refusal` says more. */
  stop: "end" | "max_tokens" | "refusal";
  refusal?: { category: string | null };
}

export interface ChatUsage {
  input_tokens: number;
  output_tokens: number;
  cache_read_tokens: number;
  cache_write_tokens: number;
  /** The web lookups that the answer ran, in their order; absent when it ran none. */
  searches?: WebLookup[];
}

export type WebLookup = { tool: "web_search"; query: string } | { tool: "web_fetch"; url: string };

/** A failure after the stream opened. */
export interface ChatFailure {
  type: "error";
  status: number;
  error: string;
  message: string;
  retry_after?: number;
}

export type FairUse = "ok" | "reduced" | "paused_today" | "paused_month";

// ---- POST /v1/decide: bounded questions about a short state -----------------------------------------------------

export const DECISION_MAX_QUESTIONS = 8;
export const DECISION_MIN_CHOICES = 2;
/** One option for each listed element of a crowded screen, and "none". */
export const DECISION_MAX_CHOICES = 256;
export const DECISION_MAX_SCORE_LEVELS = 10;
/** UTF-8 bytes of the state's JSON. */
export const DECISION_MAX_STATE_BYTES = 32_768;

export interface DecisionRequest {
  request_id: string;
  turn_id?: string;
  run_id?: string;
  state: string | Record<string, unknown>;
  questions: Record<string, DecisionQuestion>;
}

export type DecisionQuestion =
  /** Maps each option's key to its criterion. */
  | { type: "choice"; instructions: string; criteria: Record<string, string> }
  /** The levels, lowest first. */
  | { type: "score"; instructions: string; criteria: string[] }
  /** Yes or no. */
  | { type: "noul"; instructions: string };

export interface DecisionReply {
  model: string;
  answers: Record<string, DecisionAnswer>;
  usage: { input_tokens: number; output_tokens: number };
}

/** Confidences and probabilities run from 0 to 1. */
export type DecisionAnswer =
  | { type: "choice"; choice: string; confidence: number }
  /** `level` is an index into the question's criteria. */
  | { type: "score"; level: number; confidence: number }
  /** `probability` is that of yes. */
  | { type: "noul"; probability: number };

// ---- POST /v1/agent/step: one step of screen control, answered whole --------------------------------------------

export interface ScreenControlRequest {
  request_id: string;
  run_id: string;
  contract: typeof PROMPT_CONTRACT;
  /** The named prompt from which the gateway builds the run's system text. */
  prompt: "cu.step";
  input: Record<string, unknown>;
  messages: ScreenControlMessage[];
  /** The enabled screen-control tools. */
  members: string[];
  max_tokens: number;
  effort?: string;
  display?: "updates" | "omitted";
  mismatch?: "drop_block" | "error";
  context?: "clear";
  platform?: "darwin" | "win32";
}

export interface ScreenControlMessage {
  role: "user" | "assistant" | "system";
  content: string | ScreenControlPart[];
  output_config?: { effort: string };
}

export type ScreenControlPart =
  /** One of the app's fixed texts, identified by `input`. The gateway reproduces it exactly. */
  | { type: "prompt"; id: "cu.text"; input: { said: unknown } }
  | { type: "text"; text: string }
  | { type: "image"; source: { type: "base64"; media_type: string; data: string } }
  | { type: "tool_use"; id: string; name: string; input: Record<string, unknown> }
  | {
      type: "tool_result";
      tool_use_id: string;
      content: string | ScreenControlPart[];
      is_error?: boolean;
    }
  | { type: "thinking"; thinking: string; signature: string }
  | { type: "redacted_thinking"; data: string };

export interface ScreenControlReply {
  /** The model's turn, to be sent back unchanged. */
  content: ScreenControlPart[];
  stop: "tool_use" | "end" | "max_tokens" | "refusal";
  refusal?: { category: string | null };
  usage: ChatUsage;
}

// ---- speech -----------------------------------------------------------------------------------------------------

/** The response is MP3 bytes with the header `x-tts-voice-rev`. */
export interface SpeechRequest {
  request_id: string;
  text: string;
  feature: "talk-tts" | "greeting-tts";
  turn_id?: string;
  language?: string;
}

/** The response to a WAV posted to `/v1/transcribe`. The header `x-stt-max-chunk-s` gives the maximum length. */
export interface TranscriptionReply {
  text: string;
  language: string | null;
  language_source: "hint" | "detected" | "prior" | null;
  duration_s: number;
  /** Only when the request asked for them. */
  segments?: { start_s: number; end_s: number; text: string }[];
}

export type VoiceTokenRequest =
  | {
      op: "mint";
      purpose: "talk" | "dictation" | "meeting";
      turn_id: string | null;
      session_id: string | null;
      language?: string;
    }
  | { op: "heartbeat"; token_id: string; turn_id: string | null; stt_seconds: number }
  | { op: "release"; token_id: string; stt_seconds: number }
  | { op: "abort"; token_id: string };

export interface VoiceTokenReply {
  token: string;
  token_id: string;
  /** Seconds. */
  expires_in: number;
  upstream?: string;
  model?: string;
  url?: string;
  input?: unknown;
  features?: unknown;
}

// ---- metered sessions and agent runs ----------------------------------------------------------------------------

export type SessionRequest =
  | { op: "open"; kind: "meeting" | "dictation"; session_id: string }
  | { op: "beat" | "close"; session_id: string };

/** `code` is a numbered refusal, "expired" or "closed". */
export type BeatReply = { continue: true } | { continue: false; code: string };

export type RunRequest =
  | { op: "open"; run_id: string; kind: "run" | "plan_only" | "computer"; onboarding: boolean }
  | { op: "start"; run_id: string }
  | { op: "extend"; run_id: string; via: "click" | "voice" }
  | {
      op: "settle";
      run_id: string;
      outcome: "succeeded" | "rejected" | "failed" | "aborted";
      steps: number;
    };

/** Budgets count agent messages. */
export interface RunReply {
  budget: number;
}

/** One credit in micro-dollars. */
export const CREDIT_MICRO = 10_000;

// ---- the account ------------------------------------------------------------------------------------------------

/** Followed by 43 characters from A-Z, a-z, 0-9, "-" and "_". */
export const REFRESH_TOKEN_PREFIX = "otr_";

export interface TokenReply {
  access_token: string;
  /** Seconds. */
  expires_in: number;
  /** Replaces the previous refresh token, which is now invalid. */
  refresh_token: string;
  email?: string;
}

export interface ExchangeRequest {
  code: string;
  code_verifier: string;
  port: number;
}

export interface EmailVerifyRequest {
  email: string;
  otp: string;
  challenge: string;
  port: number;
  terms_version: string;
}

export type UsageArea = "talk" | "agent" | "dictation" | "meetings" | "video";

export interface UsageReply {
  /** ISO date-times; the end is exclusive. */
  period: { start: string; end: string };
  resets_at: string;
  credits: {
    limit: number;
    used: number;
    /** Reserved for work that is still running. */
    held: number;
    left: number;
    day: { limit: number; used: number; resets_at: string };
    by: Record<UsageArea, number>;
  };
  /**
   * `account_close`: a deleted account is closed at once. `edit_studio`: false while the account isn't offered the
   * Edit Studio.
   */
  features: Record<string, boolean>;
}
