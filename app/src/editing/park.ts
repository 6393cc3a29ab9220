/**
 * NAME     park: the switch that keeps video editing out of packaged builds
 * PURPOSE  The feature's code stays whole. Parked, every one of its channels answers, and none reaches it.
 */
import type { ChannelRegistry } from "#main/app/channel-registry.ts";

export const VIDEO_EDITING_ENV = "OTTERVALE_VIDEO_EDITING";
export const PARKED_ANSWER = { ok: false, why: "parked" } as const;

/** Anything but a development run with the variable at exactly "1" is parked. */
export function videoEditingParked(
  given: { packaged?: unknown; env?: Readonly<Record<string, string | undefined>> } = {},
): boolean {
  return given.packaged !== false || given.env?.[VIDEO_EDITING_ENV] !== "1";
}

/** The registry that the feature's channels are registered with. */
export function parkedIpc(channels: ChannelRegistry, parked: boolean): ChannelRegistry {
  if (!parked) return channels;
  // A new copy each time: a caller may change what it gets.
  const refuse = () => ({ ...PARKED_ANSWER }) as never;
  return {
    checks: channels.checks,
    handle: (channel, check, _answer, refusal) => channels.handle(channel, check, refuse, refusal),
    listen: (channel, check) => channels.listen(channel, check, () => {}),
  };
}

/** Decides whether the Edit Studio may open. */
export interface StudioGate {
  allowed: () => boolean;
  hear: (answer: unknown) => boolean;
  noteSetting: () => boolean;
  onChange: (listener: (allowed: boolean) => void) => () => void;
}

/** The gate as everyone but itself sees it: it keeps its state, and never opens. */
export function parkedGate<Gate extends StudioGate | null>(
  gate: Gate,
  parked: boolean,
): StudioGate | Gate {
  if (!gate || !parked) return gate;
  return {
    allowed: () => false,
    hear(answer) {
      gate.hear(answer);
      return false;
    },
    noteSetting() {
      gate.noteSetting();
      return false;
    },
    onChange: (listener) => gate.onChange(() => listener(false)),
  };
}
