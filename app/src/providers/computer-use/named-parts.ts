/**
 * NAME     named-parts: replaces the app's own texts in a run's messages with named references
 * PURPOSE  The gateway expands each reference itself, so that a client cannot change the model's
 *          instructions.
 * SCOPE    partsOf; pure
 */
import type { ScreenControlMessage, ScreenControlPart } from "#main/services/gateway/wire.ts";

/** Returns the recipe of a text that the app wrote, or null for any other text. */
export type SaidSpec = (text: string) => unknown;

export function partsOf(
  messages: readonly ScreenControlMessage[],
  said: SaidSpec,
): ScreenControlMessage[] {
  return messages.map((message) => {
    const { role, content } = message;
    if (role === "assistant" || (role === "system" && message.output_config)) return message;
    return { ...message, content: named(content, said) };
  });
}

function named(
  content: string | ScreenControlPart[],
  said: SaidSpec,
): string | ScreenControlPart[] {
  if (typeof content === "string") {
    const prompt = promptOf(content, said);
    return prompt ? [prompt] : content;
  }
  return content.map((part) => {
    if (part.type === "text") return promptOf(part.text, said) ?? part;
    return part.type === "tool_result" ? { ...part, content: named(part.content, said) } : part;
  });
}

function promptOf(text: string, said: SaidSpec): ScreenControlPart | null {
  const spec = said(text) ?? null;
  return spec === null ? null : { type: "prompt", id: "cu.text", input: { said: spec } };
}
