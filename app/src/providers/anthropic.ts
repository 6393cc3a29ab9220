/**
 * NAME     anthropic: streams answers from Anthropic's Messages API with the developer's own key
 * PURPOSE  A development run can call the vendor directly, with each lane's image and thinking
 *          settings.
 * SCOPE    streamAnthropic behind the provider "anthropic"; toSystemBlocks, toMessages and thinkingOf, its pure steps; LOOKUP_TOOLS
 * NOTES    Packaged builds reach models only through the gateway, and do not include the vendor's
 *          library.
 */
import type Anthropic from "@anthropic-ai/sdk";
import { attempt } from "#main/shared/errors.ts";
import { parseDataUrl } from "./dataurl.ts";
import { abortError } from "./human-error.ts";
import {
  anthropicAlwaysThinks,
  anthropicDisablesThinking,
  anthropicSupportsEffort,
  CLEANUP_FEATURES,
  haikuThinkingOff,
  TEACH_EFFORT,
  UNNAMED_EFFORT,
} from "./models/index.ts";
import { REFUSAL, refusalError } from "./refusal.ts";
import { apiSearches } from "./search-log.ts";
import type { ContentBlock, ModelMessage, ProviderCall, SystemSegment } from "./types.ts";

/** The cap counts thinking and answer together; a small one would be spent before the first word. */
const ALWAYS_THINKING_MIN_MAX_TOKENS = 16_000;
export const TRUNCATION_MARK = "\n\n…[truncated: increase output length]";

type Effort = NonNullable<Anthropic.OutputConfig["effort"]>;
const EFFORTS: readonly Effort[] = ["low", "medium", "high", "xhigh", "max"];
export const LOOKUP_TOOLS: Anthropic.ToolUnion[] = [
  { type: "web_search_20250305", name: "web_search" },
  { type: "web_fetch_20250910", name: "web_fetch" },
];
const CACHED = { cache_control: { type: "ephemeral" } } as const;
const AT_ONCE = {
  thinks: false,
  thinking: { type: "disabled" },
  output_config: { effort: "low" },
} as const;

export async function vendorClient({
  apiKey,
  fetch,
}: Pick<ProviderCall, "apiKey" | "fetch">): Promise<Anthropic> {
  const { default: Client } = await import("@anthropic-ai/sdk");
  return new Client({
    apiKey,
    maxRetries: 0, // failover is the caller's
    fetch: (address, request) => fetch(address instanceof Request ? address.url : address, request),
  });
}

export async function streamAnthropic(call: ProviderCall): Promise<string> {
  const { signal, onToken, onUsage, model, maxTokens } = call;
  const client = await vendorClient(call);
  if (signal?.aborted) throw abortError();
  const { thinks, ...posture } = thinkingOf(model, call.effort, call.feature);
  const stream = client.messages.stream(
    {
      model,
      max_tokens: thinks ? Math.max(maxTokens, ALWAYS_THINKING_MIN_MAX_TOKENS) : maxTokens,
      system: toSystemBlocks(call.system ?? []),
      messages: toMessages(call.messages ?? [], call.image),
      ...posture,
      ...(call.webSearch && { tools: LOOKUP_TOOLS }),
    },
    { signal },
  );
  const told = new Set<string>();
  stream.on("text", (text) => {
    if (!signal?.aborted) onToken?.(text);
  });
  stream.on("contentBlock", (block) => {
    if (block.type !== "server_tool_use" || told.has(block.id)) return;
    const searches = apiSearches({ content: [block] });
    if (searches.length === 0) return;
    told.add(block.id);
    attempt(() => onUsage?.({ searches }));
  });
  const message = await stream.finalMessage().catch((error: unknown) => {
    throw signal?.aborted ? abortError() : error;
  });
  if (message.stop_reason === REFUSAL) throw refusalError(message.stop_details?.category);

  const truncated = message.stop_reason === "max_tokens";
  const { usage } = message;
  attempt(() =>
    onUsage?.({
      model: message.model,
      inputTokens: usage.input_tokens,
      outputTokens: usage.output_tokens,
      cacheReadTokens: usage.cache_read_input_tokens ?? 0,
      cacheWriteTokens: usage.cache_creation_input_tokens ?? 0,
      ...(truncated && { truncated }),
    }),
  );
  const answer = message.content.map((block) => (block.type === "text" ? block.text : "")).join("");
  if (!truncated) return answer;
  onToken?.(TRUNCATION_MARK);
  return answer + TRUNCATION_MARK;
}

/** `thinks`: thinking is on, so the token cap must allow for it. */
export function thinkingOf(
  model: string,
  named: string | null | undefined,
  feature = "",
): Pick<Anthropic.MessageCreateParams, "thinking" | "output_config"> & { thinks: boolean } {
  if (!anthropicSupportsEffort(model)) return { thinks: false };
  // the user is waiting for the dictated text, so ignore the effort that clean-up sets for other
  // models
  if (haikuThinkingOff(model) && CLEANUP_FEATURES.has(feature)) return AT_ONCE;
  const thinking = { type: "adaptive" } as const;
  const effort = EFFORTS.find((one) => one === named);
  if (effort) return { thinks: true, thinking, output_config: { effort } };
  if (anthropicAlwaysThinks(model))
    return { thinks: true, thinking, output_config: { effort: TEACH_EFFORT } };
  if (anthropicDisablesThinking(model)) return AT_ONCE;
  return { thinks: false, thinking, output_config: { effort: UNNAMED_EFFORT } };
}

/**
 * Sets cache breakpoints after the prefix shared by all features, and after the last cacheable
 * segment.
 */
export function toSystemBlocks(segments: readonly SystemSegment[]): Anthropic.TextBlockParam[] {
  const marks = [
    segments.findLastIndex(({ cacheable, stable }) => cacheable && stable === true),
    segments.findLastIndex(({ cacheable }) => cacheable),
  ];
  return segments.map(({ text }, i) => ({
    type: "text",
    text,
    ...(marks.includes(i) && CACHED),
  }));
}

/** Attaches the image to the last message, if that is the user's. */
export function toMessages(
  messages: readonly ModelMessage[],
  image: string | null | undefined,
): Anthropic.MessageParam[] {
  return messages.map(({ role, text = "", content = text }, i) => {
    if (typeof content !== "string") return { role, content: content.filter(isSupportedBlock) };
    if (!image || role !== "user" || i !== messages.length - 1) return { role, content };
    const picture = pictureOf(image);
    return { role, content: [...(picture ? [picture] : []), { type: "text", text: content }] };
  });
}

type MediaType = Anthropic.Base64ImageSource["media_type"];
const MEDIA_TYPES: readonly MediaType[] = ["image/png", "image/jpeg", "image/webp", "image/gif"];

function pictureOf(image: string): Anthropic.ImageBlockParam | null {
  const { mime, data = "" } = parseDataUrl(image) ?? {};
  const type = mime === "image/jpg" ? "image/jpeg" : MEDIA_TYPES.find((one) => one === mime);
  return type ? { type: "image", source: { type: "base64", media_type: type, data } } : null;
}

/** Whether the service accepts the image. One unsupported image fails the whole call. */
function isSupportedBlock(
  block: ContentBlock,
): block is ContentBlock & (Anthropic.TextBlockParam | Anthropic.ImageBlockParam) {
  return block.type === "text" || MEDIA_TYPES.some((type) => type === block.source.media_type);
}
