/**
 * NAME     envelope: relays the loudness of Moxel's voice from the playback page to the overlay
 * PURPOSE  The character's face follows the line being spoken, and never a superseded one.
 * SCOPE    registerTtsEnvelopeIpc, sanitizeEnvelope
 * NOTES    An end is lenient and passes for any generation, because a lost end leaves the face talking.
 */
import type { TtsEnvelope } from "#bridge/types/speech.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";
import {
  AHEAD_MS,
  CLOCK_PAST_MS,
  copyLevels,
  HOP_MS,
  isGen,
  isHop,
  isLane,
  isReason,
  PAST_MS,
} from "#page/lib/moxel/audio/voice-envelope/messages.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  isLiveGen: (gen: number) => boolean;
  relay: (message: TtsEnvelope) => unknown;
  /** The wall clock, in ms since 1970. */
  now: () => number;
}

export interface EnvelopeRelay {
  /** Marks the start or end of a line of the system voice, which has no levels. Returns true if relayed. */
  readonly native: (kind: "start" | "end", gen: number) => boolean;
}

export function registerTtsEnvelopeIpc(deps: Deps): EnvelopeRelay {
  function pass(message: unknown): boolean {
    const envelope = sanitizeEnvelope(message, deps.now());
    if (!envelope || (envelope.kind !== "end" && !deps.isLiveGen(envelope.gen))) return false;
    deps.relay(envelope);
    return true;
  }
  deps.channels.listen("moxel:tts:envelope", deps.fromTrustedFrame, (_event, message) => {
    attempt(() => pass(message));
  });
  return {
    native: (kind, gen) =>
      attempt(() => pass({ kind, gen, lane: "native", at: deps.now(), hopMs: HOP_MS })) ?? false,
  };
}

/** Rebuilds a message field by field. Returns null for one that is malformed or stale. */
export function sanitizeEnvelope(message: unknown, nowMs: number): TtsEnvelope | null {
  if (!isRecord(message) || !Number.isFinite(nowMs)) return null;
  const { v = 1, kind, gen, at, hopMs, env, reason } = message;
  if (v !== 1 || !isGen(gen)) return null;
  const lane = isLane(message["lane"]) ? message["lane"] : undefined;
  const earliest = Math.max(0, nowMs - (kind === "clock" ? CLOCK_PAST_MS : PAST_MS));
  const isTimely = isNumber(at) && at >= earliest && at <= nowMs + AHEAD_MS;

  if (kind === "end") {
    const why = isReason(reason) && { reason };
    return { v, kind, gen, at: isTimely ? at : nowMs, ...(lane && { lane }), ...why };
  }
  if (!lane || !isTimely || !isHop(hopMs)) return null;
  if (kind === "start" || kind === "clock") return { v, kind, gen, lane, at, hopMs };
  if (kind !== "env" || !(env instanceof Uint8Array) || env.length === 0) return null;
  return { v, kind, gen, lane, at, hopMs, env: copyLevels(env) };
}
