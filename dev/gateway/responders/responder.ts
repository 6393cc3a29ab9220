/**
 * NAME     responder: the interface for answering the app
 * PURPOSE  The script and a model vendor share one shape, so whatever the one answers, the other does too.
 * SCOPE    Answerer, NOT_FOR_A_MODEL, Question, Responder, and usageOf to estimate token counts.
 */
import type {
  ChatDone,
  ChatUsage,
  DecisionReply,
  PromptId,
  ScreenControlMessage,
  ScreenControlReply,
  WireMessage,
} from "#main/services/gateway/wire.ts";
import type { Fields } from "../exchange.ts";

/** With a key, a model vendor is the only one that is asked. */
export interface Answerer {
  responder: Responder;
  /** Answers multiple-choice questions about a short state. */
  decide: (body: Fields, signal: AbortSignal) => DecisionReply | Promise<DecisionReply>;
  /** Takes the next step of a task in another app. `messages`: the whole conversation, in words. */
  step: (
    body: Fields,
    messages: readonly ScreenControlMessage[],
    signal: AbortSignal,
  ) => Promise<ScreenControlReply>;
}

/** The routes that answer without a model even with a key, each with the reason. */
export const NOT_FOR_A_MODEL = {
  "POST /v1/transcribe": "The vendor takes no sound, so PocketSphinx hears.",
  "POST /v1/tts": "The vendor makes no sound, so eSpeak NG speaks.",
  "POST /v1/connectors": "A simulated server runs the tools.",
  "POST /v1/video/plan": "The engine calculates the edit from what the app has measured.",
  "POST /v1/video/step": "The engine calculates the edit from what the app has measured.",
  "POST /v1/video/audio": "The sound is measured.",
  "POST /v1/video/style": "The style is counted in the user's earlier projects.",
} as const;

export interface Question {
  feature: string;
  /** The prompt's name, with its data in `input`. Null when the caller sends its own `messages`. */
  prompt: PromptId | null;
  input: Fields;
  system: string;
  /** The earlier turns of a named prompt. */
  messages: WireMessage[];
  /** A data URL. */
  image: string | null;
  maxTokens: number;
  effort: string | null;
  webSearch: boolean;
}

/** Yields the answer in pieces and returns how it ended. A `Refused` before the first piece is an ordinary refusal. */
export type Responder = (
  question: Question,
  signal: AbortSignal,
) => AsyncGenerator<string, ChatDone>;

/** Estimates four characters per token. */
export function usageOf(asked: string, answered: string): ChatUsage {
  return {
    input_tokens: Math.ceil(asked.length / 4),
    output_tokens: Math.ceil(answered.length / 4),
    cache_read_tokens: 0,
    cache_write_tokens: 0,
  };
}
