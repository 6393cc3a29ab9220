/**
 * NAME     computer-use: runs one step of screen control
 * PURPOSE  Decides whether the gateway or the developer's key serves a run's request for its next
 *          action.
 * SCOPE    createScreenControl, handed to `createProviders`; computerUseAvailability, apiError
 */
import type { GuardedFetch } from "#main/services/security/guarded-fetch.ts";
import {
  type ChatUsage,
  PROMPT_CONTRACT,
  SCREEN_CONTROL_ROUTE,
  type ScreenControlPart,
  type ScreenControlReply,
  type ScreenControlRequest,
} from "#main/services/gateway/wire.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { isRecord, recordOf, toText } from "#main/shared/values.ts";
import { vendorClient } from "../anthropic.ts";
import { watchConnection } from "../connection-watch.ts";
import { abortError } from "../human-error.ts";
import type { ComputerStepCall, ComputerUse, ModelAccount, ModelSettings } from "../types.ts";
import { partsOf, type SaidSpec } from "./named-parts.ts";
import { buildComputerPayload, SCREEN_CONTROL } from "./payload.ts";

/**
 * What one step needs to reach a model. `computerUse` selects the path; the gateway path then uses
 * only `gateway`, which may return null when nobody is signed in, and the other path hands the
 * whole object to vendorClient.
 */
export interface StepTransport {
  computerUse: ComputerUse;
  gateway: ModelAccount["gateway"];
  apiKey: string;
  fetch: GuardedFetch;
}

export interface ScreenControl {
  availability(provider: string, settings: Pick<ModelSettings, "apiKeys">): ComputerUse;
  /**
   * Returns the model's turn, which must be sent back unchanged. Rejects when no model could be
   * reached.
   */
  step(call: Partial<ComputerStepCall>, transport: StepTransport): Promise<ScreenControlReply>;
}

/** How long to pause after the gateway closes the lane. The gateway gives no retry time. */
const PAUSE_MS = 10 * 60_000;

/**
 * The pause lives in this closure, so each control has its own. It affects only what
 * `availability` reports: `step` goes by the `computerUse` it is handed and doesn't look at the
 * pause again.
 */
export function createScreenControl(deps: {
  /** Identifies texts that the run wrote itself. Called at each step. */
  said?: () => SaidSpec | undefined;
  /** Subscribes to the gateway closing the lane. */
  onPaused?: (listener: () => void) => unknown;
  clock?: Pick<Clock, "now" | "after">;
}): ScreenControl {
  const { said, onPaused, clock = systemClock } = deps;
  let pausedUntil = 0;
  onPaused?.(() => {
    // A further close restarts the pause instead of adding to it: closes at minute 0 and minute 4
    // reopen the lane at minute 14. The comparison in `availability` is strict, so the lane is
    // offered again at exactly that moment.
    pausedUntil = clock.now() + PAUSE_MS;
  });
  return {
    availability: (provider, settings) =>
      computerUseAvailability(provider, settings, {
        isPackaged: isRealPackaged(),
        isPaused: clock.now() < pausedUntil,
      }),
    async step({ messages = [], members = [], runId = "", ...rest }, transport) {
      const { computerUse } = transport;
      const call = { ...rest, messages, members, runId };
      // Both checks come before any request, so an unavailable or already cancelled step costs
      // nothing. Unavailability is tested first and wins when both apply.
      if (!computerUse.available)
        throw new Error(`Screen control can’t run: ${computerUse.reason}`);
      if (call.signal?.aborted) throw abortError();
      return computerUse.transport === "gateway"
        ? askGateway(call, transport, { clock, said: said?.() })
        : askVendor(call, transport);
    },
  };
}

/**
 * The order of the checks matters. "managed" is settled before `isPackaged` is looked at, so the
 * gateway also serves installed apps, and a pause concerns no other provider. The key is examined
 * last, so "no-api-key" is reported only where a key would help.
 */
export function computerUseAvailability(
  provider: string,
  settings: Pick<ModelSettings, "apiKeys">,
  { isPackaged, isPaused = false }: { isPackaged: boolean; isPaused?: boolean },
): ComputerUse {
  const no = (reason: string): ComputerUse => ({ available: false, reason });
  if (provider === "managed")
    return isPaused ? no("computer-use-paused") : { available: true, transport: "gateway" };
  if (provider === "claude-code") return no("cli-cannot-computer-use");
  if (provider !== "anthropic" || isPackaged) return no("provider-unsupported");
  return settings.apiKeys["anthropic"] ? { available: true, transport: "api" } : no("no-api-key");
}

async function askGateway(
  call: ComputerStepCall,
  { gateway }: StepTransport,
  { clock, said = () => null }: { clock: Pick<Clock, "after">; said: SaidSpec | undefined },
): Promise<ScreenControlReply> {
  const client = gateway();
  if (!client) throw new GatewayError(401, "auth_required", "Sign in to continue.");
  // `request_id` is left out of the type because the client supplies it when posting. Optional
  // fields are added only when set, and `display` and `mismatch` only for the single value that
  // differs from the route's default, so any other value is silently left out.
  const body: Omit<ScreenControlRequest, "request_id"> = {
    run_id: call.runId,
    contract: PROMPT_CONTRACT,
    prompt: "cu.step",
    input: call.input ?? {},
    messages: partsOf(call.messages, said),
    members: [...call.members],
    max_tokens: call.maxTokens ?? SCREEN_CONTROL.maxTokens.usual,
    ...(call.effort && { effort: call.effort }),
    ...(call.display === "omitted" && { display: "omitted" }),
    ...(call.mismatch === "error" && { mismatch: "error" }),
    ...(call.context && { context: call.context }),
    ...(call.platform && { platform: call.platform }),
  };
  // The request listens to the watcher's signal and not directly to `call.signal`, so the same
  // watcher must also be the one that waits for the answer below.
  const connection = watchConnection(clock, call.signal);
  const asked = client.post(
    SCREEN_CONTROL_ROUTE,
    ({ requestId }) => ({ ...body, request_id: requestId }),
    { signal: connection.signal },
  );
  const reply = await connection.answerTo(asked);
  // Only the outer shape is checked here, and a bad one fails the step with 502. Single parts that
  // are unknown are dropped later by replyOf.
  if (!isRecord(reply) || !Array.isArray(reply["content"]))
    throw new GatewayError(502, "upstream_error", "The model’s answer couldn’t be read.");
  const refusal = reply["refusal"];
  return replyOf(reply["content"], reply["stop"], {
    category: isRecord(refusal) ? refusal["category"] : null,
    usage: usageOf(reply["usage"]),
  });
}

const BETAS = [
  "context-management-2025-06-27",
  "mid-conversation-output-config-2026-07-01",
  "thinking-binding-controls-2026-08-01",
  "thinking-display-updates-2026-08-18",
];

async function askVendor(
  call: ComputerStepCall,
  transport: StepTransport,
): Promise<ScreenControlReply> {
  const client = await vendorClient(transport);
  try {
    // `stream` comes after the spread so that the call can't override it: the code below reads one
    // complete message.
    const body = buildComputerPayload({ ...call, stream: false });
    const message: unknown = await client.post("/v1/messages?beta=true", {
      body,
      signal: call.signal,
      headers: { "anthropic-beta": BETAS.join(",") },
    });
    const { content, stop_reason: stop, stop_details: details, usage } = recordOf(message);
    const counts = recordOf(usage);
    // Brings the vendor's answer into the gateway's shape. `cache_read_input_tokens: 4` becomes
    // `cache_read_tokens: 4`, and a count that is absent ends up as 0 in usageOf. Content that
    // isn't a list becomes an empty turn here, whereas askGateway rejects it.
    return replyOf(Array.isArray(content) ? content : [], stop, {
      category: recordOf(details)["category"],
      usage: usageOf({
        ...counts,
        cache_read_tokens: counts["cache_read_input_tokens"],
        cache_write_tokens: counts["cache_creation_input_tokens"],
      }),
    });
  } catch (error) {
    // Cancelling comes first, since it can surface as any kind of failure and must not be taken
    // for a fault of the service.
    if (call.signal?.aborted) throw abortError();
    const failure = recordOf(error);
    const status = failure["status"];
    // Without a numeric status the service gave no answer to classify, so the error passes on
    // unchanged.
    if (typeof status !== "number") throw error;
    // The service's details sit two levels down, as in `{ error: { type: "rate_limit_error" } }`
    // inside the client's own `error` field.
    const said = recordOf(recordOf(failure["error"])["error"]);
    throw apiError(status, toText(said["type"]), toText(said["message"]));
  }
}

/** Builds the error that failover and the run inspect after a failed step. */
export function apiError(status: number, type?: string | null, message?: string | null): Error {
  // `||` rather than `??` makes an empty message or type fall back as well: status 500 alone gives
  // the code "http_500". The number is stored under two names for readers that expect either.
  return Object.assign(new Error(message || `The model service answered ${status}.`), {
    status,
    statusCode: status,
    code: type || `http_${status}`,
  });
}

/**
 * The common end of both paths. A refusal keeps its category, or null if that isn't a string;
 * `category` is ignored for every other stop.
 */
function replyOf(
  content: readonly unknown[],
  stop: unknown,
  { category, usage }: { category: unknown; usage: ChatUsage },
): ScreenControlReply {
  const parts = content.filter(isPart);
  if (stop === "refusal") {
    const refusal = { category: typeof category === "string" ? category : null };
    return { content: parts, stop, refusal, usage };
  }
  // Any other reason, a missing one included, counts as "end", so callers meet only four values:
  // "tool_use", "max_tokens", "refusal" and "end".
  const known = stop === "tool_use" || stop === "max_tokens" ? stop : "end";
  return { content: parts, stop: known, usage };
}

/** Whether this is a known part of a model's turn. Any other part could not be sent back. */
function isPart(part: unknown): part is ScreenControlPart {
  if (!isRecord(part)) return false;
  // Checks that the fields are strings, not that they hold text, so an empty string passes. A
  // thinking part without its signature, or a tool call whose input isn't an object, is dropped.
  const has = (...names: string[]) => names.every((name) => typeof part[name] === "string");
  switch (part["type"]) {
    case "text":
      return has("text");
    case "tool_use":
      return has("id", "name") && isRecord(part["input"]);
    case "thinking":
      return has("thinking", "signature");
    case "redacted_thinking":
      return has("data");
    default:
      return false;
  }
}

function usageOf(usage: unknown): ChatUsage {
  const counts = recordOf(usage);
  // Anything but a number counts as 0, so the four totals can be added up without further checks.
  const count = (name: string) => (typeof counts[name] === "number" ? counts[name] : 0);
  return {
    input_tokens: count("input_tokens"),
    output_tokens: count("output_tokens"),
    cache_read_tokens: count("cache_read_tokens"),
    cache_write_tokens: count("cache_write_tokens"),
  };
}
