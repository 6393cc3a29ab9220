/**
 * NAME     responder: the interface for answering a question
 * PURPOSE  The scripted responder and a model vendor share one shape, so the gateway can stream either.
 * SCOPE    Question, Responder, and usageOf to estimate token counts.
 */
import type { ChatDone, ChatUsage, WireMessage } from "#main/services/gateway/wire.ts";
import type { Fields } from "../exchange.ts";

export interface Question {
  feature: string;
  /** The prompt's name, with its data in `input`. Null when the caller sends its own `messages`. */
  prompt: string | null;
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
