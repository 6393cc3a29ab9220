/**
 * NAME     roadmap: the short planning call that precedes a lesson's or a guide's drawing
 * PURPOSE  The user hears where the lesson goes while its drawing is still being written.
 * SCOPE    streamRoadmap for spoken and typed turns; planLineForSpeech
 * NOTES    Planning never adds a way to fail: a failed, empty or late roadmap is "".
 */
import { stripRoom } from "#main/moxel/gates/teaching-board.ts";
import type { Question } from "#main/moxel/question/question.ts";
import { abortError } from "#main/providers/human-error.ts";
import type { Effort, GatewayPrompt, ProviderHandle } from "#main/providers/types.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { extractLeadingLang, stripLangTags } from "#page/lib/moxel/script/beats/index.ts";
import type { PlanKind, SpokenText } from "./types.ts";

const log = createLog("talk-mode");

interface RoadmapCall {
  provider: Pick<ProviderHandle, "stream">;
  clock: Pick<Clock, "after">;
  prompt: GatewayPrompt;
  image: string | null;
  effort: Effort;
  question: Pick<Question, "id" | "signal">;
  deadlineMs?: number | undefined;
  /** Receives each line as soon as it is complete. */
  onLine?: (line: SpokenText) => void;
}

/** Resolves the roadmap without its language tag. Rejects only when the question is aborted. */
export async function streamRoadmap(call: RoadmapCall): Promise<string> {
  const { provider, clock, prompt, image, effort, deadlineMs } = call;
  const { id: turnId, signal } = call.question;
  const finished = new AbortController();
  const callSignal = AbortSignal.any([signal, finished.signal]);
  let unfinishedLine = "";
  let lang: string | null = null;

  function takeLine(line: string): void {
    lang ??= extractLeadingLang(line).lang;
    const text = stripLangTags(line).trim();
    if (text && !callSignal.aborted) call.onLine?.({ text, lang });
  }
  function onToken(chunk: string): void {
    const [head = "", ...lines] = chunk.split("\n");
    unfinishedLine += head;
    for (const line of lines) {
      takeLine(unfinishedLine);
      unfinishedLine = line;
    }
  }

  let roadmap: string | null = null;
  try {
    const streaming = provider.stream({
      feature: "moxel-plan",
      prompt,
      image,
      effort,
      turnId,
      webSearch: false,
      signal: callSignal,
      onToken,
    });
    roadmap = await (deadlineMs ? withTimeout(clock, deadlineMs, streaming) : streaming);
    if (roadmap) takeLine(unfinishedLine);
  } catch (error) {
    if (!signal.aborted) log.warn("plan failed, answering in one call:", error);
  }
  finished.abort();
  if (signal.aborted) throw abortError();
  return stripLangTags(roadmap).trim();
}

/** Drops the room line, a line's numbering, and a guide's scene tokens. Empty when nothing is left to say. */
export function planLineForSpeech(line: string, kind: PlanKind): string {
  const unnumbered = stripRoom(line).replace(/^\s*(?:\d+\s*[.)]|[-•*])(?:\s+|$)/, "");
  const plain = kind === "guide" ? unnumbered.replace(/ ?\{[nm]\d+\}/gi, "") : unnumbered;
  return /[\p{L}\p{N}]/u.test(plain) ? plain.replace(/\s+/g, " ").trim() : "";
}
