/**
 * NAME     payload: one step of screen control as the vendor's Messages API takes it
 * PURPOSE  A run with the developer's own key sends exactly the request that the gateway would.
 * SCOPE    buildComputerPayload, withResultBreakpoints, SCREEN_CONTROL; pure
 */
import type Anthropic from "@anthropic-ai/sdk";
import type { ScreenControlMessage, ScreenControlPart } from "#main/services/gateway/wire.ts";
import { OPUS_5_5 } from "../models/catalogue.ts";
import type { ComputerStep } from "../types.ts";

type Beta = Anthropic.Beta.BetaMessage;
type Params = Anthropic.Beta.Messages.MessageCreateParams;
type Effort = NonNullable<Anthropic.OutputConfig["effort"]>;

/** The model for steps, and its limits. */
export const SCREEN_CONTROL: {
  readonly model: Beta["model"];
  readonly effort: Effort;
  readonly efforts: readonly Effort[];
  readonly maxTokens: { readonly least: number; readonly usual: number; readonly most: number };
} = {
  model: OPUS_5_5,
  effort: "medium",
  efforts: ["low", "medium", "high"],
  maxTokens: { least: 1024, usual: 8192, most: 16_000 },
};

/**
 * Clears old screenshots first, keeping the model's actions. Returns a new record, since callers
 * may mutate it.
 */
const clearedContext = (): NonNullable<Params["context_management"]> => ({
  edits: [
    {
      type: "clear_tool_uses_20250919",
      trigger: { type: "input_tokens", value: 100_000 },
      keep: { type: "tool_uses", value: 6 },
    },
  ],
});

/** Together with the system prompt's breakpoint, this is the service's limit of four. */
const RESULT_MARKS = 3;
const CACHED = { cache_control: { type: "ephemeral" } } as const;

/** Everything that the vendor's tool set can do. */
const MEMBERS = [
  "key",
  "hold_key",
  "type",
  "cursor_position",
  "mouse_move",
  "left_mouse_down",
  "left_mouse_up",
  "left_click",
  "left_click_drag",
  "right_click",
  "middle_click",
  "double_click",
  "triple_click",
  "scroll",
  "wait",
  "screenshot",
  "zoom",
] as const satisfies readonly Anthropic.Beta.BetaComputerMemberName[];

/** A message with optional cache breakpoints. */
type Marked<T> = T & { cache_control?: { type: "ephemeral" } };

export interface ComputerPayload extends Omit<Params, "messages" | "stream"> {
  stream: boolean;
  messages: ScreenControlMessage[];
}

export function buildComputerPayload(step: ComputerStep): ComputerPayload {
  const { system = "", members, stream = true, display, mismatch, context } = step;
  const { maxTokens: cap, efforts, ...route } = SCREEN_CONTROL;
  const asked = step.maxTokens ?? cap.usual;
  return {
    model: route.model,
    max_tokens: Math.min(cap.most, Math.max(cap.least, Math.round(asked) || cap.usual)),
    stream: stream === true,
    system: [{ type: "text", text: system, ...CACHED }],
    thinking: {
      type: "adaptive",
      display: display === "omitted" ? "omitted" : "updates",
      block_binding: { prefix_mismatch_behavior: mismatch === "error" ? "error" : "drop_block" },
    },
    output_config: { effort: efforts.find((one) => one === step.effort) ?? route.effort },
    tools: [toolSet(members), ...clientTools(members, step.platform)],
    tool_choice: { type: "auto" },
    messages: withResultBreakpoints(step.messages, RESULT_MARKS),
    ...(context === "clear" && { context_management: clearedContext() }),
  };
}

/** The service enables every tool that is not explicitly disabled. */
function toolSet(members: readonly string[]): Anthropic.Beta.BetaComputerToolset20260801 {
  return {
    type: "computer_toolset_20260801",
    configs: Object.fromEntries(
      MEMBERS.map((member) => [member, { enabled: members.includes(member) }]),
    ),
  };
}

const OPEN = {
  darwin: {
    purpose:
      "Open one app, web address or settings pane that the task names, before the first action. An address opens in the named browser, or in the default one.",
    app: "The app’s name as the Finder shows it, such as Safari",
  },
  win32: {
    purpose:
      "Open one app, web address or settings page that the task names, before the first action. An address opens in the named browser, or in the default one.",
    app: "The app’s name as the Start menu shows it, such as Microsoft Edge",
  },
};

function clientTools(
  members: readonly string[],
  platform: ComputerStep["platform"],
): Anthropic.Beta.BetaTool[] {
  if (!members.includes("open")) return [];
  const words = OPEN[platform === "win32" ? "win32" : "darwin"];
  return [
    {
      name: "open",
      description: words.purpose,
      input_schema: {
        type: "object",
        properties: {
          app: { type: "string", description: words.app },
          url: { type: "string", description: "A whole http or https address" },
          pane: { type: "string", enum: ["appearance", "displays", "sound"] },
        },
        additionalProperties: false,
      },
    },
  ];
}

/** Adds cache breakpoints to the latest tool results, without mutating the input. */
export function withResultBreakpoints(
  messages: readonly ScreenControlMessage[] | undefined,
  count: number,
): ScreenControlMessage[] {
  const marked = [...(messages ?? [])];
  let left = count;
  for (let i = marked.length - 1; i >= 0 && left > 0; i--) {
    const message = marked[i];
    if (message?.role !== "user" || typeof message.content === "string") continue;
    const last = message.content.at(-1);
    if (!last) continue;
    const part: Marked<ScreenControlPart> = { ...last, ...CACHED };
    marked[i] = { ...message, content: [...message.content.slice(0, -1), part] };
    left--;
  }
  return marked;
}
