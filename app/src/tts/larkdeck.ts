/**
 * NAME     larkdeck: the client of a voice server on the developer's own machine
 * PURPOSE  A development run can speak without an account or a vendor key.
 * SCOPE    speak, for the provider factory only; the defaults
 * NOTES    An abort rejects like a broken connection. A caller tells them apart by its own signal.
 */
import type { GuardedFetch } from "#main/services/security/guarded-fetch.ts";
import { errorCode, errorMessage } from "#main/shared/errors.ts";

export const DEFAULT_ENDPOINT = "http://127.0.0.1:8000/v1/audio/speech";
export const DEFAULT_MODEL = "tts-1";
export const DEFAULT_VOICE = "alloy";

/** An empty setting selects the default. */
interface LocalLine {
  text?: string;
  voiceId?: string;
  model?: string;
  endpoint?: string;
  signal?: AbortSignal | undefined;
  /** Has no default, because the global fetch would skip the allow-list. */
  fetch?: GuardedFetch;
}

/** Streams MP3. */
export async function speak(line: LocalLine): Promise<ReadableStream<Uint8Array> | null> {
  const { text, fetch, signal } = line;
  if (!text) throw new Error("larkdeck.speak: text is required");
  if (!fetch) throw new Error("larkdeck.speak: fetch is required");
  const endpoint = line.endpoint || DEFAULT_ENDPOINT;
  const response = await fetch(endpoint, {
    method: "POST",
    headers: { "Content-Type": "application/json", Accept: "audio/mpeg" },
    body: JSON.stringify({
      model: line.model || DEFAULT_MODEL,
      input: text,
      voice: line.voiceId || DEFAULT_VOICE,
    }),
    ...(signal && { signal }),
  }).catch((error: unknown) => {
    throw requestFailure(error, endpoint);
  });
  if (response.ok) return response.body;
  const { status } = response;
  const detail = await response.text().catch(() => "");
  throw failure(`Larkdeck TTS error (${status})${detail && `: ${detail}`}`, { status });
}

function requestFailure(error: unknown, endpoint: string): Error {
  const code = errorCode((error instanceof Error && error.cause) || error) || "ENETWORK";
  const message =
    code === "ECONNREFUSED"
      ? `Larkdeck not reachable at ${endpoint}: is the local server running?`
      : `Larkdeck request failed: ${errorMessage(error)}`;
  return failure(message, { code });
}

function failure(message: string, fields: { code: string } | { status: number }): Error {
  return Object.assign(new Error(message), { provider: "larkdeck", ...fields });
}
