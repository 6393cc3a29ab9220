/**
 * NAME     meeting-qa: answers a question from one discussion alone
 * PURPOSE  Every way of not answering has its own sentence, so a timeout is never taken for "it did not come up".
 * SCOPE    askMeeting, askBytes and ASK_LINES, for the Notes page's channel.
 */
import { randomUUID } from "node:crypto";
import type { ProviderHandle } from "#main/providers/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { errorCode } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";

const log = createLog("notetaker");

/** The page's field has the same limit. */
export const MAX_QUESTION_CHARS = 300;
/** The gateway refuses a longer request. */
export const ASK_MAX_BYTES = 262_144;
/** The gateway's own words around the material, at most. */
export const ASK_PROMPT_BYTES = 1536;
export const MAX_ANSWER_TOKENS = 800;
const TIMEOUT_MS = 20_000;
/** The gateway defuses every closing tag, which adds this much to each "<". */
const BYTES_PER_TAG = 3;

export const ASK_LINES = {
  tooLong: "This discussion is too long for me to answer questions about.",
  questionTooLong: "Keep your question under 300 characters.",
  cap: "That’s all the questions I can answer for this discussion.",
  wait: "Give me a moment before the next question.",
  nothing: "Nothing to ask about yet.",
  failed: "I couldn’t answer that just now. Ask again in a moment.",
  timeout: "That took too long. Ask again.",
  signIn: "Sign in to ask about your notes.",
} as const;

export interface AskMaterial {
  transcript: string;
  /** As the page shows it. */
  summary: string;
  /** What the user typed. */
  thoughts: string;
  /** The live cues' running summary. */
  digest: string;
}

/** Returns the most bytes that the gateway will count. */
export function askBytes(question: string, material: AskMaterial): number {
  const { transcript, summary, thoughts, digest } = material;
  const texts = [question, transcript, summary, thoughts, digest];
  const sizes = texts.map((text) => Buffer.byteLength(text) + BYTES_PER_TAG * tagsIn(text));
  return sizes.reduce((sum, size) => sum + size, ASK_PROMPT_BYTES);
}

export type Asked =
  | { ok: true; answer: string }
  /** `error`: why the call failed. */
  | { ok: false; line: "failed" | "timeout" | "tooLong"; error?: unknown };

export async function askMeeting(
  question: string,
  material: AskMaterial,
  { provider, clock }: { provider: Pick<ProviderHandle, "stream">; clock: Pick<Clock, "after"> },
): Promise<Asked> {
  const deadline = new AbortController();
  const cancel = clock.after(TIMEOUT_MS, () => deadline.abort());
  let answer = "";
  try {
    await provider.stream({
      prompt: { id: "notetaker.meeting-qa", input: { question, ...material } },
      feature: "meeting-qa",
      maxTokens: MAX_ANSWER_TOKENS,
      turnId: randomUUID(),
      signal: deadline.signal,
      onToken: (token) => void (answer += token),
    });
  } catch (error) {
    if (!deadline.signal.aborted) {
      log.warn("a question was not answered:", error);
      return isTooLarge(error)
        ? { ok: false, line: "tooLong" }
        : { ok: false, line: "failed", error };
    }
  } finally {
    cancel();
  }
  // An aborted stream can end without an error, in the middle of the answer.
  if (deadline.signal.aborted) return { ok: false, line: "timeout" };
  return answer.trim() ? { ok: true, answer: answer.trim() } : { ok: false, line: "failed" };
}

function isTooLarge(error: unknown): boolean {
  const status = isRecord(error) ? error["status"] : 0;
  return status === 413 || errorCode(error) === "payload_too_large";
}

function tagsIn(text: string): number {
  return text.split("<").length - 1;
}
