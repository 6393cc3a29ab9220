/**
 * NAME     provider: opens a hold's speech-input session on a development tier
 * PURPOSE  Picks the vendor's socket or the on-device decoder, and falls back when the socket cannot connect.
 * SCOPE    Exports getSttProvider. A packaged build always gets a session that hears nothing.
 */
import type { Settings } from "#bridge/types/settings.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { CartesiaTurnsSession, type TurnsOptions } from "./backends/cartesia-turns.ts";
import { WhisperBatchSession } from "./backends/whisper-batch.ts";
import { decodeOptionsOf, talkModelsFor, transcribe } from "./on-device/whisper.ts";
import type { SttSession } from "./stt-session.ts";

type ProviderSettings = Partial<
  Pick<Settings, "stt" | "apiKeys" | "sttLanguage" | "whisperBinary" | "whisperModelDir">
>;

export interface ProviderOptions {
  packaged: boolean;
  onStatus?: (message: string) => void;
  socket?: Pick<TurnsOptions, "url" | "endDeadlineMs" | "openSocket">;
}

export async function getSttProvider(
  settings: ProviderSettings,
  { packaged, onStatus, socket }: ProviderOptions,
): Promise<SttSession> {
  if (packaged) {
    onStatus?.("stt: the on-device tiers are not part of this build");
    return inertSession();
  }
  const { provider, token = "", keyterms = [], onConnectFail } = settings.stt ?? {};
  if (provider !== "cartesia") return localWhisperSession(settings);

  const session = new CartesiaTurnsSession({
    accessToken: token,
    apiKey: settings.apiKeys?.["cartesia"] ?? "",
    keyterms,
    ...socket,
  });
  // An error while connecting also rejects `connect`, which is where it is handled.
  session.on("error", () => {});
  try {
    await session.connect();
    return session;
  } catch (error) {
    session.close();
    const fallback = onConnectFail === "none" ? "no fallback" : "falling back to whisper-local";
    onStatus?.(`cartesia: connect failed (${errorMessage(error)}); ${fallback}`);
    return onConnectFail === "none" ? inertSession() : localWhisperSession(settings);
  }
}

function localWhisperSession(settings: ProviderSettings): SttSession {
  const options = decodeOptionsOf(settings);
  // An explicit null asks for the best installed model.
  const { preferModel = talkModelsFor(options.language) } = settings.stt ?? {};
  return new WhisperBatchSession("whisper-local", (pcm, signal) =>
    transcribe(pcm, { ...options, preferModel, signal }),
  );
}

function inertSession(): SttSession {
  return new WhisperBatchSession("inert", () => Promise.resolve(""));
}
