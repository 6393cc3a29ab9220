/**
 * NAME     messages: the limits, builders and check of voice messages
 * PURPOSE  The page that plays a line, the main process and the pages that draw Moxel agree on one format.
 * SCOPE    Pure and without DOM types, so the main process imports this file directly.
 * NOTES    A builder returns a message that passes `isVoiceMsg`, or throws a TypeError.
 */
import type {
  TtsEnvelope,
  VoiceClock,
  VoiceEnd,
  VoiceLane,
  VoiceLevels,
  VoiceStart,
} from "#bridge/types/speech.ts";
import { clamp } from "#page/lib/common/geometry.ts";

/** Milliseconds of audio per level. */
export const HOP_MS = 10;
/** Levels in one message: two minutes of audio. */
export const MAX_ENV = 12_000;
export const MAX_LEVEL = 100;
const MIN_RATE = 0.2;
const MAX_RATE = 5;
export const HOP_MIN_MS = HOP_MS / MAX_RATE;
export const HOP_MAX_MS = HOP_MS / MIN_RATE;
export const EPS = 1e-6;
/** A `start` or `env` stamped further back than this is stale. */
export const PAST_MS = 10_000;
/** A `clock` may point back to the start of the longest line. */
export const CLOCK_PAST_MS = MAX_ENV * HOP_MAX_MS;
/** Streamed audio is scheduled at most this far ahead. */
export const AHEAD_MS = 120_000;
const REASON = /^[a-z][a-z-]{0,31}$/;
export const KINDS = ["start", "env", "clock", "end"] as const;
const LANES = ["pcm", "blob", "native"] as const;

export interface LineStamp {
  gen: number;
  lane: VoiceLane;
  at: number;
  rate?: number | undefined;
}

export function startMsg(stamp: LineStamp): VoiceStart {
  return checked({ ...timing(stamp), kind: "start" });
}

export function clockMsg(stamp: LineStamp): VoiceClock {
  return checked({ ...timing(stamp), kind: "clock" });
}

export function envMsg({ env, ...stamp }: LineStamp & { env: Uint8Array }): VoiceLevels {
  if (!(env instanceof Uint8Array)) throw new TypeError("env must be a byte array");
  return checked({ ...timing(stamp), kind: "env", env: copyLevels(env) });
}

export function endMsg({ gen, at, lane, reason }: Omit<VoiceEnd, "v" | "kind">): VoiceEnd {
  if (reason !== undefined && !isReason(reason))
    throw new TypeError("reason must be lower-case letters and hyphens");
  return checked({
    v: 1,
    kind: "end",
    gen,
    ...(at !== undefined && { at }),
    ...(lane !== undefined && { lane }),
    ...(reason !== undefined && { reason }),
  });
}

export function isVoiceMsg(message: unknown): message is TtsEnvelope {
  if (typeof message !== "object" || message === null) return false;
  const { v, kind, gen, at, lane, hopMs, env }: Partial<Record<string, unknown>> = message;
  if (v !== 1 || !isGen(gen) || !KINDS.some((known) => known === kind)) return false;
  // A lost end would leave the face talking, so it needs neither a stamp nor a lane.
  if (kind === "end")
    return (
      (at === undefined || isStamp(at)) && (lane === undefined || isLane(lane)) && env === undefined
    );
  if (!isStamp(at) || !isLane(lane) || !isHop(hopMs)) return false;
  if (kind !== "env") return env === undefined;
  return env instanceof Uint8Array && env.length <= MAX_ENV && env.every((it) => it <= MAX_LEVEL);
}

export function isGen(gen: unknown): gen is number {
  return typeof gen === "number" && Number.isSafeInteger(gen) && gen >= 1;
}

export function isLane(lane: unknown): lane is VoiceLane {
  return LANES.some((known) => known === lane);
}

function isStamp(at: unknown): at is number {
  return typeof at === "number" && Number.isFinite(at) && at >= 0;
}

export function isHop(hopMs: unknown): hopMs is number {
  return typeof hopMs === "number" && hopMs >= HOP_MIN_MS - EPS && hopMs <= HOP_MAX_MS + EPS;
}

export function isReason(reason: unknown): reason is string {
  return typeof reason === "string" && REASON.test(reason);
}

/** Returns a copy within the limits of one message. */
export function copyLevels(env: Uint8Array): Uint8Array {
  return Uint8Array.from(env.subarray(0, MAX_ENV), (level) => Math.min(level, MAX_LEVEL));
}

/** Limits a playback rate to what a message can describe. An unusable rate counts as 1. */
export function clampRate(rate = 1): number {
  return Number.isFinite(rate) && rate > 0 ? clamp(rate, MIN_RATE, MAX_RATE) : 1;
}

function timing({ gen, lane, at, rate }: LineStamp) {
  return { v: 1, gen, lane, at, hopMs: HOP_MS / clampRate(rate) } as const;
}

function checked<Message extends TtsEnvelope>(message: Message): Message {
  if (isVoiceMsg(message)) return message;
  throw new TypeError("a voice message needs a valid gen, lane and at");
}
