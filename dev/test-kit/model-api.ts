/**
 * NAME     model-api: stands in for the model vendor's Messages API
 * PURPOSE  It is as awkward as the real service: it thinks before it speaks, wraps JSON in a code fence, clicks a few pixels
 *          off, and refuses a wrong key, an unknown model and a request that breaks a rule.
 * SCOPE    startModelApi. The test decides what the model says, and must close the server.
 */
import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from "node:http";
import { text } from "node:stream/consumers";
import type Anthropic from "@anthropic-ai/sdk";
import { anthropicAlwaysThinks } from "#main/providers/models/postures.ts";
import type { ScreenControlPart } from "#main/services/gateway/wire.ts";
import { listenOnLoopback, type LoopbackServer } from "./loopback-server.ts";

/** A request, as far as the stand-in reads it. */
export interface Asked {
  model: string;
  max_tokens: number;
  stream?: boolean;
  system?: string | { text: string }[];
  thinking?: Anthropic.ThinkingConfigParam;
  output_config?: Anthropic.OutputConfig;
  messages: Anthropic.MessageParam[];
}

export interface ModelApi extends LoopbackServer {
  readonly asked: readonly Asked[];
}

export const KEY = "sk-ant-right";
const MODEL = /^claude-(?:opus|sonnet|haiku|fable)-\d(?:-\d)?$/;
/** For a lesson with a figure. Without any effort, the model takes "high". */
const THOUGHTS = { low: 900, medium: 3000, high: 5000, xhigh: 9000, max: 15_000 };
const CHARACTERS_PER_TOKEN = 3;
const OFF_PX = 3;

type Said = string | readonly ScreenControlPart[];

/** `say` returns the model's words, or for a step of a task its tool calls. */
export async function startModelApi(
  say: (asked: Asked) => Said | Promise<Said>,
): Promise<ModelApi> {
  const asked: Asked[] = [];
  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const body = JSON.parse(await text(request)) as Asked;
    const refusal = refusalOf(keyOf(request.headers), body);
    if (refusal) {
      const { status, type, message } = refusal;
      response.writeHead(status, { "content-type": "application/json" });
      const error = { type, message } as Anthropic.ErrorObject;
      const sent: Anthropic.ErrorResponse = { type: "error", error, request_id: "req_1" };
      return void response.end(JSON.stringify(sent));
    }
    asked.push(body);
    const message = answerTo(body, await say(body));
    if (!body.stream) {
      response.writeHead(200, { "content-type": "application/json" });
      return void response.end(JSON.stringify(message));
    }
    response.writeHead(200, { "content-type": "text/event-stream; charset=utf-8" });
    for (const event of eventsOf(message))
      response.write(`event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`);
    response.end();
  }
  const server = await listenOnLoopback((request, response) => void serve(request, response));
  return { ...server, asked };
}

/** The vendor's own library sends the key in the second way. */
const keyOf = ({ authorization = "", ...headers }: IncomingHttpHeaders): unknown =>
  headers["x-api-key"] ?? authorization.replace("Bearer ", "");

type Refusal = { status: number; type: Anthropic.ErrorType; message: string };

function refusalOf(
  key: unknown,
  { model, messages, thinking, output_config }: Asked,
): Refusal | null {
  if (key !== KEY)
    return { status: 401, type: "authentication_error", message: "invalid x-api-key" };
  if (!MODEL.test(model))
    return { status: 404, type: "not_found_error", message: `model: ${model}` };
  const wrong = (message: string) =>
    ({ status: 400, type: "invalid_request_error", message }) as const;
  if (thinking?.type === "disabled" && anthropicAlwaysThinks(model))
    return wrong(`thinking.type.disabled is not supported for ${model}`);
  if (output_config?.effort && model.endsWith("-4-5"))
    return wrong("This model does not support the effort parameter.");
  if (messages[0]?.role !== "user") return wrong("messages: the first must be the user's");
  if (messages.at(-1)?.role !== "user") return wrong("messages: the last must be the user's");
  for (const { content } of messages) {
    if (content.length === 0) return wrong("messages: all must have non-empty content");
    for (const block of typeof content === "string" ? [{ type: "text", text: content }] : content) {
      if ("text" in block && !block.text.trim())
        return wrong("messages: text content blocks must contain non-whitespace text");
      const { source } = block.type === "image" && "source" in block ? block : {};
      if (source?.type === "base64" && !isOfItsType(source))
        return wrong(`messages: the image is no ${source.media_type}`);
    }
  }
  return null;
}

/** The first letters of a file in base64. */
const OPENINGS = new Map([
  ["image/png", "iVBOR"],
  ["image/jpeg", "/9j/"],
  ["image/webp", "UklGR"],
]);
const isOfItsType = ({ media_type: type, data }: Anthropic.Base64ImageSource): boolean =>
  data.startsWith(OPENINGS.get(type) ?? "?");

function answerTo({ model, max_tokens: cap, ...body }: Asked, said: Said): Anthropic.Message {
  const thoughts =
    body.thinking?.type === "disabled" ? 0 : THOUGHTS[body.output_config?.effort ?? "high"];
  const parts =
    typeof said === "string" ? [{ type: "text", text: fenced(said) }] : said.map(missed);
  const room = Math.max(0, cap - thoughts) * CHARACTERS_PER_TOKEN;
  const isCut = JSON.stringify(parts).length > room + 100;
  const thinking = { type: "thinking", thinking: "", signature: "Eq4x" };
  const content = [...(thoughts ? [thinking] : []), ...(isCut ? [] : parts)];
  const isCalling = parts.some(({ type }) => type === "tool_use");
  return {
    id: "msg_1",
    type: "message",
    role: "assistant",
    model,
    content: content as Anthropic.ContentBlock[],
    container: null,
    diagnostics: null,
    stop_details: null,
    stop_sequence: null,
    stop_reason: isCut ? "max_tokens" : isCalling ? "tool_use" : "end_turn",
    usage: {
      ...NO_USAGE,
      input_tokens: Math.ceil(JSON.stringify(body).length / CHARACTERS_PER_TOKEN),
      output_tokens: thoughts + Math.ceil(JSON.stringify(parts).length / CHARACTERS_PER_TOKEN),
    },
  };
}

const NO_USAGE = {
  cache_creation: null,
  cache_creation_input_tokens: 0,
  cache_read_input_tokens: 0,
  inference_geo: null,
  output_tokens_details: null,
  server_tool_use: null,
  service_tier: "standard",
  speed: null,
} as const;

/** Models add a code fence to JSON, though they are asked not to. */
function fenced(said: string): string {
  return /^[[{]"|^\[[{\]]/.test(said) ? `\`\`\`json\n${said}\n\`\`\`` : said;
}

function missed(part: ScreenControlPart): ScreenControlPart {
  if (part.type !== "tool_use") return part;
  const { coordinate } = part.input;
  const off = Array.isArray(coordinate) && coordinate.map((at) => Number(at) + OFF_PX);
  return { ...part, input: { ...part.input, ...(off && { coordinate: off }) } };
}

function* eventsOf(message: Anthropic.Message): Generator<Anthropic.RawMessageStreamEvent> {
  const { content, stop_reason, usage } = message;
  yield { type: "message_start", message: { ...message, content: [], stop_reason: null } };
  for (const [index, block] of content.entries()) {
    const isText = block.type === "text";
    const content_block = isText ? { ...block, text: "" } : block;
    yield { type: "content_block_start", index, content_block };
    for (const piece of isText ? (block.text.match(/[^]{1,12}/gu) ?? []) : [])
      yield { type: "content_block_delta", index, delta: { type: "text_delta", text: piece } };
    yield { type: "content_block_stop", index };
  }
  const delta = { stop_reason, stop_sequence: null, stop_details: null, container: null };
  yield { type: "message_delta", delta, usage };
  yield { type: "message_stop" };
}
