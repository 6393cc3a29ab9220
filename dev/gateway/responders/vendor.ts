/**
 * NAME     vendor: answers through a model vendor's Messages API
 * PURPOSE  With the developer's own key, the development gateway can answer anything.
 * SCOPE    vendorResponder, used when `OTTERVALE_MODEL_KEY` is set.
 * NOTES    As in production, the app never learns which model answered.
 */
import type { ChatDone, ChatUsage } from "#main/services/gateway/wire.ts";
import { isRecord } from "#main/shared/values.ts";
import { Fields } from "../exchange.ts";
import { Refused } from "../refusals.ts";
import type { Responder, Question } from "./responder.ts";
import { instructionFor } from "./prompts.ts";

export interface VendorOptions {
  key: string;
  model?: string | undefined;
  /** The origin of the Messages API. */
  origin?: string | undefined;
  fetch?: typeof fetch;
}

const DEFAULT_ORIGIN = "https://api.anthropic.com";
const DEFAULT_MODEL = "claude-sonnet-5";
const API_VERSION = "2023-06-01";

export function vendorResponder(options: VendorOptions): Responder {
  const { key, model = DEFAULT_MODEL, origin = DEFAULT_ORIGIN, fetch: send = fetch } = options;
  return async function* (question, signal) {
    const response = await send(`${origin}/v1/messages`, {
      method: "POST",
      signal,
      headers: {
        "x-api-key": key,
        "anthropic-version": API_VERSION,
        "content-type": "application/json",
      },
      body: JSON.stringify(bodyOf(question, model)),
    }).catch((error: unknown) => {
      if (signal.aborted) throw error;
      throw new Refused("upstream_unavailable");
    });
    if (!response.ok || !response.body) throw refusalOf(response);
    return yield* readAnswer(response.body);
  };
}

function bodyOf(question: Question, model: string): object {
  const { prompt, input, messages, image, maxTokens } = question;
  const instruction = prompt === null ? question.system : instructionFor(prompt);
  if (instruction === null) throw new Refused("prompt_unknown");
  const turns: { role: string; content: unknown }[] = [...messages];
  if (prompt !== null) turns.push({ role: "user", content: `<data>${input.toText()}</data>` });
  const last = turns.at(-1);
  const [, type, data] = /^data:([^;]+);base64,(.+)$/s.exec(image ?? "") ?? [];
  if (last && data) {
    const picture = { type: "image", source: { type: "base64", media_type: type, data } };
    last.content = [picture, { type: "text", text: last.content }];
  }
  return {
    model,
    max_tokens: maxTokens,
    stream: true,
    ...(instruction && { system: instruction }),
    messages: turns,
  };
}

function refusalOf(response: Response): Refused {
  const wait = Number(response.headers.get("retry-after"));
  const details = wait > 0 ? { retry_after: wait } : {};
  if (response.status === 429) return new Refused("upstream_busy", details);
  if (response.status >= 500) return new Refused("upstream_unavailable", details);
  // Only the developer can fix a wrong key or model, so report it in the terminal.
  console.error(`[gateway] the model vendor answered ${response.status}`);
  return new Refused("upstream_error");
}

async function* readAnswer(body: ReadableStream<Uint8Array>): AsyncGenerator<string, ChatDone> {
  const usage: ChatUsage = {
    input_tokens: 0,
    output_tokens: 0,
    cache_read_tokens: 0,
    cache_write_tokens: 0,
  };
  let reason = "";
  for await (const event of events(body)) {
    const type = event.get("type");
    if (type === "message_start") readUsage(event.recordOr("message").recordOr("usage"), usage);
    if (type === "content_block_delta") {
      const text = event.recordOr("delta").textOr("text", "");
      if (text) yield text;
    }
    if (type === "message_delta") {
      reason = event.recordOr("delta").textOr("stop_reason", reason);
      readUsage(event.recordOr("usage"), usage);
    }
    if (type === "error") throw new Refused("upstream_unavailable");
    if (type !== "message_stop") continue;
    if (reason === "refusal")
      return { type: "done", stop: "refusal", refusal: { category: null }, usage };
    return { type: "done", stop: reason === "max_tokens" ? "max_tokens" : "end", usage };
  }
  throw new Refused("upstream_truncated");
}

function readUsage(from: Fields, usage: ChatUsage): void {
  const names = [
    ["input_tokens", "input_tokens"],
    ["output_tokens", "output_tokens"],
    ["cache_read_input_tokens", "cache_read_tokens"],
    ["cache_creation_input_tokens", "cache_write_tokens"],
  ] as const;
  for (const [theirs, ours] of names) {
    const count = from.get(theirs);
    if (typeof count === "number") usage[ours] = count;
  }
}

async function* events(body: ReadableStream<Uint8Array>): AsyncGenerator<Fields> {
  const decoder = new TextDecoder();
  let rest = "";
  for await (const chunk of body) {
    const lines = (rest + decoder.decode(chunk, { stream: true })).split("\n");
    rest = lines.pop() ?? "";
    for (const line of lines) {
      if (!line.startsWith("data:")) continue;
      const record: unknown = JSON.parse(line.slice(5));
      if (isRecord(record)) yield new Fields(record);
    }
  }
}
