/**
 * NAME     hold-mic: the microphone of a hold, which the main window opens
 * PURPOSE  whoever holds a key to speak is heard through one microphone at a time, and never in the next hold
 * SCOPE    registerHoldMicIpc; `services.holdMic` for the talk hold and dictation
 * NOTES    the last one to open it has it
 */
import type { ChannelRegistry, Send, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";

/** 30 ms of 16 kHz mono, 16 bits a sample. */
export const FRAME_BYTES = 960;

export type HoldMicOwner = "talk" | "dictation";

export interface HoldMic {
  /** A hold may be coming: all is made ready but the microphone. */
  warm(): void;
  /** It did not come. */
  cool(): void;
  /** Answers the hold's number. */
  open(owner: HoldMicOwner, hold: { sink: (frame: Uint8Array) => void }): number;
  /** False when it is not theirs. */
  close(owner: HoldMicOwner): boolean;
  owner(): HoldMicOwner | null;
  /** When the first frame of that hold came, if no later one has sent any. */
  firstAt(id: number): number | null;
}

export interface HoldMicDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  send: Send;
  now?: () => number;
}

export function registerHoldMicIpc(deps: HoldMicDeps): HoldMic {
  const { channels, fromTrustedFrame, send, now = Date.now } = deps;
  if (!channels || !fromTrustedFrame || !send)
    throw new TypeError("registerHoldMicIpc needs channels, fromTrustedFrame and send");
  let lastId = 0;
  let open: { owner: HoldMicOwner; id: number; sink: (frame: Uint8Array) => void } | null = null;
  let isWarm = false;
  let first: { id: number; at: number } | null = null;

  channels.listen("audio:hold", fromTrustedFrame, (_event, id, frame) => {
    const bytes = bytesOf(frame);
    if (!open || id !== open.id || bytes?.byteLength !== FRAME_BYTES) return;
    const { sink } = open;
    if (first?.id !== open.id) first = { id: open.id, at: now() };
    attempt(() => sink(bytes));
  });

  function end(): void {
    if (open) send("audio:hold-mic", { id: open.id, on: false });
    open = null;
  }

  return {
    warm() {
      isWarm = true;
      send("audio:hold-warm", { on: true });
    },
    cool() {
      if (!isWarm) return;
      isWarm = false;
      send("audio:hold-warm", { on: false });
    },
    open(owner, { sink }) {
      end();
      open = { owner, id: ++lastId, sink };
      send("audio:hold-mic", { id: lastId, on: true });
      return lastId;
    },
    close(owner) {
      if (open?.owner !== owner) return false;
      end();
      return true;
    },
    owner: () => open?.owner ?? null,
    firstAt: (id) => (first?.id === id ? first.at : null),
  };
}

function bytesOf(frame: unknown): Uint8Array | null {
  if (frame instanceof ArrayBuffer) return new Uint8Array(frame);
  if (!ArrayBuffer.isView(frame)) return null;
  return new Uint8Array(frame.buffer, frame.byteOffset, frame.byteLength);
}
