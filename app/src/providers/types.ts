/**
 * NAME     types: one model call, as its callers and the providers see it
 * PURPOSE  Every part of the app calls a language model the same way, whichever provider serves it.
 * SCOPE    ProviderHandle, StreamParams, GatewayPrompt, UsageReport for callers; ProviderCall, Streamer for providers
 */
import type { Settings } from "#main/services/settings/types.ts";
import type { GuardedFetch } from "#main/services/security/guarded-fetch.ts";
import type { GatewayClient } from "#main/services/gateway/client.ts";
import type { RefusalAction } from "#main/services/gateway/errors.ts";
import type {
  PromptId,
  ScreenControlMessage,
  ScreenControlReply,
} from "#main/services/gateway/wire.ts";

export type Tier = "fast" | "smart";
export type Effort = "low" | "medium" | "high";

/** What model calls need to know of the signed-in account. */
export interface ModelAccount {
  status(): { signedIn: boolean; email?: string | null };
  /** None while signed out. */
  gateway(): Pick<GatewayClient, "stream" | "post"> | null;
}

/** The settings that select the provider and model. */
export type ModelSettings = Pick<
  Settings,
  "provider" | "smart" | "models" | "apiKeys" | "claudeCliPath" | "webSearch" | "failoverChain"
>;

/** One piece of an ordered system text. */
export interface SystemSegment {
  text: string;
  /** The provider may cache it for later calls. */
  cacheable: boolean;
  /** Ends the prefix that is byte-identical across features. */
  stable?: boolean;
}

export type ContentBlock =
  | { type: "text"; text: string }
  | { type: "image"; source: { type: "base64"; media_type?: string; data: string } };

export interface ModelMessage {
  role: "user" | "assistant";
  text?: string;
  content?: string | readonly ContentBlock[];
}

/** A prompt that the gateway writes from its id and its data. */
export interface GatewayPrompt {
  id: PromptId;
  input: Readonly<Record<string, unknown>>;
  history?: readonly { role: "user" | "assistant"; content?: string; text?: string }[];
}

export type LookupItem = { tool: string; query: string } | { tool: string; url: string };

/** Either the web lookups that an answer ran, or the provider's other usage data. */
export type UsageReport = { searches: LookupItem[] } | AnswerUsage;

export interface AnswerUsage {
  /** "managed" for the gateway, which does not name its model. */
  model?: string;
  inputTokens?: number;
  outputTokens?: number;
  cacheReadTokens?: number;
  cacheWriteTokens?: number;
  /** The account's state at the gateway. */
  fairUse?: string | null;
  /** The answer was cut at its token limit. */
  truncated?: boolean;
  /** The state of the subscription that the coding tool answers on. */
  rateLimitType?: string;
  rateLimitStatus?: string;
  resetsAt?: string | number;
}

export interface StreamParams {
  system?: string | readonly SystemSegment[];
  messages?: readonly ModelMessage[];
  /** Instead of `system` and `messages`. */
  prompt?: GatewayPrompt;
  /** A data URL. */
  image?: string | null;
  /** Decides the route, and the gateway's lane unless `meterFeature` names another. */
  feature?: string;
  meterFeature?: string | null;
  /** The talk lane of a turn with the character. */
  intent?: string | null;
  /** Defaults to the feature's effort. */
  effort?: string | null;
  /** False forbids web lookups; anything else leaves them to the feature. */
  webSearch?: boolean;
  maxTokens?: number;
  signal?: AbortSignal;
  /** Receives each chunk of the answer, in order. */
  onToken?: (text: string) => void;
  onUsage?: (report: UsageReport) => void;
  /** What the call is metered on. */
  turnId?: string | null;
  runId?: string | null;
  sessionId?: string | null;

  /** The split form that lets the coding tool go on with a warm session. */
  sessionSystem?: string;
  sessionTurn?: string;
  /** Put into an assembled session turn, before its closing note. */
  sessionTurnExtra?: string;
  /** Used only by the coding tool. */
  pinModel?: boolean;
  schema?: unknown;
}

/** A routed call, with the credentials or client that its provider needs. */
export interface ProviderCall extends Omit<StreamParams, "system"> {
  system?: readonly SystemSegment[];
  apiKey: string;
  model: string;
  tier: Tier;
  webSearch: boolean;
  maxTokens: number;
  cliPath?: string;
  fetch: GuardedFetch;
  gateway: ModelAccount["gateway"];
}

/**
 * Resolves with the whole answer. A cancel rejects, or resolves with "" once the gateway's stream
 * is open.
 */
export type Streamer = (call: ProviderCall) => Promise<string>;

export type ComputerUse =
  | { available: true; transport: "gateway" | "api" }
  | { available: false; reason: string };

/** One step of screen control. */
export interface ComputerStep {
  system?: string | undefined;
  messages: readonly ScreenControlMessage[];
  /** The enabled screen-control tools. */
  members: readonly string[];
  effort?: string | undefined;
  maxTokens?: number | undefined;
  display?: string | undefined;
  /** What happens to thinking whose conversation has changed since. */
  mismatch?: string | undefined;
  /** Defaults to true. */
  stream?: unknown;
  context?: "clear" | undefined;
  platform?: "darwin" | "win32" | undefined;
}

export interface ComputerStepCall extends ComputerStep {
  /** The metered run. */
  runId: string;
  /** The data from which the gateway builds the run's system prompt. */
  input?: Record<string, unknown> | undefined;
  signal?: AbortSignal | undefined;
}

export interface ProviderHandle {
  readonly provider: string;
  readonly model: string | null;
  readonly keyless: boolean;
  /** A call can be made now. */
  readonly ready: boolean;
  readonly billsOperator: boolean;
  /** It can read an attached picture. */
  readonly supportsImages: boolean;
  /** Where a screen-control step would run. */
  readonly computerUse: ComputerUse;
  computerStep(call?: Partial<ComputerStepCall>): Promise<ScreenControlReply>;
  /** Starts the coding tool ahead of a call; false when there is nothing to start. Never throws. */
  prewarm(params: StreamParams): boolean;
  warmSession(params: StreamParams): boolean;
  /**
   * Resolves with the whole answer. Rejects with a `ModelError`, or an "AbortError" on cancel. A
   * cancel after the gateway's stream has opened resolves with "", so check your own signal first.
   */
  stream(params: StreamParams): Promise<string>;
}

/** A handle captures the current settings. Create a new one for every call or turn. */
export type CreateProvider = (settings: ModelSettings) => ProviderHandle;

/** The details of a gateway refusal that a caller can act on. */
export interface GatewayRefusal {
  code: string;
  action: RefusalAction | null;
  bucket: string | null;
  /** Seconds. */
  retryAfter: number | null;
  resetsAt: string | null;
  requestId: string | null;
  minClient?: string;
}
