/**
 * NAME     managed-tts-context: speaks a streamed reply through the gateway, sentence by sentence
 * PURPOSE  Gives the gateway's voice the same interface as the vendor's streaming socket.
 * SCOPE    createManagedTtsSocket, takeSentences
 * NOTES    One request is in flight at a time, so a cancel never pays for lines that nobody hears.
 *          Unlike the vendor's, a cancelled context reports nothing.
 */
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { readChunks, unlessStalled } from "#main/tts/playback/voice-stream.ts";
import type { ContextConfig, SpeechContext, SpeechSocket } from "#main/tts/speech-socket.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isSentenceBreak } from "#page/lib/common/sentence-break.ts";

const CODE_MARKER = "code block omitted.";
export const MIME = "audio/mpeg";
/** Text without a sentence end is cut at this length. */
export const MAX_LINE = 400;
/** No space follows a full-width mark. One before a closing quote rarely ends its sentence. */
export const SENTENCE_END = /[.!?…।؟۔]["')\]]*\s+|[。！？](?![。！？"'”’)\]」』）]|$)|\n+/g;
/** The next characters tell whether "J." or "12." goes on, as in "J. K. Rowling" or "12. Dezember". */
const UNDECIDED = /(?:(?:^|[^\p{L}\p{N}])\p{L}|\d)\. *$/u;
/** A space before this position would make too short a line. */
const MIN_CUT = 40;

/** Resolves null when signed out. */
export type GatewaySpeak = (line: {
  text: string;
  turnId: string | undefined;
  language: string | undefined;
  signal: AbortSignal;
}) => Promise<ReadableStream<Uint8Array> | null>;

interface Deps {
  speak: GatewaySpeak;
  clock?: Pick<Clock, "after">;
}

export function createManagedTtsSocket({ speak, clock = systemClock }: Deps): SpeechSocket {
  return {
    mime: MIME,
    connect: async () => {},
    close() {},
    openContext: (config) => openContext(config, { speak, clock }),
  };
}

/** Splits the complete sentences off the front of `buffer`. */
export function takeSentences(buffer: string): { sentences: string[]; rest: string } {
  const sentences: string[] = [];
  let rest = buffer;
  function take(length: number): void {
    const sentence = rest.slice(0, length).trim();
    if (sentence) sentences.push(sentence);
    rest = rest.slice(length);
  }
  let taken = 0;
  for (const { index, 0: end } of buffer.matchAll(SENTENCE_END)) {
    const next = index + end.length;
    const isPoint = /^\. +$/.test(end);
    if (isPoint && !isSentenceBreak(buffer, index, ".", next)) continue;
    if (isPoint && buffer.length - next < 2 && UNDECIDED.test(buffer.slice(0, next))) break;
    take(next - taken);
    taken = next;
  }
  while (rest.length > MAX_LINE) {
    const space = rest.lastIndexOf(" ", MAX_LINE);
    take(space > MIN_CUT ? space : cutText(rest, MAX_LINE).length);
  }
  return { sentences, rest };
}

function openContext(config: ContextConfig, { speak, clock }: Required<Deps>): SpeechContext {
  const { turnId, language } = config;
  const queue: string[] = [];
  /** Aborted by a cancel and by a failure. */
  const run = new AbortController();
  const { signal } = run;
  let buffer = "";
  let isEnded = false;
  let isPumping = false;

  async function speakLine(text: string): Promise<void> {
    const response = speak({ text, turnId, language: language ?? undefined, signal });
    const sound = await unlessStalled(response, clock, signal);
    if (!sound) throw Object.assign(new Error("Signed out."), { code: "auth_required" });
    for await (const chunk of readChunks(sound, clock, signal))
      if (!signal.aborted) config.onChunk?.(chunk);
  }

  async function pump(): Promise<void> {
    if (isPumping) return;
    isPumping = true;
    try {
      for (let line = queue.shift(); line && !signal.aborted; line = queue.shift())
        await speakLine(line);
    } catch (error) {
      if (signal.aborted) return;
      run.abort();
      config.onError?.(error);
    }
    isPumping = false;
    if (isEnded && !signal.aborted) config.onDone?.("done");
  }

  return {
    sendText(delta) {
      if (isEnded || signal.aborted) return;
      // Cut into lines, a code block would be read out.
      const text = (buffer + delta).replace(/```[\s\S]*?```/g, ` ${CODE_MARKER} `);
      const code = text.indexOf("```");
      const prose = code < 0 ? text : text.slice(0, code);
      const { sentences, rest } = takeSentences(prose);
      buffer = rest + text.slice(prose.length);
      queue.push(...sentences);
      if (sentences.length > 0) void pump();
    },
    end() {
      if (isEnded || signal.aborted) return;
      isEnded = true;
      if (buffer.trim()) queue.push(buffer.trim());
      void pump();
    },
    cancel: () => run.abort(),
  };
}
