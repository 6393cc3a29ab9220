/**
 * NAME     managed: text-to-speech through the signed-in account's gateway
 * PURPOSE  The gateway selects and pays for the voice. The app sends the text and its turn id.
 * SCOPE    speak, splitTtsText, PATH, MAX_TTS_CHARS
 * NOTES    A long line is split at sentence boundaries, and each part is requested only after the
 *          previous one is consumed, so that a stop does not pay for unused audio.
 */
import { randomUUID } from "node:crypto";
import { abortError } from "#main/providers/human-error.ts";
import type { GatewayClient } from "#main/services/gateway/client.ts";
import { SPEECH_ROUTE, type SpeechRequest } from "#main/services/gateway/wire.ts";
import { isSpokenLanguage } from "#main/speech/languages.ts";

export const PATH = SPEECH_ROUTE;
/** UTF-16 units, as the gateway counts them; it refuses a longer text. */
export const MAX_TTS_CHARS = 2000;

export interface SpeechLine {
  text: string;
  signal?: AbortSignal | undefined;
  language?: string | null | undefined;
  /** Null when signed out. */
  gateway?: Pick<GatewayClient, "stream"> | null | undefined;
  /** The turn that the line is metered on; without one it is a turn of its own. */
  turnId?: string | null | undefined;
  /** The greeting has no turn id and is always in English. */
  feature?: "greeting-tts" | undefined;
  /** Called once with the gateway's voice metadata. */
  onMeta?: ((meta: { voiceRev: string | null }) => void) | undefined;
}

/** Streams MP3. Resolves null when signed out. */
export async function speak(line: SpeechLine): Promise<ReadableStream<Uint8Array> | null> {
  const { text, gateway, signal, onMeta } = line;
  if (!text) throw new Error("managed-tts.speak: text is required");
  if (!gateway) return null;
  const about = aboutLine(line);
  const ask = (part: string): Promise<Response> => {
    const body = ({ requestId }: { requestId: string }): SpeechRequest => ({
      request_id: requestId,
      text: part,
      ...about,
    });
    return gateway.stream(PATH, body, { signal });
  };

  const [head, ...rest] = splitTtsText(text);
  const first = await ask(rest.length && head ? head : text);
  try {
    onMeta?.({ voiceRev: first.headers.get("x-tts-voice-rev") });
  } catch {
    // a listener's error must not stop speech
  }
  return rest.length ? concatStreams(first, rest, ask, signal) : first.body;
}

function aboutLine({ feature, turnId, language }: SpeechLine) {
  if (feature === "greeting-tts") return { feature, language: "en" } as const;
  return {
    feature: "talk-tts",
    turn_id: turnId || randomUUID(),
    ...(isSpokenLanguage(language) && { language }),
  } as const;
}

function concatStreams(
  first: Response,
  rest: readonly string[],
  ask: (part: string) => Promise<Response>,
  signal: AbortSignal | undefined,
): ReadableStream<Uint8Array> {
  const parts = [...rest];
  let reader = first.body?.getReader();
  let cancelled = false;
  return new ReadableStream<Uint8Array>(
    {
      async pull(sound) {
        for (;;) {
          const read = await reader?.read();
          if (cancelled) return;
          if (read?.value) return sound.enqueue(read.value);
          const part = parts.shift();
          if (part === undefined) return sound.close();
          if (signal?.aborted) throw signal.reason instanceof Error ? signal.reason : abortError();
          const { body } = await ask(part);
          if (cancelled) return void body?.cancel().catch(() => undefined);
          reader = body?.getReader();
        }
      },
      async cancel() {
        cancelled = true;
        await reader?.cancel().catch(() => undefined);
      },
    },
    { highWaterMark: 0 },
  );
}

// ---- parts of a long line -------------------------------------------------------------------------------------------

type Range = [start: number, end: number];

const SENTENCE_END = /[.!?…。！？]\s+/g;

/** Whole sentences where they fit, else whole words; each part is trimmed and at most `max` long. */
export function splitTtsText(line: string | null | undefined, max = MAX_TTS_CHARS): string[] {
  const text = (line ?? "").trim();
  const cap = Math.max(2, Math.floor(max) || MAX_TTS_CHARS); // the least that holds a surrogate pair
  if (text.length <= cap) return text ? [text] : [];

  const ranges: Range[] = [];
  let start = 0;
  for (const { index, 0: end } of text.matchAll(SENTENCE_END)) {
    ranges.push(...cutLong(text, [start, index + 1], cap));
    start = index + end.length;
  }
  ranges.push(...cutLong(text, [start, text.length], cap));

  const parts: Range[] = [];
  for (const range of ranges) {
    const last = parts.at(-1);
    if (last && range[1] - last[0] <= cap) last[1] = range[1];
    else parts.push([...range]);
  }
  return parts.map(([from, to]) => text.slice(from, to).trim()).filter(Boolean);
}

function cutLong(text: string, [start, end]: Range, cap: number): Range[] {
  const ranges: Range[] = [];
  let from = start;
  while (end - from > cap) {
    const to = lastBreak(text, from, cap);
    ranges.push([from, to]);
    from = to;
    while (from < end && /\s/.test(text.charAt(from))) from++;
  }
  if (from < end) ranges.push([from, end]);
  return ranges;
}

function lastBreak(text: string, from: number, cap: number): number {
  for (let at = from + cap; at > from; at--) if (/\s/.test(text.charAt(at))) return at;
  const hard = from + cap;
  const splitsPair = /^[\uD800-\uDBFF][\uDC00-\uDFFF]$/.test(text.slice(hard - 1, hard + 1));
  return splitsPair ? hard - 1 : hard;
}
