/**
 * NAME     responder: whoever answers a question
 * PURPOSE  scripted teachers and a model vendor answer in one shape, so that the gateway streams either
 * SCOPE    Question, Responder; usageOf for responders that count their own words
 */
import type { ChatDone, ChatUsage, WireMessage } from "#main/services/gateway/wire.ts";
import type { Fields } from "../exchange.ts";

export interface Question {
  feature: string;
  /** The named prompt and its data, or null and the caller's own words in `messages`. */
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

/** Four letters a token, near enough where nobody bills by it. */
export function usageOf(asked: string, answered: string): ChatUsage {
  return {
    input_tokens: Math.ceil(asked.length / 4),
    output_tokens: Math.ceil(answered.length / 4),
    cache_read_tokens: 0,
    cache_write_tokens: 0,
  };
}
