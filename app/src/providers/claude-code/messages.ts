/**
 * NAME     messages: converts a model call to the coding tool's input
 * PURPOSE  The tool accepts one text and at most one image, so earlier turns are flattened into the
 *          text.
 * SCOPE    flattenSystem, flattenClaudeCodeMessages
 */
import { contentBlocksText, imageBlockDataUrl } from "../dataurl.ts";
import type { ModelMessage, SystemSegment } from "../types.ts";

const SPEAKERS = { user: "User", assistant: "You" } as const;

export const flattenSystem = (segments: readonly SystemSegment[] = []): string =>
  segments.map(({ text }) => text).join("\n\n");

/** A call without its own image uses the last one in its messages. */
export function flattenClaudeCodeMessages(
  messages: readonly ModelMessage[] = [],
  image?: string | null,
): { prompt: string; image: string | null } {
  const turns = messages.flatMap(({ role, text = "", content = text }) => {
    const words = typeof content === "string" ? content : contentBlocksText(content);
    return words ? [{ role, words }] : [];
  });
  const [only] = turns;
  const told = turns.map(({ role, words }) => `${SPEAKERS[role]}: ${words}`).join("\n\n");
  const pictures = messages
    .flatMap(({ content }) => (Array.isArray(content) ? content.map(imageBlockDataUrl) : []))
    .filter((one) => one !== null);
  return {
    prompt: turns.length === 1 && only?.role === "user" ? only.words : told,
    image: image || pictures.at(-1) || null,
  };
}
