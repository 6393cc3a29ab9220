/**
 * NAME     tts-settings: which voice settings one line is spoken with
 * PURPOSE  A packaged build uses only the account's voice. A development run may supply a vendor
 *          key.
 * SCOPE    resolveTtsSettings, packagedTtsConfig, PACKAGED_PROVIDERS
 * NOTES    Returns a copy, so that a key added to it is never written back to the settings file.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

export const PACKAGED_PROVIDERS = ["managed", "off"] as const;

/** The voice settings of one call. */
export interface LineVoice {
  provider?: string;
  voiceId?: string;
  model?: string;
  endpoint?: string;
  language?: string;
  rate?: number;
  apiKey?: string;
  accessToken?: string;
}

export function packagedTtsConfig(tts: unknown): LineVoice {
  const { provider, rate, language } = isRecord(tts) ? tts : {};
  const named = typeof provider === "string" ? provider.toLowerCase() : "";
  return {
    provider: PACKAGED_PROVIDERS.find((it) => it === named) ?? "managed",
    ...(typeof rate === "number" && Number.isFinite(rate) && { rate }),
    ...(typeof language === "string" && { language }),
  };
}

interface Given<S> {
  settings?: S;
  /** Anything but false counts as packaged. */
  packaged?: boolean;
  env?: Readonly<Record<string, string | undefined>>;
}

export function resolveTtsSettings<S extends { tts?: LineVoice; apiKeys?: UnknownRecord }>({
  settings,
  packaged,
  env = {},
}: Given<S> = {}): Omit<Partial<S>, "tts"> & { tts?: LineVoice } {
  const base: Partial<S> = isRecord(settings) ? settings : {};
  if (packaged !== false) return { ...base, tts: packagedTtsConfig(base.tts) };
  const kept = isRecord(base.apiKeys) ? base.apiKeys["cartesia"] : undefined;
  const tts: LineVoice = {
    ...base.tts,
    ...(typeof kept === "string" && kept && { apiKey: kept }),
  };
  const { CARTESIA_API_KEY: apiKey, QRX_VOICE_ID: voice } = env;
  const voiceId = tts.voiceId || voice;
  const forced = apiKey && { provider: "cartesia", apiKey, ...(voiceId && { voiceId }) };
  return { ...base, tts: { ...tts, ...forced } };
}
